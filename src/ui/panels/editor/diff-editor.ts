import { editor, type IDisposable } from "monaco-editor";
import { onPreferencesChange } from "../../base/state/preferences.ts";
import { askAboutSelection, handleEditorKeys } from "./editor-actions.ts";
import { applyModelOptions, baseEditorOptions, preferredEditorOptions } from "./editor-options.ts";
import { fileAddress } from "./editor-place.ts";
import type { EditorServices } from "./editor-services.ts";
import { createModel } from "./monaco.ts";

const diffOptions = (): editor.IDiffEditorOptions => ({
  ...preferredEditorOptions(),
  minimap: { enabled: false },
});

/** Compares a file's last commit with its working copy, which can be edited. */
export class DiffEditor {
  private readonly editor: editor.IStandaloneDiffEditor;
  private readonly services: EditorServices;
  private readonly disposables: IDisposable[] = [];
  private isDisposed = false;

  constructor(element: HTMLElement, services: EditorServices) {
    this.services = services;
    this.editor = editor.createDiffEditor(element, {
      ...baseEditorOptions(),
      ...diffOptions(),
      renderSideBySide: true,
      // The legend above has two fixed halves.
      useInlineViewWhenSpaceIsLimited: false,
      enableSplitViewResizing: false,
      originalEditable: false,
      renderOverviewRuler: true,
      // A change of indentation is a change that would be committed.
      ignoreTrimWhitespace: false,
    });
  }

  /** Called once. Rejects with the text to show. */
  async show(root: string, path: string): Promise<void> {
    const { host, files, requests } = this.services;
    // A file without a committed version shows as all added.
    const readHead = async () => {
      const answer = await host.orvane.readHeadFile(root, path);
      return answer.ok ? answer.content : "";
    };
    const [headText, { model: modified }] = await Promise.all([readHead(), files.open(root, path)]);
    if (this.isDisposed || modified.isDisposed()) return;

    const original = createModel(headText, fileAddress(root, path), "head");
    const workingCopy = this.editor.getModifiedEditor();
    const applyPreferences = () => {
      this.editor.updateOptions(diffOptions());
      for (const model of [original, modified]) applyModelOptions(model);
    };
    const followHead = async () => {
      const text = await readHead();
      if (!original.isDisposed() && text !== original.getValue()) original.setValue(text);
    };
    this.disposables.push(
      // Closing the tab disposes the model before this editor, which must have let go of it by then.
      modified.onWillDispose(() => this.editor.setModel(null)),
      handleEditorKeys(workingCopy, host),
      { dispose: onPreferencesChange(applyPreferences) },
      { dispose: host.onFilesChanged(() => void followHead()) },
      {
        dispose: requests.subscribe((request) => {
          if (request === "ask-selection") askAboutSelection(workingCopy, host, path);
        }),
      },
      original,
    );
    applyPreferences();
    this.editor.setModel({ original, modified });
    this.editor.revealFirstDiff();
    workingCopy.focus();
  }

  dispose(): void {
    this.isDisposed = true;
    this.editor.setModel(null);
    this.editor.dispose();
    for (const disposable of this.disposables) disposable.dispose();
  }
}
