import type { Desktop } from "../../../desktop/desktop.ts";
import type { PreferenceKey, Preferences } from "../../../shared/settings/preferences.ts";
import type { SystemFacilities } from "../../../shared/system/facilities.ts";
import type { ShortcutStatus } from "../../../shared/system/global-shortcuts.ts";
import type { Broadcast } from "../broadcast.ts";
import { KeepAwake } from "./keep-awake.ts";
import { type SystemNotice, showNotice } from "./notices.ts";
import { logToFile } from "./system-log.ts";
import { SystemShortcuts } from "./system-shortcuts.ts";
import { type RunningTask, TaskTray } from "./task-tray.ts";

export interface SystemIntegrationOptions {
  readonly desktop: Desktop;
  prefs(): Preferences;
  /** Whether the person is looking at the application. */
  isInFront(): boolean;
  /** Brings the main window forward, opens it if need be, and then a task in it. */
  showWindow(threadId?: string): void;
  toggleQuickWindow(): void;
  /** Called on every change of a task, so it must read from memory. */
  runningThreads(): readonly RunningTask[];
  readonly broadcast: Broadcast;
  /** A file for what is asked of the desktop. */
  readonly logPath?: string | undefined;
}

/**
 * The application's presence outside its windows: tray, shortcuts, notifications, keep-awake and login item.
 * It follows the preferences and the tasks.
 */
export class SystemIntegration {
  private readonly options: SystemIntegrationOptions;
  private readonly log: (line: string) => void;
  private readonly tray: TaskTray;
  private readonly shortcuts: SystemShortcuts;
  private readonly awake: KeepAwake;

  constructor(options: SystemIntegrationOptions) {
    const { desktop, showWindow, toggleQuickWindow, broadcast } = options;
    const log = logToFile(options.logPath);
    this.options = options;
    this.log = log;
    this.tray = new TaskTray({ ...options, createTray: (tray) => desktop.createTray(tray), log });
    this.shortcuts = new SystemShortcuts({
      shortcuts: desktop.globalShortcuts,
      showWindow: () => showWindow(),
      toggleQuickWindow,
      reportFailed: (name) => broadcast({ type: "command", name }),
      log,
    });
    this.awake = new KeepAwake((reason) => desktop.keepAwake(reason), log);
  }

  /** Applies the changed preferences; without keys all of them. */
  async apply(changed?: readonly PreferenceKey[]): Promise<void> {
    const { desktop, prefs } = this.options;
    const applies = (...keys: readonly PreferenceKey[]) =>
      !changed || keys.some((key) => changed.includes(key));
    const { menuBarIcon, globalShortcut, quickChatShortcut, launchAtLogin } = prefs();
    if (applies("menuBarIcon")) this.tray.setOn(menuBarIcon);
    if (applies("keepAwake")) this.decideKeepAwake();
    if (applies("globalShortcut", "quickChatShortcut")) {
      await this.shortcuts.apply(globalShortcut, quickChatShortcut);
    }
    // A development build is never registered to start at login.
    if (applies("launchAtLogin") && desktop.facts.isPackaged && desktop.loginItem.isAvailable) {
      await desktop.loginItem.set(launchAtLogin);
    }
  }

  tasksChanged(): void {
    this.decideKeepAwake();
    this.tray.refresh();
  }

  /** The language has changed. */
  refreshLocale(): void {
    this.tray.refresh();
  }

  shortcutStatus(): ShortcutStatus {
    return this.shortcuts.status();
  }

  async facilities(): Promise<SystemFacilities> {
    const { desktop } = this.options;
    const [keepAwake, tray] = await Promise.all([desktop.canKeepAwake(), desktop.canShowTray()]);
    return {
      notifications: desktop.notifications.isAvailable,
      loginItem: desktop.loginItem.isAvailable,
      globalShortcuts: desktop.globalShortcuts.isAvailable,
      keepAwake,
      tray,
    };
  }

  notify(notice: SystemNotice, isForced = false): void {
    const { desktop } = this.options;
    showNotice(notice, isForced, {
      ...this.options,
      notifications: desktop.notifications,
      log: this.log,
    });
  }

  dispose(): void {
    this.shortcuts.dispose();
    this.tray.setOn(false);
    this.awake.set(false);
  }

  private decideKeepAwake(): void {
    const { prefs, runningThreads } = this.options;
    this.awake.set(prefs().keepAwake && runningThreads().length > 0);
  }
}
