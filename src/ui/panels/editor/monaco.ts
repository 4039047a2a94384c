/* Sets the editor library up when it is first imported. Its workers are part of its build (tools/editor-plugin.ts). */
import { editor, typescript, Uri } from "monaco-editor";
import { isDarkScheme, onColorSchemeChange } from "../../base/state/appearance.ts";
import { languageForPath } from "./language-for-path.ts";

/** At each key, the editor looks at the whole line: for colours, for an outline, and for input methods. */
const longestLine = 20_000;

/** Such as a minified script. */
export function hasEndlessLine(text: string): boolean {
  for (let start = 0; start + longestLine < text.length; ) {
    const end = text.lastIndexOf("\n", start + longestLine);
    if (end < start) return true;
    start = end + 1;
  }
  return false;
}

/** The scheme "head" is for the text of the last commit. */
export function createModel(
  text: string,
  address: string,
  scheme: "file" | "head" = "file",
): editor.ITextModel {
  const language = hasEndlessLine(text) ? "plaintext" : languageForPath(address);
  return editor.createModel(text, language, Uri.from({ scheme, path: address }));
}

/** TypeScript and JavaScript have a service each, which by itself knows only the models of its language. */
export async function shareCodeModels(model: editor.ITextModel): Promise<void> {
  const isCode = (one: editor.ITextModel) => /^(type|java)script$/.test(one.getLanguageId());
  // A minified script counts as plain text.
  if (!isCode(model)) return;
  const isTypeScript = model.getLanguageId() === "typescript";
  const sync = await (isTypeScript ? typescript.getTypeScriptWorker() : typescript.getJavaScriptWorker());
  const codeModels = editor.getModels().filter(isCode);
  await sync(...codeModels.map(({ uri }) => uri));
}

for (const service of [typescript.typescriptDefaults, typescript.javascriptDefaults]) {
  // Without the project's packages and settings, type errors would be false alarms.
  service.setDiagnosticsOptions({ noSemanticValidation: true, noSyntaxValidation: false });
  service.setCompilerOptions({
    jsx: typescript.JsxEmit.ReactJSX,
    allowJs: true,
    checkJs: false,
    allowNonTsExtensions: true,
    module: typescript.ModuleKind.ESNext,
    moduleResolution: typescript.ModuleResolutionKind.NodeJs,
    target: typescript.ScriptTarget.ESNext,
  });
  service.setEagerModelSync(true);
  // Renaming would edit files that have no tab, and so no sign that they are unsaved.
  service.setModeConfiguration({ ...service.modeConfiguration, rename: false });
}

const themeColours = {
  "editor.background": { light: "#ffffff", dark: "#1f1f1e" },
  "editor.lineHighlightBackground": { light: "#f4f3ef", dark: "#262624" },
  "editorLineNumber.foreground": { light: "#8a867c", dark: "#85827a" },
  "editorLineNumber.activeForeground": { light: "#6f6c64", dark: "#a5a299" },
  "editor.selectionBackground": { light: "#cdeede", dark: "#1f4d3b" },
  "editorCursor.foreground": { light: "#0f9f6e", dark: "#2dbf8a" },
  "editorIndentGuide.background1": { light: "#ecebe6", dark: "#2c2c2a" },
  "diffEditor.insertedTextBackground": { light: "#1a7f4b22", dark: "#6fd39b22" },
  "diffEditor.removedTextBackground": { light: "#b3362a22", dark: "#f08b7f22" },
};

for (const scheme of ["light", "dark"] as const) {
  editor.defineTheme(`orvane-${scheme}`, {
    base: scheme === "dark" ? "vs-dark" : "vs",
    inherit: true,
    // The library's own green has too little contrast on the dark background.
    rules: scheme === "dark" ? [{ token: "comment", foreground: "7aa668" }] : [],
    colors: Object.fromEntries(
      Object.entries(themeColours).map(([name, colours]) => [name, colours[scheme]]),
    ),
  });
}

const applyTheme = () => editor.setTheme(isDarkScheme() ? "orvane-dark" : "orvane-light");
applyTheme();
onColorSchemeChange(applyTheme);
