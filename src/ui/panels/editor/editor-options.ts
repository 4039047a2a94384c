import type { editor } from "monaco-editor";
import { getPreferences } from "../../base/state/preferences.ts";
import { codeFontFamily } from "../code-font.ts";
import { hasEndlessLine } from "./monaco.ts";

type EditorOptions = editor.IEditorOptions & editor.IGlobalEditorOptions;

export const baseEditorOptions = (): EditorOptions => ({
  automaticLayout: true,
  fontFamily: codeFontFamily(),
  scrollBeyondLastLine: false,
  smoothScrolling: true,
  renderLineHighlight: "all",
  padding: { top: 10 },
  stickyScroll: { enabled: true },
  // Suggestions and hovers may reach beyond a narrow editor.
  fixedOverflowWidgets: true,
  // It would ask with a browser dialog, which pages here can't show.
  unusualLineTerminators: "off",
});

export function preferredEditorOptions(): EditorOptions {
  const { editorFontSize, editorTabSize, editorWordWrap, editorMinimap, editorLineNumbers } =
    getPreferences();
  return {
    fontSize: editorFontSize,
    lineHeight: Math.round(editorFontSize * 1.55),
    tabSize: editorTabSize,
    detectIndentation: false,
    wordWrap: editorWordWrap ? "on" : "off",
    minimap: { enabled: editorMinimap, scale: 1, renderCharacters: false },
    lineNumbers: editorLineNumbers ? "on" : "off",
  };
}

/**
 * These belong to the model, which guesses its indentation when it is created before any editor. Only whether it
 * is made of tabs is taken from the file: a Makefile works with nothing else.
 */
export function applyModelOptions(model: editor.ITextModel): void {
  const tabSize = getPreferences().editorTabSize;
  model.detectIndentation(true, tabSize);
  const bracketColorizationOptions = {
    enabled: !hasEndlessLine(model.getValue()),
    independentColorPoolPerBracketType: false,
  };
  model.updateOptions({ tabSize, indentSize: tabSize, bracketColorizationOptions });
}
