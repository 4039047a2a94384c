/** Interprets the steps with which an agent controls this computer's programs. */
import { isRecord } from "../../../../shared/is-record.ts";
import { readChord } from "../../../../shared/system/key-chords.ts";
import type { CriticalOperation } from "../commands/critical-operations.ts";
import { chordsOf, deletesForGood, isPlainReturn, opensAddressBar } from "./chord-meanings.ts";
import { wordFinder } from "./word-finder.ts";

/**
 * The fields are unchecked input, so read text through textOf and lists through a check like the
 * one in menuItemOf.
 */
export type ComputerStep = Readonly<Record<string, unknown>>;

/**
 * A `whole` entry has to stand as a word of its own, so `send` does not match "Sendmail". A
 * `start` entry may go on with a suffix, as Turkish verbs do.
 */
export const riskyMenuWords = wordFinder({
  whole: `delete, erase, empty, remove, quit, close, send, sign out, log out, discard, move to trash,
    move to the trash, uninstall, format, revert`,
  start: "sil, boşalt, çık, kapat, gönder, kaldır, oturumu kapat, çöp",
});
export const riskyButtonWords = wordFinder({
  whole: `delete, remove, erase, discard, buy, purchase, pay, order, checkout, quit, sign out, log out,
    unsubscribe`,
  start: "sil, kaldır, satın al, öde, sipariş, çıkış yap, oturumu kapat, abonelikten çık",
});
export const sendButtonWords = wordFinder({
  whole: "send, post, publish, submit, confirm, reply, share",
  start: "gönder, paylaş, yayınla, onayla, yanıtla",
});
/**
 * Shorter than the list for buttons: "Share" counts as sending on a button but not in a menu.
 */
export const sendMenuWords = wordFinder({ whole: "send, reply", start: "gönder, yanıtla" });
export const deleteWords = wordFinder({
  whole: "delete, remove, erase, discard, trash",
  start: "sil, kaldır, çöp",
});
const forGoodWords = wordFinder({
  whole: "erase, sıfırla",
  start: "empty trash, çöp sepetini boşalt, çöpü boşalt, delete immediately, hemen sil",
});

/**
 * Builds a test for the whole trimmed name, in any case. Only dots are escaped, so other pattern
 * syntax in a list works: `1password *\\d*` accepts "1Password 7". A list must not end in a comma,
 * because the empty alternative would match an empty name.
 */
const appTest = (names: string) => {
  const pattern = new RegExp(`^(?:${names.trim().replace(/,\s*/g, "|").replaceAll(".", "\\.")})$`, "i");
  return (app: string) => pattern.test(app.trim());
};

export const isPasswordManager = appTest(`com.apple.passwords, com.apple.keychainaccess,
  com.1password.1password, com.agilebits.onepassword\\d*, com.bitwarden.desktop, com.lastpass.lastpass,
  com.dashlane.dashlane, passwords, keychain access, 1password *\\d*, bitwarden, lastpass, dashlane,
  keepassxc, org.keepassxc.keepassxc, seahorse, org.gnome.seahorse.application, passwords and keys`);

/**
 * Has no comma at its end, since both tests below append their own names after one.
 */
const terminals = `terminal, iterm, iterm2, warp, com.apple.terminal, com.googlecode.iterm2,
  cmd, cmd.exe, powershell, powershell.exe, pwsh, windowsterminal, wt, windows terminal, command prompt,
  komut istemi, windows powershell, conhost, powershell_ise, wsl, bash,
  xterm, uxterm, x-terminal-emulator, gnome-terminal, gnome-terminal-server, org.gnome.terminal, kgx,
  org.gnome.console, ptyxis, konsole, org.kde.konsole, yakuake, xfce4-terminal, xfce terminal, mate-terminal,
  lxterminal, qterminal, terminator, tilix, guake, alacritty, kitty, wezterm, wezterm-gui, ghostty, foot, rxvt,
  urxvt, st`;

export const isControlledTerminal = appTest(`${terminals}, dev.warp.warp-stable`);

export const isTerminalApp = appTest(`${terminals}, script editor, automator, shortcuts`);

/**
 * A plain Return in one of these programs never counts as sending, so a program where Return
 * submits a message must stay out of this list.
 */
export const isSimpleLocalApp =
  appTest(`calculator, hesap makinesi, com.apple.calculator, calculatorapp, notepad,
  not defteri, finder, com.apple.finder, textedit, com.apple.textedit, notes, notlar, com.apple.notes, pages,
  com.apple.iwork.pages, numbers, com.apple.iwork.numbers, keynote, com.apple.iwork.keynote, preview, önizleme,
  com.apple.preview, stickies, com.apple.stickies`);

/** Matches the start of a browser's name or id. */
const browserApp = new RegExp(
  `^(?:${`safari|google chrome|chrome|chromium|brave browser|microsoft edge|msedge|brave|firefox|arc|opera|vivaldi|
    com.google.chrome|org.chromium|com.brave.browser|com.microsoft.edgemac|com.apple.safari|org.mozilla.firefox|
    com.operasoftware|company.thebrowser|com.vivaldi|dev.vespin.core`
    .replace(/\s*\n\s*/g, "")
    .replaceAll(".", "\\.")})`,
  "i",
);

export const textOf = (value: unknown): string => (typeof value === "string" ? value : "");

/** The steps of a "computer_act" call. */
export function stepsOf(input: unknown): readonly ComputerStep[] {
  // Malformed input gives no steps instead of an error. Items that aren't records are dropped, so
  // an index counts only the steps that remain.
  const steps = isRecord(input) ? input.steps : undefined;
  return Array.isArray(steps) ? steps.filter(isRecord) : [];
}

/** The last item of a menu path is the one that is chosen. */
export const menuItemOf = ({ path }: ComputerStep): string =>
  Array.isArray(path) && path.length > 0 ? String(path.at(-1)) : "";

/** A Return that only opens an address or ends a line, as opposed to one that sends something. */
export function isHarmlessReturn(app: string, steps: readonly ComputerStep[], index: number): boolean {
  const step = steps[index];
  // Return with a modifier is not plain: "cmd+return" counts as sending even in Notes.
  if (step?.action !== "key" || !isPlainReturn(readChord(textOf(step.key)))) return false;
  if (isSimpleLocalApp(app)) return true;
  const typed = steps[index - 1];
  // In a browser, the step directly before has to be the one that filled in the text. For the
  // first step there is none, so its Return is not harmless.
  if (!browserApp.test(app.trim()) || (typed?.action !== "type" && typed?.action !== "set_value"))
    return false;
  // The whole text must be one web address without inner spaces. Plain words such as "hi" fail, as
  // they could be a message.
  if (!/^https?:\/\/\S+$/.test((textOf(typed.text) || textOf(typed.value)).trim())) return false;
  // An address can also be typed into a chat, so the field must be known as well: either the step
  // before opened the address bar, or the label of the typed field names it.
  const before = steps[index - 2];
  return (
    (before?.action === "key" && opensAddressBar(readChord(textOf(before.key)))) ||
    /address|adres|search bar|arama çubu/i.test(textOf(typed.label))
  );
}

export function criticalComputerStep(steps: readonly ComputerStep[]): CriticalOperation | undefined {
  // Looks at names and chords alike. Command with Delete only fills the trash, whereas adding
  // Shift or Alt makes it final.
  const isForGood = (step: ComputerStep) =>
    forGoodWords.isIn(`${menuItemOf(step)} ${textOf(step.label)}`) || chordsOf(step).some(deletesForGood);
  return steps.some(isForGood) ? { code: "forGood" } : undefined;
}

/**
 * A step was judged by the label or menu title that the model gave. Returns whether the real label contains a
 * word that matters to the guard and that the given one lacked.
 */
export function hasUnjudgedWords(judged: ComputerStep, real: ComputerStep): boolean {
  // The real step decides how both names are read, so a menu item is never compared with a label.
  const isMenu = real.action === "menu";
  const nameOf = (step: ComputerStep) => (isMenu ? menuItemOf(step) : textOf(step.label));
  const [seen, name] = [nameOf(judged).trim(), nameOf(real).trim()];
  // What the real name adds to the given one. Without a shared beginning, that is the whole real
  // name.
  const rest = name.toLowerCase().startsWith(seen.toLowerCase()) ? name.slice(seen.length) : name;
  const risky = isMenu ? [riskyMenuWords, sendMenuWords] : [riskyButtonWords, sendButtonWords];
  // A list is settled only if the given name had one of its words and the rest adds none. "Send"
  // for "Send and Close" leaves " and Close", where "close" is new. "Delete" for "Buy now" is
  // caught through the rest too, as both words are in the same list.
  return [...risky, deleteWords, forGoodWords].some(
    (words) => words.isIn(name) && (!words.isIn(seen) || words.isIn(rest)),
  );
}
