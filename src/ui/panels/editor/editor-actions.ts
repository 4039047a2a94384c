import { type editor, type IDisposable, KeyCode, KeyMod } from "monaco-editor";
import type { PanelHost } from "../panel.ts";

/* What the code editor and the working-copy side of the diff editor both do. */

/** The keys by which the application's Edit menu reaches the page. */
const editCommands: Partial<Record<string, string>> = {
  Undo: "undo",
  Redo: "redo",
  Select: "editor.action.selectAll",
};

/** Ctrl+S saves also when the person has given the save command other keys. */
export const handleEditorKeys = (codeEditor: editor.ICodeEditor, host: PanelHost): IDisposable =>
  codeEditor.onKeyDown((event) => {
    const command = editCommands[event.browserEvent.key];
    if (command) codeEditor.trigger("menu", command, undefined);
    else if (event.equals(KeyMod.CtrlCmd | KeyCode.KeyS)) void host.saveActiveFile();
    else return;
    event.preventDefault();
  });

/** Without a selection it asks about the cursor's line. */
export function askAboutSelection(codeEditor: editor.ICodeEditor, host: PanelHost, path: string): void {
  const selection = codeEditor.getSelection();
  const model = codeEditor.getModel();
  if (!selection || !model) return;
  const { startLineNumber, endLineNumber } = selection;
  const text = selection.isEmpty() ? model.getLineContent(startLineNumber) : model.getValueInRange(selection);
  host.askAboutSelection(path, text, startLineNumber, endLineNumber);
}
