import { memoize } from "../memoize.ts";
import type { Platform } from "../system/platform.ts";

/**
 * An accelerator is written as its modifiers and one key, joined by "+". "CmdOrCtrl" is Command on
 * macOS and Control elsewhere; "Ctrl" is the Control key on every system. Off macOS the two are thus
 * the same key, though both are stored as they were written.
 */
export interface ParsedAccelerator {
  readonly cmdOrCtrl: boolean;
  readonly ctrl: boolean;
  readonly alt: boolean;
  readonly shift: boolean;
  readonly key: string;
}

type Modifier = Exclude<keyof ParsedAccelerator, "key">;

const modifierNames: ReadonlyMap<string, Modifier> = new Map([
  ["cmdorctrl", "cmdOrCtrl"],
  ["commandorcontrol", "cmdOrCtrl"],
  ["cmd", "cmdOrCtrl"],
  ["command", "cmdOrCtrl"],
  ["meta", "cmdOrCtrl"],
  ["super", "cmdOrCtrl"],
  ["⌘", "cmdOrCtrl"],
  ["ctrl", "ctrl"],
  ["control", "ctrl"],
  ["⌃", "ctrl"],
  ["alt", "alt"],
  ["option", "alt"],
  ["opt", "alt"],
  ["⌥", "alt"],
  ["shift", "shift"],
  ["⇧", "shift"],
]);

/** Other ways to write a key, in lower case. */
const keyNameAliases: ReadonlyMap<string, string> = new Map([
  ["tab", "Tab"],
  ["space", "Space"],
  ["enter", "Enter"],
  ["return", "Enter"],
  ["esc", "Escape"],
  ["escape", "Escape"],
  ["backspace", "Backspace"],
  ["delete", "Delete"],
  ["up", "Up"],
  ["arrowup", "Up"],
  ["down", "Down"],
  ["arrowdown", "Down"],
  ["left", "Left"],
  ["arrowleft", "Left"],
  ["right", "Right"],
  ["arrowright", "Right"],
  ["home", "Home"],
  ["end", "End"],
  ["pageup", "PageUp"],
  ["pagedown", "PageDown"],
  ["plus", "Plus"],
  ["+", "Plus"],
  ["=", "="],
  ["minus", "-"],
  ["-", "-"],
  ["comma", ","],
  [",", ","],
  ["period", "."],
  [".", "."],
  ["slash", "/"],
  ["/", "/"],
  ["semicolon", ";"],
  [";", ";"],
  ["quote", "'"],
  ["'", "'"],
  ["[", "["],
  ["]", "]"],
  ["\\", "\\"],
  ["`", "`"],
]);

const functionKey = /^F([1-9]|1[0-9]|2[0-4])$/;
export const isFunctionKey = (key: string): boolean => functionKey.test(key);

function normalizeKeyName(name: string): string | undefined {
  const trimmed = name.trim();
  const upper = trimmed.toUpperCase();
  if (/^[a-z0-9]$/i.test(trimmed) || isFunctionKey(upper)) return upper;
  return keyNameAliases.get(trimmed.toLowerCase());
}

const maxAcceleratorLength = 60;

/** Reads an accelerator as people write it ("cmd+shift+k", "⌘⇧K"). Without a real modifier only a function key is one. */
export function parseAccelerator(value: unknown): ParsedAccelerator | undefined {
  if (typeof value !== "string") return undefined;
  const text = value.trim();
  if (text.length > maxAcceleratorLength || text.includes("\0")) return undefined;
  const modifiers = { cmdOrCtrl: false, ctrl: false, alt: false, shift: false };
  let key: string | undefined;
  for (const part of acceleratorParts(text)) {
    const modifier = modifierNames.get(part.toLowerCase());
    if (modifier) {
      modifiers[modifier] = true;
      continue;
    }
    if (key !== undefined) return undefined;
    key = normalizeKeyName(part);
    if (key === undefined) return undefined;
  }
  if (key === undefined) return undefined;
  const hasModifier = modifiers.cmdOrCtrl || modifiers.ctrl || modifiers.alt;
  return hasModifier || isFunctionKey(key) ? { ...modifiers, key } : undefined;
}

function acceleratorParts(text: string): readonly string[] {
  if (text === "+") return ["Plus"];
  // "⌘⇧K" and "⌘+" are written without the "+" between their keys.
  const isGlyphForm = /^[⌘⌃⌥⇧]+\+$|^[⌘⌃⌥⇧][^+]*$/.test(text);
  const joined = isGlyphForm ? (text.match(/[⌘⌃⌥⇧]|[^⌘⌃⌥⇧]+/g) ?? []).join("+") : text;
  return joined
    .replace(/\+\+$/, "+Plus")
    .split("+")
    .map((part) => part.trim())
    .filter((part) => part !== "");
}

function composeAccelerator({ cmdOrCtrl, ctrl, alt, shift, key }: ParsedAccelerator): string {
  const modifiers = [cmdOrCtrl && "CmdOrCtrl", ctrl && "Ctrl", alt && "Alt", shift && "Shift"];
  return [...modifiers.filter(Boolean), key].join("+");
}

/** The one way in which an accelerator is stored and compared. */
export function normalizeAccelerator(value: unknown): string | undefined {
  const parsed = parseAccelerator(value);
  return parsed && composeAccelerator(parsed);
}

/** The keys that a person presses for it: two accelerators collide when these are equal. */
export const pressedKeys = (accelerator: string, platform: Platform): string | undefined =>
  keysOn(platform)(accelerator);

// Memoized because every key press is compared with the accelerators of all commands.
const keysOn = memoize((platform: Platform) =>
  memoize((accelerator: string) => {
    const parsed = parseAccelerator(accelerator);
    if (!parsed || platform === "darwin") return parsed && composeAccelerator(parsed);
    return composeAccelerator({ ...parsed, cmdOrCtrl: parsed.cmdOrCtrl || parsed.ctrl, ctrl: false });
  }),
);

/** What a keyboard event tells of a key press. */
export interface KeyPress {
  readonly key: string;
  /** The place of the key on the keyboard, named after what a US layout writes there. */
  readonly code?: string;
  readonly metaKey: boolean;
  readonly ctrlKey: boolean;
  readonly altKey: boolean;
  readonly shiftKey: boolean;
}

const modifierKeys: ReadonlySet<string> = new Set([
  "Meta",
  "Control",
  "Alt",
  "Shift",
  "CapsLock",
  "Fn",
  "OS",
]);

export const isModifierKey = (key: string): boolean => modifierKeys.has(key);

const keyCodeNames: ReadonlyMap<string, string> = new Map([
  ["Comma", ","],
  ["Period", "."],
  ["Slash", "/"],
  ["Semicolon", ";"],
  ["Quote", "'"],
  ["BracketLeft", "["],
  ["BracketRight", "]"],
  ["Backslash", "\\"],
  ["Backquote", "`"],
  ["Minus", "-"],
  ["Equal", "="],
  ["ArrowUp", "Up"],
  ["ArrowDown", "Down"],
  ["ArrowLeft", "Left"],
  ["ArrowRight", "Right"],
  ...["Space", "Tab", "Enter", "Escape", "Backspace", "Delete", "Home", "End", "PageUp", "PageDown"].map(
    (name) => [name, name] as const,
  ),
]);

/**
 * A key is what is printed on it: on a French keyboard "Ctrl+A" is pressed where others have "Q". Its place
 * counts when it writes something else, because of another script, the Option key or Shift.
 */
function keyFromEvent({ key, code = "", altKey, shiftKey }: KeyPress): string | undefined {
  if (isModifierKey(key)) return undefined;
  if (key === "+" || (code === "Equal" && shiftKey)) return "Plus";
  // Without ";", "'" and "/", which Greek and Hebrew keyboards have where others have "Q" and "W".
  const isPrintedSign = !altKey && !shiftKey && /^[-=,.[\]\\`]$/.test(key);
  if (isPrintedSign || /^[a-z]$/i.test(key)) return normalizeKeyName(key);
  const placed = /^(?:Key([A-Z])|Digit([0-9]))$/.exec(code);
  return (
    placed?.[1] ?? placed?.[2] ?? keyCodeNames.get(code) ?? normalizeKeyName(isFunctionKey(code) ? code : key)
  );
}

export function acceleratorFromEvent(press: KeyPress, platform: Platform): string | undefined {
  const isMac = platform === "darwin";
  const cmdOrCtrl = isMac ? press.metaKey : press.ctrlKey;
  const ctrl = isMac && press.ctrlKey;
  const key = keyFromEvent(press);
  if (key === undefined || !(cmdOrCtrl || ctrl || press.altKey || isFunctionKey(key))) return undefined;
  return composeAccelerator({ cmdOrCtrl, ctrl, alt: press.altKey, shift: press.shiftKey, key });
}

export function matchesShortcut(press: KeyPress, accelerator: string, platform: Platform): boolean {
  // Asked for every command at every key press, most of which are plain typing.
  const pressed = acceleratorFromEvent(press, platform);
  if (pressed === undefined) return false;
  const wanted = pressedKeys(accelerator, platform);
  // Many keyboards have "+" above "=": zooming in needs no Shift there.
  return pressed === wanted || (wanted === "CmdOrCtrl+Plus" && pressed === "CmdOrCtrl+=");
}

/** Bold, italic and underlined, in every editor of formatted text. */
export const isFormattingKey = (press: KeyPress, platform: Platform): boolean =>
  ["CmdOrCtrl+B", "CmdOrCtrl+I", "CmdOrCtrl+U"].some((keys) => matchesShortcut(press, keys, platform));

const keyGlyphs: ReadonlyMap<string, string> = new Map([
  ["Plus", "+"],
  ["Escape", "Esc"],
  ["Backspace", "⌫"],
  ["Delete", "⌦"],
  ["Enter", "↩"],
  ["Up", "↑"],
  ["Down", "↓"],
  ["Left", "←"],
  ["Right", "→"],
]);

/** "⌘⇧F" on macOS, "Ctrl+Shift+F" elsewhere. */
export function formatAccelerator(accelerator: string, platform: Platform): string {
  const parsed = parseAccelerator(accelerator);
  if (!parsed) return accelerator;
  const { cmdOrCtrl, ctrl, alt, shift } = parsed;
  const key = keyGlyphs.get(parsed.key) ?? parsed.key;
  if (platform === "darwin") {
    return [cmdOrCtrl && "⌘", ctrl && "⌃", alt && "⌥", shift && "⇧", key].filter(Boolean).join("");
  }
  return [(cmdOrCtrl || ctrl) && "Ctrl", alt && "Alt", shift && "Shift", key].filter(Boolean).join("+");
}
