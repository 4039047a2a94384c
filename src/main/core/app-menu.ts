/*
 * Turns the platform, the person's shortcuts and a few callbacks into a plain tree of menu
 * entries. Small builders make the entries, and those for the shortcut table also record which
 * commands the menu shows. Once the visible tree is complete, the commands left over are appended
 * as hidden entries, so that their accelerators work too. The result holds the texts and shortcuts
 * of the moment, so a change of language or shortcuts needs a new build.
 */
import type { MenuCommandName } from "../../bridge/updates.ts";
import type { MenuCommand, MenuEntry, MenuRole } from "../../desktop/desktop.ts";
import { pressedKeys } from "../../shared/settings/accelerators.ts";
import {
  effectiveShortcut,
  type ShortcutCommandId,
  type ShortcutOverrides,
  shortcutCommands,
} from "../../shared/settings/shortcuts.ts";
import type { ZoomStep } from "../../shared/settings/zoom.ts";
import type { Platform } from "../../shared/system/platform.ts";
import type { PlainMessageKey } from "../../shared/texts/message-types.ts";
import { translate } from "../../shared/texts/translate.ts";

export interface MenuOptions {
  readonly platform: Platform;
  /**
   * A packaged application has no entry for the developer tools.
   */
  readonly isPackaged: boolean;
  /**
   * The person's changes to the default accelerators. An empty string takes a command's
   * accelerator away.
   */
  readonly shortcuts: ShortcutOverrides;
  /** Sends a command to the focused window. */
  send(command: MenuCommandName): void;
  toggleQuickWindow(): void;
  stepZoom(step: ZoomStep): void;
  /** Where the help pages are. */
  gatewayUrl(): string;
  /** In the person's browser. */
  openAddress(address: string): void;
}

/**
 * One object serves at every place, which works as long as nobody changes entries after the build.
 */
const separator: MenuEntry = { kind: "separator" };
/**
 * The literal types let `goto-tab-${number}` count as a command name; with plain numbers it would
 * not type-check.
 */
const tabNumbers = [1, 2, 3, 4, 5, 6, 7, 8] as const;

/**
 * The application's menu in the current language. It is also where accelerators are looked up, so that
 * commands which no menu shows stand in it as hidden entries.
 */
export function buildAppMenu(options: MenuOptions): readonly MenuEntry[] {
  // These callbacks are called without their object, so an implementation must not depend on
  // `this`. `gatewayUrl` and `openAddress` are called on `options` instead.
  const { platform, isPackaged, shortcuts, send, toggleQuickWindow, stepZoom } = options;
  const isMac = platform === "darwin";
  // Filled by `command` while the visible menu is built, and read afterwards to find the commands
  // that still need a hidden entry.
  const shown = new Set<ShortcutCommandId>();

  // An empty accelerator leaves the property out altogether, so the entry carries no key instead
  // of an empty one.
  const entry = (label: string, run: () => void, accelerator = ""): MenuCommand => ({
    kind: "command",
    label,
    run,
    ...(accelerator !== "" && { accelerator }),
  });
  const item = (label: PlainMessageKey, run: () => void, accelerator?: string) =>
    entry(translate(label), run, accelerator);
  /** Acts on what the focused window shows. */
  const pageItem = (label: string, name: MenuCommandName, accelerator = ""): MenuEntry => ({
    ...entry(label, () => send(name), accelerator),
    isForPage: true,
  });
  /** An entry of the shortcut table. */
  const command = (id: ShortcutCommandId, label: PlainMessageKey, run?: () => void) => {
    // Without this the command would get a second, hidden entry with the same accelerator.
    shown.add(id);
    const accelerator = effectiveShortcut(id, shortcuts);
    // A command with its own `run` is handled by the application itself, as zooming is. The others
    // are sent to the page under their id and marked as meant for it.
    return run ? item(label, run, accelerator) : pageItem(translate(label), id, accelerator);
  };
  // A role has no `run`: the desktop carries it out. An accelerator is given just where the menu
  // sets one itself.
  const role = (name: MenuRole, label: PlainMessageKey, accelerator?: string): MenuEntry => ({
    kind: "role",
    role: name,
    label: translate(label),
    ...(accelerator && { accelerator }),
  });
  const help = (label: PlainMessageKey, page: string) =>
    item(label, () => {
      // The address is asked for at the click and not at the build, so a gateway that changes
      // later needs no new menu.
      const address = options.gatewayUrl();
      // With any other scheme the click does nothing. The page is appended as it stands, so
      // `/docs` relies on an address without a slash at its end.
      if (/^https?:\/\//.test(address)) options.openAddress(`${address}${page}`);
    });
  const submenu = (label: PlainMessageKey, entries: readonly MenuEntry[]): MenuEntry => ({
    kind: "submenu",
    label: translate(label),
    entries,
  });

  // The keys of all commands in the table, in the form in which they are pressed on this platform.
  // Two spellings of the same keys, such as `Ctrl+Shift+]` and `CmdOrCtrl+Shift+]` on Linux, thus
  // count as one.
  const taken = new Set(
    shortcutCommands.map(({ id }) => pressedKeys(effectiveShortcut(id, shortcuts), platform)),
  );
  // Gives way to the person's choice: if a command already has these keys, the alternate entry
  // stays in the menu without an accelerator.
  const unlessTaken = (accelerator: string) =>
    taken.has(pressedKeys(accelerator, platform)) ? undefined : accelerator;

  // These four are made once and placed by platform, in the application menu on macOS and at the
  // end of File elsewhere.
  const settings = command("open-settings", "menu.settings");
  const checkForUpdates = item("menu.checkForUpdates", () => send("check-updates"));
  const signOut = pageItem(translate("menu.signOut"), "sign-out");
  const quit = role("quit", "menu.quit");

  // This has to be built before `hidden`, because the calls of `command` in it fill `shown`.
  const menu = [
    ...(isMac
      ? [
          submenu("app.name", [
            role("about", "menu.about"),
            separator,
            checkForUpdates,
            separator,
            settings,
            pageItem(translate("menu.keyboardShortcuts"), "show-shortcuts"),
            separator,
            signOut,
            separator,
            role("hide", "menu.hide"),
            role("hide-others", "menu.hideOthers"),
            role("show-all", "menu.showAll"),
            separator,
            quit,
          ]),
        ]
      : []),
    submenu("menu.file", [
      command("new-tab", "menu.newTab"),
      command("new-task", "menu.newTask"),
      command("quick-chat", "menu.quickChat", toggleQuickWindow),
      command("quick-open", "menu.openFile"),
      command("command-palette", "menu.commandPalette"),
      command("save-file", "menu.save"),
      separator,
      command("close-tab", "menu.closeTab"),
      command("reopen-tab", "menu.reopenTab"),
      separator,
      role("close", "menu.closeWindow", "CmdOrCtrl+Shift+W"),
      ...(isMac ? [] : [separator, settings, checkForUpdates, signOut, quit]),
    ]),
    submenu("menu.edit", [
      role("undo", "menu.undo"),
      role("redo", "menu.redo"),
      separator,
      role("cut", "menu.cut"),
      role("copy", "menu.copy"),
      role("paste", "menu.paste"),
      role("select-all", "menu.selectAll"),
    ]),
    submenu("menu.view", [
      command("file-explorer", "menu.fileExplorer"),
      command("project-search", "menu.projectSearch"),
      command("go-to-line", "menu.goToLine"),
      command("go-to-definition", "menu.goToDefinition"),
      command("find-references", "menu.findReferences"),
      command("editor-back", "menu.editorBack"),
      command("editor-forward", "menu.editorForward"),
      separator,
      command("toggle-terminal", "menu.terminal"),
      command("toggle-sidebar", "menu.sidebar"),
      command("toggle-panel", "menu.detailPanel"),
      command("open-stats", "menu.stats"),
      separator,
      role("reload", "menu.reload"),
      ...(isPackaged ? [] : [role("developer-tools", "menu.devTools")]),
      separator,
      command("zoom-reset", "menu.zoomReset", () => stepZoom("reset")),
      command("zoom-in", "menu.zoomIn", () => stepZoom("in")),
      command("zoom-out", "menu.zoomOut", () => stepZoom("out")),
      separator,
      role("full-screen", "menu.fullScreen"),
    ]),
    submenu("menu.tabs", [
      command("next-tab", "menu.nextTab"),
      command("prev-tab", "menu.prevTab"),
      pageItem(translate("menu.nextTabAlt"), "next-tab", unlessTaken("CmdOrCtrl+Shift+]")),
      pageItem(translate("menu.prevTabAlt"), "prev-tab", unlessTaken("CmdOrCtrl+Shift+[")),
      separator,
      ...tabNumbers.map((number) =>
        pageItem(translate("menu.tabNumber", { number }), `goto-tab-${number}`, `CmdOrCtrl+${number}`),
      ),
      command("last-tab", "menu.lastTab"),
    ]),
    submenu("menu.window", [
      role("minimise", "core.shortcuts.reserved.minimize", "CmdOrCtrl+M"),
      role("close", "menu.closeWindow"),
    ]),
    submenu("menu.help", [
      help("menu.helpCenter", "/support"),
      help("menu.docs", "/docs"),
      help("menu.reportProblem", "/dashboard/support"),
    ]),
  ];

  // The flat map drops a command by returning an empty list. One that is shown already has its
  // entry, and one without an accelerator would be out of reach, since nobody can click a hidden
  // entry.
  const hidden = shortcutCommands.flatMap(({ id, title }): readonly MenuEntry[] => {
    const accelerator = effectiveShortcut(id, shortcuts);
    if (shown.has(id) || accelerator === "") return [];
    return [{ kind: "command", label: title, accelerator, isHidden: true, run: () => send(id) }];
  });
  return [...menu, ...hidden];
}
