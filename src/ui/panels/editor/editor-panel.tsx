/*
 * Builds the editor's part of the window: its commands, its start-up work and the view of the
 * active tab. Commands that need a live editor don't call it; they emit a request on a shared
 * emitter, which reaches the editor through the services. Back and forward go to the navigation
 * instead, which opens the place through the host. The view follows the host's state, so opening a
 * file means changing that state first.
 */
import { Emitter } from "../../../shared/emitter.ts";
import { lazyView } from "../../base/controls/lazy-view.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { useStore } from "../../base/state/store.ts";
import type { Panel, PanelHost } from "../panel.ts";
import { startAutoSave } from "./auto-save.ts";
import { isCodeNavigable } from "./code-files.ts";
import { CodePreloader } from "./code-preloader.ts";
import { canHistoryGoBack, canHistoryGoForward } from "./editor-history.ts";
import { createEditorNavigation } from "./editor-navigation.ts";
import styles from "./editor-panel.module.css";
import type { EditorRequest, EditorServices } from "./editor-services.ts";
import type { OpenFiles } from "./open-files.ts";

/**
 * The import stands inside the function so that this module doesn't pull in the tab, and with it
 * the editor library, by itself.
 */
const EditorTab = lazyView(
  async () => (await import("./editor-tab.tsx")).EditorTab,
  <div className={styles.loading}>
    <Spinner />
  </div>,
);

export function createEditorPanel(host: PanelHost, files: OpenFiles): Panel {
  const navigation = createEditorNavigation(host.openEditor);
  const requests = new Emitter<[request: EditorRequest]>();
  // Created once for each panel and passed down as the same object. The tab's effects depend on
  // it, so a new object at each rendering would rebuild the editor and lose its state.
  const services = { host, files, navigation, requests, preloader: new CodePreloader(host.orvane, files) };

  // These read the state at each call, so a command's availability follows the active tab. A diff
  // tab counts as an editor, but not as a code editor.
  const hasEditor = () => host.state.get().editorTab !== undefined;
  const hasCodeEditor = () => host.state.get().editorTab?.kind === "file";
  const canNavigate = () => hasCodeEditor() && isCodeNavigable(host.state.get().editorTab?.path);
  return {
    commands: {
      "save-file": { isAvailable: hasEditor, run: host.saveActiveFile },
      "go-to-line": { isAvailable: hasCodeEditor, run: () => requests.emit("go-to-line") },
      "go-to-definition": { isAvailable: canNavigate, run: () => requests.emit("go-to-definition") },
      "find-references": { isAvailable: canNavigate, run: () => requests.emit("find-references") },
      "ask-selection": { isAvailable: hasEditor, run: () => requests.emit("ask-selection") },
      "editor-back": {
        // Independent of the active tab: with every tab closed, the history can still bring a
        // place back.
        isAvailable: () => canHistoryGoBack(navigation.history.get()),
        run: () => navigation.step("back"),
      },
      "editor-forward": {
        isAvailable: () => canHistoryGoForward(navigation.history.get()),
        run: () => navigation.step("forward"),
      },
    },
    start() {
      // The main process then asks before the window closes or reloads, or the application quits.
      const refuseUnload = (event: Event) => {
        // Asked at the moment of unloading, so edits that have been saved or undone by then don't
        // hold the window back.
        if (files.dirtyFiles().length > 0) event.preventDefault();
      };
      const stopAutoSave = startAutoSave(host, files);
      window.addEventListener("beforeunload", refuseUnload);
      return () => {
        stopAutoSave();
        window.removeEventListener("beforeunload", refuseUnload);
      };
    },
    workspace: <ShownEditor services={services} />,
  };
}

function ShownEditor({ services }: { readonly services: EditorServices }) {
  // Selects only the tab, and renders nothing while there is none.
  const place = useStore(services.host.state, (state) => state.editorTab);
  return place && <EditorTab services={services} place={place} />;
}
