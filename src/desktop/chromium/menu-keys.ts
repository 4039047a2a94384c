import {
  formatAccelerator,
  type KeyPress,
  matchesShortcut,
  type ParsedAccelerator,
  parseAccelerator,
} from "../../shared/settings/accelerators.ts";
import type { MenuEntry, MenuRole } from "../desktop.ts";
import type { ShownEntry, ShownMenu } from "./menu-bar.ts";

export type MenuAction = Exclude<MenuEntry, { kind: "separator" } | { kind: "submenu" }>;

/** The default accelerators of these roles, used where the application names none. */
const defaultAccelerators: { readonly [Role in MenuRole]?: string } = {
  quit: "CmdOrCtrl+Q",
  undo: "CmdOrCtrl+Z",
  redo: process.platform === "win32" ? "CmdOrCtrl+Y" : "CmdOrCtrl+Shift+Z",
  cut: "CmdOrCtrl+X",
  copy: "CmdOrCtrl+C",
  paste: "CmdOrCtrl+V",
  "select-all": "CmdOrCtrl+A",
  reload: "CmdOrCtrl+R",
  "developer-tools": "CmdOrCtrl+Shift+I",
  "full-screen": process.platform === "darwin" ? "Ctrl+CmdOrCtrl+F" : "F11",
};

export function menuActions(entries: readonly MenuEntry[]): MenuAction[] {
  return entries.flatMap((entry) => {
    if (entry.kind === "separator") return [];
    return entry.kind === "submenu" ? menuActions(entry.entries) : [entry];
  });
}

function acceleratorOf(action: MenuAction): string | undefined {
  return action.accelerator ?? (action.kind === "role" ? defaultAccelerators[action.role] : undefined);
}

/** The application's own accelerators take precedence over the defaults. */
export function findByKeyPress(
  entries: readonly MenuEntry[],
  press: KeyPress,
  platform: NodeJS.Platform,
): MenuAction | undefined {
  // Whether "+" needs Shift depends on the keyboard layout, so both match.
  const presses = press.key === "+" ? [press, { ...press, shiftKey: false }] : [press];
  const actions = menuActions(entries).filter((action) => {
    const accelerator = acceleratorOf(action);
    return accelerator && presses.some((press) => matchesShortcut(press, accelerator, platform));
  });
  return actions.find((action) => action.accelerator !== undefined) ?? actions[0];
}

/**
 * The menu's shortcuts in the form that pages compare, such as "Ctrl+Shift+ArrowLeft". A page needs them for
 * keys that otherwise move the text cursor or edit.
 */
export function menuKeys(entries: readonly MenuEntry[], platform: NodeJS.Platform): string[] {
  return menuActions(entries).flatMap((action) => {
    // Text fields handle these natively.
    if (isEditingAction(action)) return [];
    const parsed = parseAccelerator(acceleratorOf(action));
    return parsed ? [keyName(parsed, platform)] : [];
  });
}

/** The menus of the bar. Actions are identified by their index in the list that `menuActions` returns. */
export function shownMenus(entries: readonly MenuEntry[], platform: NodeJS.Platform): ShownMenu[] {
  const actions = menuActions(entries);
  const show = (entry: MenuEntry): readonly ShownEntry[] => {
    if (entry.kind === "separator") return [{ kind: "separator" }];
    if (entry.kind === "submenu") return entry.entries.flatMap(show);
    const isCommand = entry.kind === "command";
    if (isCommand && entry.isHidden) return [];
    const keys = acceleratorOf(entry);
    return [
      {
        kind: "action",
        id: actions.indexOf(entry),
        label: entry.label,
        keys: keys ? formatAccelerator(keys, platform) : "",
        isDisabled: isCommand && entry.isDisabled === true,
        isForPage: isCommand && entry.isForPage === true,
      },
    ];
  };
  return entries.flatMap((entry) =>
    entry.kind === "submenu" ? [{ label: entry.label, entries: entry.entries.flatMap(show) }] : [],
  );
}

/** What a right click in a text field offers: those entries of the menu that edit text. */
export function editingMenu(entries: readonly MenuEntry[], platform: NodeJS.Platform): ShownMenu {
  const actions = menuActions(entries);
  const isEditing = (entry: ShownEntry) => {
    const action = entry.kind === "action" ? actions[entry.id] : undefined;
    return action?.kind === "role" && editingRoles.has(action.role);
  };
  const menu = shownMenus(entries, platform).find((each) => each.entries.some(isEditing));
  return { label: menu?.label ?? "", entries: menu?.entries.filter(isEditing) ?? [] };
}

const editingRoles: ReadonlySet<MenuRole> = new Set(["undo", "redo", "cut", "copy", "paste", "select-all"]);

export const isEditingAction = (action: MenuAction): boolean =>
  action.kind === "role" && editingRoles.has(action.role);

function keyName({ key, cmdOrCtrl, ctrl, alt, shift }: ParsedAccelerator, platform: NodeJS.Platform): string {
  const isMac = platform === "darwin";
  const code = /^[A-Z]$/.test(key) ? `Key${key}` : key.replace(/^(Up|Down|Left|Right)$/, "Arrow$1");
  const parts = [
    (ctrl || (cmdOrCtrl && !isMac)) && "Ctrl",
    alt && "Alt",
    shift && "Shift",
    cmdOrCtrl && isMac && "Meta",
    code,
  ];
  return parts.filter(Boolean).join("+");
}
