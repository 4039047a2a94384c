/*
 * Mirrors the running tasks into a tray icon that exists only while it is switched on. Switching
 * on creates the icon and fills it through refresh, which later calls repeat as tasks change.
 * Refresh compares the count and the menu with what was last sent, and passes on only the
 * differences.
 */
import type { Desktop, MenuEntry, Tray } from "../../../desktop/desktop.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";
import { trayIcon } from "./tray-icon.ts";

const maxTasks = 8;
const maxTitleLength = 48;

export type RunningTask = Pick<ThreadSummary, "id" | "title">;

export interface TaskTrayOptions {
  readonly createTray: Desktop["createTray"];
  runningThreads(): readonly RunningTask[];
  /** The main window, with a task if there is one. */
  showWindow(threadId?: string): void;
  toggleQuickWindow(): void;
  log(line: string): void;
}

/** The icon in the desktop's panel, with the number of running tasks and a menu of them. */
export class TaskTray {
  private readonly options: TaskTrayOptions;
  private tray: Tray | undefined;
  /**
   * No list has this length, so the first refresh of a new icon sets its title and logs the count
   * even with zero tasks.
   */
  private lastCount = -1;
  private lastLabels = "";

  constructor(options: TaskTrayOptions) {
    this.options = options;
  }

  setOn(isOn: boolean): void {
    if (isOn === (this.tray !== undefined)) return;
    this.options.log(isOn ? "tray on" : "tray off");
    this.tray?.destroy();
    this.tray = undefined;
    // A new icon starts blank, so what the previous one showed must be forgotten, or an unchanged
    // menu would never be set on it.
    this.lastCount = -1;
    this.lastLabels = "";
    if (!isOn) return;
    this.tray = this.options.createTray({
      icon: trayIcon,
      isTemplate: true,
      tooltip: translate("app.name"),
      onClick: () => this.options.showWindow(),
    });
    this.refresh();
  }

  /**
   * Called on every change of a task, many times a second; the tray is updated only if what it shows has
   * changed.
   */
  refresh(): void {
    // Callers needn't know whether the icon is on.
    if (!this.tray) return;
    const running = this.options.runningThreads();
    if (running.length !== this.lastCount) {
      this.lastCount = running.length;
      this.tray.setTitle(running.length > 0 ? ` ${running.length}` : "");
      this.options.log(`tray running ${running.length}`);
    }
    const menu = this.buildMenu(running);
    // JSON leaves out the run functions, so the ids are added. Otherwise, replacing a task by
    // another with the same title would look unchanged, and the entry would open the old task.
    const labels = JSON.stringify([menu, running.slice(0, maxTasks).map(({ id }) => id)]);
    if (labels === this.lastLabels) return;
    this.lastLabels = labels;
    this.tray.setMenu(menu);
  }

  private buildMenu(running: readonly RunningTask[]): readonly MenuEntry[] {
    const { showWindow, toggleQuickWindow } = this.options;
    const command = (label: string, run: () => void): MenuEntry => ({ kind: "command", label, run });
    const heading = (label: string): MenuEntry => ({ kind: "command", label, isDisabled: true, run() {} });
    const tasks = running
      .slice(0, maxTasks)
      .map(({ id, title }) => command(title.slice(0, maxTitleLength), () => showWindow(id)));
    return [
      command(translate("menu.tray.show"), () => showWindow()),
      command(translate("menu.tray.quickChat"), toggleQuickWindow),
      { kind: "separator" },
      heading(translate(tasks.length > 0 ? "menu.tray.runningTasks" : "menu.tray.noRunningTasks")),
      ...tasks,
      { kind: "separator" },
      { kind: "role", role: "quit", label: translate("menu.tray.quit") },
    ];
  }
}
