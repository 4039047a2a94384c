/*
 * Holds the macOS texts that computerUsePrompt puts after the general rules. macPixelNotes serves
 * work by screenshot, while macHelperGuide and macKeyboardGuide go together when the helper is in
 * use. The strings are instructions to the model, so a changed shortcut or tool name here changes
 * what it tries.
 */
import { expertRules, helperRules, helperSection, section } from "./rules.ts";

/**
 * Used without the helper, so it has to cover shortcuts, scripting and coordinates by itself. It
 * asks for the coordinates exactly as they appear in the picture because the action tool does the
 * scaling; a model that converted them too would click in the wrong place. The note on refused
 * clicks answers the own-window guard's error, which would otherwise look like a reason to give
 * up.
 */
export const macPixelNotes = section("macOS", [
  "The modifier is cmd. Open apps, files and addresses with open_on_computer or Spotlight (cmd+space, the name, return).",
  "The menu bar belongs to the frontmost app. Common shortcuts: cmd+tab between apps, cmd+` between the windows of one app, cmd+w close, cmd+q quit (not with unsaved work), cmd+z, cmd+f, cmd+l (address bar), cmd+t, cmd+a, cmd+c and cmd+v.",
  "File dialogs: cmd+shift+g lets you type a path; return confirms, escape cancels.",
  "Scriptable apps (Finder, Safari, Mail, Notes, Calendar, Reminders, Messages, Contacts, Music, Preview, Pages, Numbers, Keynote, Terminal, System Events): use run_applescript to read state and for simple commands, and computer_action for the rest. Never script web pages in a browser.",
  "Apps that cannot be scripted (Slack, Discord, VS Code, Figma and other web-based desktop apps): keyboard first, then the mouse.",
  'System Settings: open a pane directly with open_on_computer and an "x-apple.systempreferences:" address. Never flip privacy or security switches.',
  "When a step fails with a permission message, tell the person which permission is missing (Screen Recording, Accessibility, Automation) and stop.",
  "Tavrino hides its own window before each look or action. When a click is refused because the point lies on Tavrino's window, take a new screenshot and try again on the target app; it is never a reason to hand the step to the person.",
  "Screenshots are scaled down: use the coordinates of the latest screenshot exactly as they appear in it.",
]);

/**
 * Names the shared rules one by one so that Mac advice can stand between them, such as the menu
 * rule right after the one on scripts. The price is that a rule added to helperRules does not
 * appear here until it is listed. Two rules are extended in place: windows, because element
 * actions also reach background windows, and websites, with the app to name for open_on_computer.
 */
export const macHelperGuide = helperSection("macOS accessibility", [
  helperRules.plan,
  "When you know the app's name, go straight to computer_state or to app() in a script. Use computer_apps only to find an app or window (for example a browser profile that runs as its own app). Mac apps are never in Tavrino's built-in browser, so use no browser_* tools for them.",
  helperRules.trust,
  helperRules.scripts,
  "Menus are the most reliable route in Mac apps: menuItems lists the commands with their shortcuts and enabled state, and menu runs one.",
  helperRules.navigate,
  helperRules.otherApp,
  helperRules.picture,
  helperRules.failure,
  helperRules.act,
  helperRules.files,
  helperRules.settling,
  `${helperRules.windows} Element actions also work on background windows.`,
  `${helperRules.websites} For open_on_computer give app "Safari" and the address as target.`,
  "AppleScript (run_applescript) is only for reading data from scriptable apps; never for clicks, keystrokes or web pages.",
]);

/**
 * Stands beside macHelperGuide and never with macPixelNotes, so shortcuts such as cmd+l and
 * cmd+shift+g are repeated in both on purpose. The undo shortcut is passed to expertRules.check,
 * which makes its last words "cmd+z undoes". The permission advice names the helper as the one
 * that needs the permission, unlike the pixel notes.
 */
export const macKeyboardGuide = section("macOS, the way an expert works", [
  "Launch with open_on_computer or open, never through the Dock or Launchpad. cmd+tab and cmd+` switch; apps() lists windows by title.",
  "Keyboard first: tab and shift+tab move between fields, space toggles or presses, arrows move in lists and menus, return presses the default button, escape or cmd+. cancels.",
  "Text: cmd+a, cmd+left/right (line start and end), alt+left/right (words), shift to select, cmd+z and cmd+shift+z, cmd+c, cmd+x, cmd+v, cmd+alt+shift+v (paste without formatting). Use setValue for a whole field.",
  "Finder: cmd+shift+g (go to folder), cmd+shift+n (new folder), return (rename), cmd+i (info), space (Quick Look), cmd+o, cmd+delete (to the Trash; asks the person), cmd+1…4 (views). Move or copy many files with a shell command (run_commands).",
  "Browsers: cmd+l, cmd+t, cmd+w, cmd+shift+t, cmd+[ and cmd+] (back, forward), cmd+r, cmd+f, cmd+1…9.",
  "Documents: cmd+n, cmd+o, cmd+s, cmd+shift+s, cmd+p, cmd+, (settings). Save dialogs are sheets of the same window: fill in the name, use cmd+shift+g for the folder, and return saves.",
  'System Settings: use an "x-apple.systempreferences:" address or the search field. Never flip privacy or security switches.',
  expertRules.check("cmd+z"),
  expertRules.leave,
  "When a step fails with a permission message, tell the person which permission Tavrino Computer Helper needs (Accessibility or Screen Recording) and stop.",
]);
