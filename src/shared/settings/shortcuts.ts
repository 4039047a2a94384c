import { isRecord } from "../is-record.ts";
import type { Platform } from "../system/platform.ts";
import type { PlainMessageKey } from "../texts/message-types.ts";
import { translate } from "../texts/translate.ts";
import { normalizeAccelerator, parseAccelerator, pressedKeys } from "./accelerators.ts";

/** Every command with the accelerator that it has until the person chooses another; empty for none. */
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
  /** A getter, so that it is in the current language, like all texts here. */
  readonly title: string;
  /** Further words that a search finds the command by. */
  readonly keywords: string;
}

/** Where two commands claim the same keys, the earlier one has them. */
export const shortcutCommands: readonly ShortcutCommand[] = shortcutGroups.flatMap((group) =>
  Object.entries(defaultShortcuts[group]).map(([id, defaultShortcut]) => {
    const name = camelCase(id as ShortcutCommandId);
    return {
      id: id as ShortcutCommandId,
      group,
      defaultShortcut,
      get title() {
        return translate(`core.shortcuts.commands.${name}`);
      },
      get keywords() {
        return translate(`core.shortcuts.keywords.${name}`);
      },
    };
  }),
);

type CamelCase<Id extends string> = Id extends `${infer First}-${infer Rest}`
  ? `${First}${Capitalize<CamelCase<Rest>>}`
  : Id;

function camelCase<Id extends string>(id: Id): CamelCase<Id> {
  return id.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase()) as CamelCase<Id>;
}

const commandsById = new Map<string, ShortcutCommand>(
  shortcutCommands.map((command) => [command.id, command]),
);

export const isShortcutCommandId = (id: string): id is ShortcutCommandId => commandsById.has(id);

/** Rows that are shown with the commands and can't be changed. */
export const shortcutReference: readonly {
  readonly group: ShortcutGroup;
  readonly title: PlainMessageKey;
  readonly display: string;
}[] = [
  { group: "Sekmeler", title: "core.shortcuts.reference.gotoTabRange", display: "⌘1 – ⌘8" },
  { group: "Görevler", title: "core.shortcuts.reference.renameTaskRow", display: "F2" },
  { group: "Görevler", title: "core.shortcuts.reference.deleteTaskRow", display: "⌫" },
];

export interface ReservedAccelerator {
  readonly accelerator: string;
  readonly title: string;
}

const reserved = (accelerator: string, title: () => string): ReservedAccelerator => ({
  accelerator,
  get title() {
    return title();
  },
});

/** What no command may take. */
export const reservedAccelerators: readonly ReservedAccelerator[] = [
  reserved("CmdOrCtrl+Q", () => translate("core.shortcuts.reserved.quit")),
  reserved("CmdOrCtrl+H", () => translate("core.shortcuts.reserved.hide")),
  reserved("CmdOrCtrl+M", () => translate("core.shortcuts.reserved.minimize")),
  reserved("CmdOrCtrl+Shift+W", () => translate("core.shortcuts.reserved.closeWindow")),
  reserved("CmdOrCtrl+Z", () => translate("core.shortcuts.reserved.undo")),
  reserved("CmdOrCtrl+Shift+Z", () => translate("core.shortcuts.reserved.redo")),
  reserved("CmdOrCtrl+X", () => translate("core.shortcuts.reserved.cut")),
  reserved("CmdOrCtrl+C", () => translate("core.shortcuts.reserved.copy")),
  reserved("CmdOrCtrl+V", () => translate("core.shortcuts.reserved.paste")),
  reserved("CmdOrCtrl+A", () => translate("core.shortcuts.reserved.selectAll")),
  reserved("F2", () => translate("core.shortcuts.reserved.renameTask")),
  ...[1, 2, 3, 4, 5, 6, 7, 8].map((number) =>
    reserved(`CmdOrCtrl+${number}`, () => translate("core.shortcuts.reserved.tabNumber", { number })),
  ),
];

/** What the person chose for single commands; the empty text switches a shortcut off. */
export type ShortcutOverrides = { readonly [Id in ShortcutCommandId]?: string };

export function effectiveShortcut(id: string, overrides: ShortcutOverrides): string {
  const command = commandsById.get(id);
  if (!command) return "";
  const override = Object.hasOwn(overrides, id) ? overrides[command.id] : undefined;
  if (override === "") return "";
  return normalizeAccelerator(override) ?? command.defaultShortcut;
}

/** Keeps only what differs from the defaults, in table order. */
function pruneShortcutMap(overrides: ShortcutOverrides): ShortcutOverrides {
  return Object.fromEntries(
    shortcutCommands
      .filter(({ id }) => Object.hasOwn(overrides, id))
      .map(({ id, defaultShortcut }) => [id, effectiveShortcut(id, overrides), defaultShortcut] as const)
      .filter(([, shortcut, defaultShortcut]) => shortcut !== defaultShortcut),
  );
}

export function setShortcutOverride(
  overrides: ShortcutOverrides,
  id: ShortcutCommandId,
  accelerator: string,
): ShortcutOverrides {
  const shortcut = accelerator === "" ? "" : normalizeAccelerator(accelerator);
  return pruneShortcutMap(shortcut === undefined ? overrides : { ...overrides, [id]: shortcut });
}

export interface AcceleratorConflict {
  readonly kind: "reserved" | "command";
  /** The id of the command that has the keys, or the reserved accelerator itself. */
  readonly id: string;
  readonly title: string;
  readonly accelerator: string;
}

/** Returns what already uses the keys that the person wants for a command, or for something else without `id`. */
export function findShortcutConflict(
  id: ShortcutCommandId | undefined,
  accelerator: string,
  overrides: ShortcutOverrides,
  platform: Platform,
): AcceleratorConflict | null {
  const shortcut = normalizeAccelerator(accelerator);
  if (shortcut === undefined) return null;
  const keys = pressedKeys(shortcut, platform);
  const taken = reservedAccelerators.find((row) => pressedKeys(row.accelerator, platform) === keys);
  if (taken) return { kind: "reserved", id: taken.accelerator, title: taken.title, accelerator: shortcut };
  const command = shortcutCommands.find(
    (other) => other.id !== id && pressedKeys(effectiveShortcut(other.id, overrides), platform) === keys,
  );
  return command ? { kind: "command", id: command.id, title: command.title, accelerator: shortcut } : null;
}

export interface ShortcutCheck {
  readonly platform: Platform;
  /** The current overrides. A conflict that already exists in them doesn't block another change. */
  readonly current: ShortcutOverrides;
}

/**
 * Returns the map as it is stored, or undefined if any part of it is invalid. Without `check`, "Ctrl" and
 * "CmdOrCtrl" count as different keys on every system, so that a map which was once stored still loads.
 */
export function validateShortcutMap(value: unknown, check?: ShortcutCheck): ShortcutOverrides | undefined {
  const overrides = readOverrides(value);
  const isValid = overrides && findRefusedOverride(overrides, check) === undefined;
  return isValid ? pruneShortcutMap(overrides) : undefined;
}

/** For a map from another computer: leaves out only the shortcuts that can't be used here. */
export function keepUsableShortcuts(value: unknown, check: ShortcutCheck): ShortcutOverrides {
  const overrides = new Map(Object.entries(isRecord(value) ? value : {}).filter(isValidOverride));
  for (;;) {
    const usable: ShortcutOverrides = Object.fromEntries(overrides);
    const refused = findRefusedOverride(usable, check);
    if (refused === undefined || !overrides.delete(refused)) return pruneShortcutMap(usable);
  }
}

/** Returns a command whose shortcut is reserved, or used twice. */
function findRefusedOverride(
  overrides: ShortcutOverrides,
  check: ShortcutCheck | undefined,
): ShortcutCommandId | undefined {
  const platform = check?.platform ?? "darwin";
  const reservedKeys = new Set(reservedAccelerators.map((row) => pressedKeys(row.accelerator, platform)));
  const earlierByKeys = new Map<string, { readonly id: ShortcutCommandId; readonly isChanged: boolean }>();
  for (const { id } of shortcutCommands) {
    const shortcut = effectiveShortcut(id, overrides);
    const keys = pressedKeys(shortcut, platform);
    if (keys === undefined) continue;
    const isChanged = !check || effectiveShortcut(id, check.current) !== shortcut;
    const isOverridden = Object.hasOwn(overrides, id);
    if (isChanged && isOverridden && reservedKeys.has(keys)) return id;
    const earlier = earlierByKeys.get(keys);
    if (earlier && (isChanged || earlier.isChanged)) return isOverridden ? id : earlier.id;
    earlierByKeys.set(keys, { id, isChanged });
  }
  return undefined;
}

function readOverrides(value: unknown): ShortcutOverrides | undefined {
  if (!isRecord(value)) return undefined;
  const entries = Object.entries(value);
  return entries.every(isValidOverride) ? Object.fromEntries(entries) : undefined;
}

const isValidOverride = (entry: [string, unknown]): entry is [ShortcutCommandId, string] =>
  isShortcutCommandId(entry[0]) && (entry[1] === "" || parseAccelerator(entry[1]) !== undefined);
