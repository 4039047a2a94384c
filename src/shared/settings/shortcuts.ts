import { isRecord } from "../is-record.ts";
import type { Platform } from "../system/platform.ts";

/**
 * An accelerator is written as its modifiers and one key, joined by "+". "CmdOrCtrl" is Command on
 * macOS and Control elsewhere; "Ctrl" is the Control key on every system. Off macOS the two are thus
 * the same key, though both are stored as they were written.
 */
const defaultShortcuts = {
  "Genel ve editör": {
    "command-palette": "CmdOrCtrl+K",
    "quick-open": "CmdOrCtrl+P",
    "save-file": "CmdOrCtrl+S",
    "go-to-line": "CmdOrCtrl+L",
    "go-to-definition": "F12",
    "find-references": "Shift+F12",
    "editor-back": "Ctrl+Alt+Left",
    "editor-forward": "Ctrl+Alt+Right",
    "project-search": "CmdOrCtrl+Shift+F",
    "file-explorer": "CmdOrCtrl+Shift+E",
    "toggle-terminal": "CmdOrCtrl+J",
    "open-settings": "CmdOrCtrl+,",
    "open-mcp-settings": "",
    "open-skills-settings": "",
    "open-rules-settings": "",
    "open-hooks-settings": "",
    "open-schedules-settings": "",
  },
  Görevler: {
    "new-task": "CmdOrCtrl+N",
    "quick-chat": "",
    "capture-screen-region": "",
    "open-stats": "CmdOrCtrl+I",
    "ask-selection": "CmdOrCtrl+Shift+L",
    "compact-context": "",
    "find-in-chat": "CmdOrCtrl+F",
    "copy-thread-markdown": "CmdOrCtrl+Shift+C",
    "copy-last-code": "CmdOrCtrl+Shift+Y",
    "toggle-thread-unread": "CmdOrCtrl+Shift+U",
    "next-waiting-thread": "CmdOrCtrl+Shift+A",
    "open-thread-window": "",
    "toggle-thread-worktree": "",
  },
  Sekmeler: {
    "new-tab": "CmdOrCtrl+T",
    "close-tab": "CmdOrCtrl+W",
    "reopen-tab": "CmdOrCtrl+Shift+T",
    "next-tab": "Ctrl+Tab",
    "prev-tab": "Ctrl+Shift+Tab",
    "last-tab": "CmdOrCtrl+9",
  },
  Görünüm: {
    "toggle-sidebar": "CmdOrCtrl+Alt+B",
    "toggle-panel": "CmdOrCtrl+B",
    "show-browser": "",
    "zoom-reset": "CmdOrCtrl+0",
    "zoom-in": "CmdOrCtrl+Plus",
    "zoom-out": "CmdOrCtrl+-",
  },
} as const;

/** The groups in display order. Their ids are fixed; what people read is looked up where it is shown. */
export type ShortcutGroup = keyof typeof defaultShortcuts;
export const shortcutGroups = Object.keys(defaultShortcuts) as readonly ShortcutGroup[];

export type ShortcutCommandId = {
  [Group in ShortcutGroup]: keyof (typeof defaultShortcuts)[Group];
}[ShortcutGroup];

export interface ShortcutCommand {
  readonly id: ShortcutCommandId;
  readonly group: ShortcutGroup;
  /** Empty when the command has none. */
  readonly defaultShortcut: string;
}

/** Where two commands claim the same keys, the earlier one has them. */
export const shortcutCommands: readonly ShortcutCommand[] = shortcutGroups.flatMap((group) =>
  Object.entries(defaultShortcuts[group]).map(([id, defaultShortcut]) => ({
    id: id as ShortcutCommandId,
    group,
    defaultShortcut,
  })),
);

const commandsById = new Map<string, ShortcutCommand>(
  shortcutCommands.map((command) => [command.id, command]),
);

export const isShortcutCommandId = (id: string): id is ShortcutCommandId => commandsById.has(id);

/** What the person chose for single commands; the empty text switches a shortcut off. */
export type ShortcutOverrides = { readonly [Id in ShortcutCommandId]?: string };

export const reservedAccelerators: readonly string[] = [
  "CmdOrCtrl+Q",
  "CmdOrCtrl+H",
  "CmdOrCtrl+M",
  "CmdOrCtrl+Shift+W",
  "CmdOrCtrl+Z",
  "CmdOrCtrl+Shift+Z",
  "CmdOrCtrl+X",
  "CmdOrCtrl+C",
  "CmdOrCtrl+V",
  "CmdOrCtrl+A",
  "F2",
  ...[1, 2, 3, 4, 5, 6, 7, 8].map((digit) => `CmdOrCtrl+${digit}`),
];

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
export const keyNameAliases: ReadonlyMap<string, string> = new Map([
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

export function normalizeKeyName(name: string): string | undefined {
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

export function composeAccelerator({ cmdOrCtrl, ctrl, alt, shift, key }: ParsedAccelerator): string {
  const modifiers = [cmdOrCtrl && "CmdOrCtrl", ctrl && "Ctrl", alt && "Alt", shift && "Shift"];
  return [...modifiers.filter(Boolean), key].join("+");
}

/** The one way in which an accelerator is stored and compared. */
export function normalizeAccelerator(value: unknown): string | undefined {
  const parsed = parseAccelerator(value);
  return parsed && composeAccelerator(parsed);
}

/** The keys that a person presses for it: two accelerators collide when these are equal. */
function pressedKeys(accelerator: string, platform: Platform): string | undefined {
  const parsed = parseAccelerator(accelerator);
  if (!parsed || platform === "darwin") return parsed && composeAccelerator(parsed);
  return composeAccelerator({ ...parsed, cmdOrCtrl: parsed.cmdOrCtrl || parsed.ctrl, ctrl: false });
}

export function effectiveShortcut(id: string, overrides: ShortcutOverrides): string {
  const command = commandsById.get(id);
  if (!command) return "";
  const override = Object.hasOwn(overrides, id) ? overrides[command.id] : undefined;
  if (override === "") return "";
  return normalizeAccelerator(override) ?? command.defaultShortcut;
}

export function effectiveShortcuts(
  overrides: ShortcutOverrides,
): Readonly<Record<ShortcutCommandId, string>> {
  return Object.fromEntries(
    shortcutCommands.map(({ id }) => [id, effectiveShortcut(id, overrides)]),
  ) as Record<ShortcutCommandId, string>;
}

/** Keeps only what differs from the defaults, in table order. */
export function pruneShortcutMap(overrides: ShortcutOverrides): ShortcutOverrides {
  return Object.fromEntries(
    shortcutCommands
      .filter(({ id }) => Object.hasOwn(overrides, id))
      .map(({ id, defaultShortcut }) => [id, effectiveShortcut(id, overrides), defaultShortcut] as const)
      .filter(([, shortcut, defaultShortcut]) => shortcut !== defaultShortcut),
  );
}

export interface ShortcutCheck {
  readonly platform: Platform;
  /** The overrides that hold now. A conflict that stands in them already does not refuse another change. */
  readonly current: ShortcutOverrides;
}

/**
 * The map as it is stored, or nothing when any part of it is unacceptable. Without `check`, "Ctrl" and
 * "CmdOrCtrl" count as two keys on every system, so that a map which was stored once still loads.
 */
export function validateShortcutMap(value: unknown, check?: ShortcutCheck): ShortcutOverrides | undefined {
  const overrides = readOverrides(value);
  if (!overrides) return undefined;
  const platform = check?.platform ?? "darwin";
  const reserved = new Set(reservedAccelerators.map((accelerator) => pressedKeys(accelerator, platform)));
  const changedByKeys = new Map<string, boolean>();
  for (const { id } of shortcutCommands) {
    const shortcut = effectiveShortcut(id, overrides);
    const keys = pressedKeys(shortcut, platform);
    if (keys === undefined) continue;
    const isChanged = !check || effectiveShortcut(id, check.current) !== shortcut;
    if (isChanged && Object.hasOwn(overrides, id) && reserved.has(keys)) return undefined;
    const isEarlierChanged = changedByKeys.get(keys);
    if (isEarlierChanged !== undefined && (isChanged || isEarlierChanged)) return undefined;
    changedByKeys.set(keys, isChanged);
  }
  return pruneShortcutMap(overrides);
}

function readOverrides(value: unknown): ShortcutOverrides | undefined {
  if (!isRecord(value)) return undefined;
  const entries = Object.entries(value);
  const isValid = entries.every(
    ([id, shortcut]) => isShortcutCommandId(id) && (shortcut === "" || parseAccelerator(shortcut)),
  );
  return isValid ? Object.fromEntries(entries) : undefined;
}
