/*
 * Shows one file at a time in a single Monaco editor whose model is swapped when another tab is
 * shown. A call to show() takes the old file down at once, displays an already loaded model early,
 * and counts the file as shown only when opening it has finished; a newer call makes older ones
 * give up. The cursor's line, the error and the go-to-line state go out through the store, while
 * commands come in as requests. Positions enter the navigation history before a jump and after an
 * arrival.
 */
import { editor, type IDisposable, type IPosition, type IRange, type Uri } from "monaco-editor";
import { errorMessage } from "../../../shared/errors.ts";
import { onPreferencesChange } from "../../base/state/preferences.ts";
import { createStore } from "../../base/state/store.ts";
import { isCodeNavigable, pathInsideRoot } from "./code-files.ts";
import { askAboutSelection, handleEditorKeys } from "./editor-actions.ts";
import type { EditorLocation } from "./editor-history.ts";
import { applyModelOptions, baseEditorOptions, preferredEditorOptions } from "./editor-options.ts";
import type { EditorPlace, Position } from "./editor-place.ts";
import type { EditorRequest, EditorServices } from "./editor-services.ts";
import { hasEndlessLine, shareCodeModels } from "./monaco.ts";
import type { OpenFile } from "./open-files.ts";

export interface CodeEditorState {
  /** The cursor's line; none while no file is shown. */
  readonly line: number | undefined;
  readonly error: string;
  /** Set while the go-to-line bar is open. */
  readonly goToLine: { readonly line: number; readonly lineCount: number } | undefined;
}

export const createCodeEditorStore = () =>
  createStore<CodeEditorState>({ line: undefined, error: "", goToLine: undefined });

/** Coming back to a tab continues where the person left it, not where it was first opened. */
const usedJumps = new WeakSet<Position>();

/** One editor that shows one file tab after another. */
export class CodeEditor {
  private readonly editor: editor.IStandaloneCodeEditor;
  private readonly services: EditorServices;
  private readonly store: ReturnType<typeof createCodeEditorStore>;
  private readonly disposables: IDisposable[];
  /**
   * The latest place asked for. It is compared by identity after each wait in show(), so a slow
   * older call cannot replace a newer file.
   */
  private wanted: EditorPlace | undefined;
  /**
   * Set only after the file has been opened and displayed. While it is undefined, cursor events
   * and requests are ignored. Each show() creates a new object, so identity tells whether the view
   * has changed.
   */
  private shown: { readonly place: EditorPlace; readonly file: OpenFile } | undefined;

  constructor(element: HTMLElement, services: EditorServices, store: CodeEditor["store"]) {
    this.services = services;
    this.store = store;
    this.editor = editor.create(element, {
      ...baseEditorOptions(),
      ...preferredEditorOptions(),
      model: null,
    });
    // Released in this order, so the listeners go before the editor itself, which is the last
    // entry.
    this.disposables = [
      handleEditorKeys(this.editor, services.host),
      editor.registerEditorOpener({ openCodeEditor: (_, uri, target) => this.openTarget(uri, target) }),
      this.editor.onDidChangeCursorPosition(({ position, reason }) => {
        // Attaching a model and restoring its view can move the cursor before the file counts as
        // shown; such moves must reach neither the store nor the history.
        if (!this.shown) return;
        store.set({ line: position.lineNumber });
        const { Explicit, NotSet } = editor.CursorChangeReason;
        // Moves caused by undo, redo, paste or replaced text carry other reasons and stay out of
        // the history.
        if (reason === Explicit || reason === NotSet) this.recordCursor();
      }),
      { dispose: services.requests.subscribe((request) => this.run(request)) },
      {
        dispose: onPreferencesChange(() => {
          this.editor.updateOptions(preferredEditorOptions());
          const model = this.editor.getModel();
          if (model) applyModelOptions(model);
          // The limit for large files may have been raised, in a dialog that keeps the focus.
          if (this.wanted && store.get().error) void this.show(this.wanted, { takesFocus: false });
        }),
      },
      this.editor,
    ];
  }

  async show(place: EditorPlace, { takesFocus = true } = {}): Promise<void> {
    const { files, navigation } = this.services;
    this.wanted = place;
    // The main process reads the file while the old view is taken down.
    const opening = files.open(place.root, place.path);
    this.leaveFile();
    this.store.set({ error: "", goToLine: undefined });
    // It takes the focus only when it has been compared with the disk.
    const loaded = place.jump ? undefined : files.peek(place.root, place.path);
    // If opening replaces the text within the same model, only the version reveals it. With the
    // same file and version, the early display is kept as it is.
    const loadedVersion = loaded?.model.getVersionId();
    if (loaded) this.display(loaded, place);
    let file: OpenFile;
    try {
      file = await opening;
    } catch (error) {
      if (this.wanted === place) this.store.set({ error: errorMessage(error) });
      return;
    }
    // While the file was being read, another show() or dispose() may have changed the wanted
    // place, or the model may have been disposed.
    if (this.wanted !== place || file.model.isDisposed()) return;

    if (file !== loaded || file.model.getVersionId() !== loadedVersion) {
      // Replacing the text has moved the cursor.
      this.editor.setModel(null);
      this.display(file, place);
    }
    // Jumps are told apart by object, not by value: a new jump to the same line moves the cursor
    // again, while the same object does so only once.
    if (place.jump && !usedJumps.has(place.jump)) {
      usedJumps.add(place.jump);
      this.moveTo(place.jump);
    }
    // Set after the jump, so that the cursor listener does not record it; recordArrival() below
    // enters the final position.
    this.shown = { place, file };
    const location = this.cursorLocation();
    this.store.set({ line: location?.line });
    if (location) navigation.recordArrival(location);
    if (takesFocus) this.editor.focus();
    await this.prepareNavigation();
  }

  /** Adds the context menu's entries. Returns the function that removes them. */
  addMenuEntries(labels: Readonly<Record<"askAgent" | "goToLine", string>>): () => void {
    const entries = [
      { id: "orvane.askAgent", label: labels.askAgent, run: () => this.run("ask-selection") },
      { id: "orvane.goToLine", label: labels.goToLine, run: () => this.run("go-to-line") },
    ].map((action, contextMenuOrder) =>
      this.editor.addAction({ ...action, contextMenuGroupId: "navigation", contextMenuOrder }),
    );
    return () => {
      for (const entry of entries) entry.dispose();
    };
  }

  /**
   * Without a target the bar was just dismissed: the cursor stays where it is and the focus
   * returns to the text.
   */
  closeGoToLine(target?: Position): void {
    this.store.set({ goToLine: undefined });
    if (target) this.moveTo(target);
    this.editor.focus();
  }

  dispose(): void {
    // Makes a show() that is still waiting give up instead of using a disposed editor.
    this.wanted = undefined;
    this.leaveFile();
    for (const disposable of this.disposables) disposable.dispose();
  }

  private display(file: OpenFile, { path }: EditorPlace): void {
    applyModelOptions(file.model);
    const isEndless = hasEndlessLine(file.model.getValue());
    // Set before the model is attached, so that a file with an endless line does not start out
    // under the previous file's options.
    this.editor.updateOptions({
      ariaLabel: path,
      editContext: !isEndless,
      matchBrackets: isEndless ? "never" : "always",
    });
    this.editor.setModel(file.model);
    this.editor.restoreViewState(file.viewState ?? null);
    // By itself the editor would wait for the next frame before it starts on the lines.
    this.editor.render();
  }

  private run(request: EditorRequest): void {
    if (!this.shown) return;
    const { place, file } = this.shown;
    if (request === "ask-selection") {
      askAboutSelection(this.editor, this.services.host, place.path);
    } else if (request === "go-to-line") {
      this.store.set(({ line = 1 }) => ({ goToLine: { line, lineCount: file.model.getLineCount() } }));
    } else {
      void this.navigate(request === "go-to-definition" ? "revealDefinition" : "goToReferences");
    }
  }

  private async navigate(action: "revealDefinition" | "goToReferences"): Promise<void> {
    // Kept for the check after the wait: if another file has been shown by then, the action must
    // not run at that file's cursor.
    const { shown } = this;
    this.recordCursor();
    this.editor.focus();
    // Asked too early, the language service would find the import instead of the definition.
    await this.prepareNavigation();
    if (this.shown === shown) this.editor.trigger("orvane", `editor.action.${action}`, undefined);
  }

  private async prepareNavigation(): Promise<void> {
    const { shown } = this;
    if (!shown || !isCodeNavigable(shown.place.path)) return;
    await this.services.preloader.preload(shown.place.root);
    // The tab may have been closed during the preload, which disposes the model.
    if (!shown.file.model.isDisposed()) await shareCodeModels(shown.file.model);
  }

  /** Returns false for a target outside the project, which is left to the library. */
  private openTarget(uri: Uri, target: IRange | IPosition | undefined): boolean {
    const place = this.shown?.place;
    const path = place && uri.scheme === "file" ? pathInsideRoot(uri.path, place.root) : undefined;
    if (!place || !path) return false;
    const position = startOf(target);
    // Recorded before moving, so that going back returns to the place the jump started from.
    this.recordCursor();
    if (path === place.path) {
      this.moveTo(position);
      this.editor.focus();
    } else {
      this.services.navigation.goTo({ root: place.root, path, ...position });
    }
    return true;
  }

  private moveTo({ line, column }: Position): void {
    const position = this.editor.getModel()?.validatePosition({ lineNumber: line, column });
    if (!position) return;
    this.editor.setPosition(position);
    this.editor.revealPositionInCenter(position, editor.ScrollType.Immediate);
  }

  private cursorLocation(): EditorLocation | undefined {
    const position = this.editor.getPosition();
    if (!this.shown || !position) return undefined;
    const { root, path } = this.shown.place;
    return { root, path, line: position.lineNumber, column: position.column };
  }

  private recordCursor(): void {
    const location = this.cursorLocation();
    if (location) this.services.navigation.record(location);
  }

  /** At once, so that nothing is typed into the old file while the next one loads. */
  private leaveFile(): void {
    // The view state must be read before the model is detached. A file that was displayed early
    // but never counted as shown keeps its earlier state.
    if (this.shown) this.shown.file.viewState = this.editor.saveViewState();
    this.shown = undefined;
    this.editor.setModel(null);
    this.store.set({ line: undefined });
  }
}

/**
 * A range counts from its start, and a missing target means the beginning of the file.
 */
function startOf(target: IRange | IPosition = { lineNumber: 1, column: 1 }): Position {
  return "startLineNumber" in target
    ? { line: target.startLineNumber, column: target.startColumn }
    : { line: target.lineNumber, column: target.column };
}
