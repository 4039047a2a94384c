/*
 * Checks the English texts by themselves: listed hints must show a Mac key symbol, search words
 * must be in lower case, and a wording for one system must fit both that system and the general
 * text. A key that differs from its `baseKeyOf` counts as such a wording. Faults come back as
 * lines, like those of the comparison between languages.
 */
import { baseKeyOf, type Catalogue } from "../../src/shared/texts/catalogue.ts";
import { messageArguments } from "./message-arguments.ts";

/** Texts that name keys as a Mac writes them. On other systems they are shown with the keys' names. */
const keyHints: readonly string[] = [
  "settings.agent.enterWhileRunning.desc",
  "settings.appearance.zoom.desc",
  "settings.editor.autoSave.offHint",
  "settings.files.fileListLimit.desc",
  "settings.projects.actionsDesc",
  "settings.shortcuts.modifierRequired",
  "settings.system.shortcutAltSpace",
  "settings.system.shortcutCmdShiftSpace",
  "settings.system.shortcutCtrlAltSpace",
  "wb.app.runningComposerPlaceholder",
  "wb.app.runningComposerPlaceholderSteer",
  "wb.editor.backTitle",
  "wb.editor.findReferencesTitle",
  "wb.editor.forwardTitle",
  "wb.sidebar.tabFilesTitle",
  "wb.sidebar.tabSearchTitle",
  "wb.tabBar.closeTabShortcut",
  "wb.tabBar.newTabShortcut",
  "wb.terminal.hideShortcut",
  "panel.composer.backgroundTitle",
  "panel.composer.steerTitle",
  "panel.thread.allowShortcutTitle",
  "panel.thread.continueShortcutTitle",
  "panel.thread.prevMatchTitle",
];

/** The rules for the English texts alone. All other languages are compared with these texts. */
export function englishFaults(english: Catalogue): readonly string[] {
  // A listed key without a text reads as "" and is reported too, so a key that is renamed or
  // removed must also change in the list.
  const faults = [
    ...keyHints
      .filter((key) => !/[⌘⇧⌥⌃↵]/.test(english.get(key) ?? ""))
      .map((key) => `${key}: names no key of the Mac`),
    ...[...english].flatMap(([key, text]) => textFaults(key, text, english)),
  ];
  return faults.map((fault) => `en ${fault}`);
}

function textFaults(key: string, text: string, english: Catalogue): readonly string[] {
  // This ends the check for the text, so a wording for one system with capitals isn't compared
  // with its general text until they are gone.
  if (/keywords$/i.test(key) && text !== text.toLowerCase()) return [`${key}: has search words in capitals`];
  if (key === baseKeyOf(key)) return [];
  const general = english.get(baseKeyOf(key));
  if (general === undefined) return [`${key}: has no text for other systems`];
  // Any variant that doesn't begin with `win.` is judged as Linux. "Trash" is refused on Windows
  // alone, since Linux has one as well.
  const [system, foreignWords] = key.startsWith("win.")
    ? (["Windows", /Mac|macOS|Finder|Trash|[⌘⇧⌥⌃]/] as const)
    : (["Linux", /Mac|macOS|Finder|Keychain|[⌘⇧⌥⌃]/] as const);
  return [
    ...(argumentNames(text) === argumentNames(general) ? [] : [`${key}: takes other arguments on ${system}`]),
    ...(foreignWords.test(text) ? [`${key}: speaks of a Mac on ${system}`] : []),
  ];
}

/**
 * Sorted, so that a variant may name the same arguments in another order.
 */
const argumentNames = (text: string): string => [...messageArguments(text).keys()].sort().join();
