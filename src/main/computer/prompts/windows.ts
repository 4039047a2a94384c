/*
 * Builds three blocks of Windows instructions for a model, each once, when the module loads. A
 * block is a heading with an ordered list of texts, passed to section or helperSection. The first
 * is written out here in full, while the other two mix Windows wording with shared rules, so an
 * edit in rules.ts changes them too. Nothing here checks the tool names, script methods and role
 * names inside the strings, so renaming one of those elsewhere needs a matching edit in the text.
 */
import { expertRules, helperRules, helperSection, section } from "./rules.ts";

/**
 * The scaling note asks for plain screenshot pixels because Screenshots.screenPoint does the
 * conversion itself, from the pixel's share of the picture's width and height. At 150 % a button
 * seen at x = 600 is given as 600; dividing it down to 400 first would put the click too far left.
 */
export const windowsPixelNotes = section("Windows", [
  "The modifier is ctrl, and the system key is the Windows key (win). Open things with open_on_computer, or with win, the name and return. win+r (Run), win+e (File Explorer), alt+tab, alt+F4 (not with unsaved work), ctrl+l or alt+d (address bar), ctrl+a, ctrl+c, ctrl+v, ctrl+z.",
  'The taskbar is at the bottom, with the clock and the notification area at its right end. Settings panes open with "ms-settings:" addresses.',
  "Prefer PowerShell (run_commands) for reading state and for file work; use mouse and keyboard for the rest.",
  "User Account Control and Windows Security prompts are never yours to approve: hand over.",
  "Display scaling (125 %, 150 %) changes pixel sizes: use the coordinates of the latest screenshot exactly as they appear in it.",
]);

/**
 * The role names are those a script puts in a query, where find compares the whole name without
 * regard to case, so a misspelt role matches nothing. They stand in the same entry as
 * helperRules.scripts, and act and settling share one too, so each pair reaches helperSection as a
 * single text.
 */
export const windowsHelperGuide = helperSection("Windows UI Automation", [
  helperRules.plan,
  "Open apps through computer_apps with open, which returns the window: by the name in the Start menu (English or the Windows language, e.g. Notepad or Not Defteri, Calculator or Hesap Makinesi, Microsoft Edge, Excel) or by program name (notepad, msedge). App ids in results are program names (notepad, calculatorapp, msedge, explorer). Apps are never in Tavrino's built-in browser.",
  helperRules.trust,
  `${helperRules.scripts} The roles are Button, TextField (an edit box), Document, StaticText, Link, CheckBox, RadioButton, ComboBox, List, ListItem, Tab, TabGroup, MenuBar, MenuItem, TreeItem, Row, Slider, Group and Window.`,
  'Menus: many Windows apps have a menu bar inside the window (Notepad: Dosya, Düzen, Görünüm). menuItems lists the commands and menu runs one. Modern apps often have none: use their buttons, a "…" (More options) button or shortcuts.',
  "Elements list their actions (Press, Toggle, Expand, Collapse, Select). A click on an element that can be pressed, toggled or selected goes through UI Automation and works with the window in the background, and so does setValue on an edit box. Only pointer clicks, typing and keys bring the window to the front.",
  helperRules.navigate,
  helperRules.otherApp,
  helperRules.picture,
  helperRules.failure,
  `${helperRules.act} ${helperRules.settling}`,
  helperRules.files,
  helperRules.windows,
  helperRules.websites,
  "Keys: ctrl is the modifier (cmd is read as ctrl) and win is the Windows key. Windows lets no app act on windows that run as administrator or on User Account Control prompts: hand those to the person.",
]);

/**
 * The undo chord is handed to expertRules.check as an argument, which keeps the shared rule free
 * of a platform's keys; leave takes none and is used as it stands.
 */
export const windowsKeyboardGuide = section("Windows, the way an expert works", [
  "Launch with open_on_computer or open, never through the Start menu or the taskbar. alt+tab switches; apps() lists windows by title. win+e (File Explorer), win+r (Run), win+i (Settings).",
  "Keyboard first: tab and shift+tab, space, arrows, return (default button), escape. alt or F10 highlights the menu bar, alt+letter opens a menu, and shift+F10 or the menu key opens the context menu.",
  "Text: ctrl+a, home and end, ctrl+left/right, shift to select, ctrl+z and ctrl+y, ctrl+c, ctrl+x, ctrl+v, ctrl+shift+v (paste without formatting in many apps). Use setValue for a whole field.",
  "File Explorer: ctrl+l or alt+d (address bar), ctrl+shift+n (new folder), F2 (rename), alt+enter (properties), delete (to the Recycle Bin; asks the person). Use PowerShell (run_commands) for many files.",
  "Browsers (Edge, Chrome, Firefox): ctrl+l, ctrl+t, ctrl+w, ctrl+shift+t, alt+left and alt+right, F5, ctrl+f, ctrl+1…9.",
  "Documents (Notepad, Word, Excel): ctrl+n, ctrl+o, ctrl+s, F12 (save as in Office), ctrl+p. In a save dialog, type the full path into the file name box and press return.",
  'Settings: use "ms-settings:" addresses (ms-settings:display, ms-settings:network-wifi, ms-settings:bluetooth). Never change privacy, security or account settings.',
  expertRules.check("ctrl+z"),
  expertRules.leave,
]);
