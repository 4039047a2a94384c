import type { CommandName } from "../../../bridge/updates.ts";
import {
  formatAccelerator,
  isFormattingKey,
  isFunctionKey,
  type KeyPress,
  matchesShortcut,
  pressedKeys,
} from "../../../shared/settings/accelerators.ts";
import {
  effectiveShortcut,
  isShortcutCommandId,
  type ShortcutCommandId,
  type ShortcutGroup,
  type ShortcutOverrides,
  shortcutCommands,
} from "../../../shared/settings/shortcuts.ts";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { closeMenus, isDialogOpen } from "../../base/controls/overlays.ts";
import type { Store } from "../../base/state/store.ts";
import type { ExtraCommand } from "../../panels/panel.ts";
import type { WorkbenchState } from "./state.ts";

export interface CommandEntry {
  readonly id: string;
  readonly title: string;
  readonly group: ShortcutGroup;
  /** Empty when the command has none. */
  readonly shortcut: string;
  readonly displayShortcut: string;
  readonly keywords: string;
  readonly available: boolean;
  /** Runs although a dialog is open. */
  readonly worksInDialogs: boolean;
  run(): void;
}

interface CommandRunner {
  /** Always, when absent. */
  readonly isAvailable?: (state: WorkbenchState) => boolean;
  readonly worksInDialogs?: (state: WorkbenchState) => boolean;
  readonly run: () => unknown;
}

/** What each command does. */
export type CommandRunners = { readonly [Id in ShortcutCommandId]?: CommandRunner };

const platform = detectPlatform();
/** The menu and the page may both report one key press. */
const sameKeyPressMs = 80;

export function buildCommands(
  state: WorkbenchState,
  runners: CommandRunners,
  overrides: ShortcutOverrides,
): readonly CommandEntry[] {
  return shortcutCommands.flatMap(({ id, title, group, keywords }) => {
    const runner = runners[id];
    if (!runner) return [];
    const shortcut = effectiveShortcut(id, overrides);
    return {
      id,
      title,
      group,
      keywords,
      shortcut,
      displayShortcut: formatAccelerator(shortcut, platform),
      available: runner.isAvailable?.(state) ?? true,
      worksInDialogs: runner.worksInDialogs?.(state) ?? false,
      run: () => void runner.run(),
    };
  });
}

/** Appends commands that are not in the shortcut table. A shortcut that is taken stays with its owner. */
export function withExtraCommands(
  commands: readonly CommandEntry[],
  extras: readonly ExtraCommand[],
): readonly CommandEntry[] {
  // "Ctrl+Tab" and "CmdOrCtrl+Tab" are the same keys on some systems.
  const taken = new Set(commands.map(({ shortcut }) => pressedKeys(shortcut, platform)));
  const entries = extras.map(({ id, title, keywords, ...extra }): CommandEntry => {
    const keys = pressedKeys(extra.shortcut ?? "", platform);
    const shortcut = extra.shortcut && !taken.has(keys) ? extra.shortcut : "";
    taken.add(keys);
    return {
      id,
      title,
      group: "Genel ve editör",
      keywords,
      shortcut,
      displayShortcut: formatAccelerator(shortcut, platform),
      available: extra.isAvailable?.() ?? true,
      worksInDialogs: false,
      run: () => void extra.run(),
    };
  });
  return [...commands, ...entries];
}

const commandForKeyEvent = (commands: readonly CommandEntry[], press: KeyPress): CommandEntry | undefined =>
  commands.find(({ shortcut }) => shortcut !== "" && matchesShortcut(press, shortcut, platform));

export const isPaletteOpen = ({ palette, quickOpen }: WorkbenchState): boolean => palette || quickOpen;

/** A dialog has the window to itself: returns false while one is open. Menus and palettes close. */
export function makeWay(): boolean {
  if (isDialogOpen()) return false;
  closeMenus();
  return true;
}

export interface CommandRun {
  /** Runs an available command, and a key press that is reported twice only once. */
  runOnce(id: string): void;
  readonly onKeyDown: (event: KeyboardEvent) => void;
}

export function createCommandRun(
  store: Store<WorkbenchState>,
  listCommands: (state: WorkbenchState) => readonly CommandEntry[],
): CommandRun {
  let last = { id: "", at: 0 };
  const runOnce = (id: string) => {
    const now = performance.now();
    if (last.id === id && now - last.at < sameKeyPressMs) return;
    last = { id, at: now };
    const command = listCommands(store.get()).find((entry) => entry.id === id);
    if (command?.available && (command.worksInDialogs || makeWay())) command.run();
  };
  return {
    runOnce,
    onKeyDown(event) {
      // A fast path, so that plain typing doesn't search all commands.
      if (!event.ctrlKey && !event.metaKey && !event.altKey && !isFunctionKey(event.key)) return;
      if (document.querySelector('[data-shortcut-recording="true"]')) return;
      const isInTerminal = event.target instanceof Element && event.target.closest(".xterm") !== null;
      // A terminal gets its control keys, except two that it has no use for and that lead out of it.
      if (isInTerminal && event.ctrlKey && !event.metaKey && event.key !== "Tab" && event.key !== "`") return;
      // The browser's page is in an editor, and "Ctrl+B" is to make its text bold. The menu leaves the key alone.
      const isInFormattedText =
        event.target instanceof Element && event.target.matches("shell-web-view[data-formatting-keys]");
      if (isInFormattedText && isFormattingKey(event, platform)) return event.preventDefault();
      const command = commandForKeyEvent(listCommands(store.get()), event);
      if (command) {
        // The dialog may have its own use for the keys.
        if (!command.available || (!command.worksInDialogs && isDialogOpen())) return;
        event.preventDefault();
        // The code editor has its own use for many of these keys, and would act as well.
        event.stopPropagation();
        runOnce(command.id);
      } else if ((event.metaKey || event.ctrlKey) && event.key === "`") {
        event.preventDefault();
        runOnce("toggle-terminal");
      }
    },
  };
}

/** Commands that the main process sends, and that are not in the shortcut table. */
export type WindowCommands = {
  readonly [Name in Exclude<CommandName, ShortcutCommandId | `open-thread-${string}`>]?: () => void;
} & { openThread(threadId: string): void };

export function runNamedCommand(name: CommandName, run: CommandRun, window: WindowCommands): void {
  const threadId = /^open-thread-(.+)$/s.exec(name)?.[1];
  if (isShortcutCommandId(name)) run.runOnce(name);
  else if (threadId) window.openThread(threadId);
  else window[name as keyof WindowCommands & CommandName]?.();
}
