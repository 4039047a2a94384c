import type { ReactNode } from "react";
import type { Orvane } from "../../bridge/orvane.ts";
import type { UpdateMessage } from "../../bridge/updates.ts";
import type { Account } from "../../shared/account/account.ts";
import type { Model } from "../../shared/account/models.ts";
import type { Unsubscribe } from "../../shared/emitter.ts";
import type { Preferences } from "../../shared/settings/preferences.ts";
import type { PublicProject, PublicSettings } from "../../shared/settings/public-settings.ts";
import type { ShortcutCommandId } from "../../shared/settings/shortcuts.ts";
import type { ApprovalRequest } from "../../shared/threads/approvals.ts";
import type { ThreadState, ThreadSummary } from "../../shared/threads/thread.ts";
import type { ReadonlyStore } from "../base/state/store.ts";
import type { EditorPlace } from "./editor/editor-place.ts";

/**
 * What a panel adds to a window. A panel is a folder with a function from `PanelHost` to this record, and
 * a row in `shell/panels/panel-table.ts`. The function runs once at start-up and creates the panel's own
 * store, so it stays small: views are loaded with `lazyView`. The shell puts an error boundary around each.
 */
export interface Panel {
  readonly commands?: { readonly [Id in ShortcutCommandId]?: PanelCommand };
  /** Commands that are not in the shortcut table, such as a project's actions. */
  listExtraCommands?(): readonly ExtraCommand[];
  /** Receives every push of the main process, after the window's state has taken it. */
  receive?(message: UpdateMessage): void;
  /** Called when the window opens, for first reads and subscriptions. Returns what ends them. */
  start?(): Unsubscribe | undefined;

  /** At the end of the top bar. */
  readonly topBarButton?: ReactNode;
  /** In the place of the session view, which is hidden while an editor tab is active. */
  readonly workspace?: ReactNode;
  /** A view of the sidebar, beside the tasks. It is unmounted while another is selected. */
  readonly sideView?: SideView;
  /** Below the workspace. Always rendered: it hides itself. */
  readonly bottom?: ReactNode;
  /** Over the whole window. Always rendered: it returns null while it is closed. */
  readonly overlay?: ReactNode;
  /** A tab of the right-hand panel. */
  readonly detailTab?: DetailTab;
  /** In the right-hand panel, above every tab that is not wide. */
  readonly detailHeader?: ReactNode;
}

interface PanelCommand {
  /** Always available when absent. */
  readonly isAvailable?: () => boolean;
  /** Commands wait while a dialog is open, except those for which this is true. */
  readonly worksInDialogs?: () => boolean;
  readonly run: () => unknown;
}

export interface ExtraCommand extends PanelCommand {
  readonly id: string;
  readonly title: string;
  readonly keywords: string;
  /** Ignored when another command has it already. */
  readonly shortcut?: string | undefined;
}

export type SideViewId = "tasks" | "files" | "search";

export interface SideView {
  readonly id: SideViewId;
  readonly icon: ReactNode;
  label(): string;
  hint(): string;
  readonly view: ReactNode;
}

export const detailTabIds = ["review", "git", "usage", "browser"] as const;
export type DetailTabId = (typeof detailTabIds)[number];

export interface DetailTab {
  readonly id: DetailTabId;
  label(): string;
  /** Beside the label. */
  readonly badge?: ReactNode;
  /** Fills a column that scrolls, unless the tab is wide. */
  readonly view: ReactNode;
  /** Hidden instead of unmounted while another tab is selected, so that it keeps its state. */
  readonly staysMounted?: boolean;
  /** Has the browser's width and the whole height. */
  readonly isWide?: boolean;
  /** Lets "close tab" close something inside this tab instead of the panel. Returns whether it did. */
  closeInside?(): boolean;
}

/** What a window offers its panels. */
export interface PanelHost {
  readonly orvane: Orvane;
  /** Read it with `useStore(host.state, select)` or `host.state.get()`. */
  readonly state: ReadonlyStore<HostState>;
  toast(tone: "ok" | "warn" | "error", text: string): void;

  /** Fires when files may have changed on disk: after a run, a save, an undo, or when the window gets focus. */
  onFilesChanged(listener: () => void): Unsubscribe;
  /** Call it after changing files. Open editors read them again, then `onFilesChanged` fires. */
  reloadFiles(): Promise<void>;
  /** Fires `onFilesChanged` alone, after the editor itself has written a file. */
  notifyFilesChanged(): void;
  saveActiveFile(): Promise<void>;
  /** Paths are relative to the working folder. */
  openFile(path: string, line?: number): void;
  openDiff(path: string): void;
  openEditor(place: EditorPlace): void;

  openThread(threadId: string): void;
  /** Opens an address or a path outside the application; a failure is shown as a toast. */
  openTarget(target: string): Promise<boolean>;
  openSettings(section: string): void;
  /** Opens the right-hand panel on that tab. */
  showDetailTab(id: DetailTabId): void;
  /** Also shows a hidden sidebar. */
  showSideView(id: SideViewId): void;
  setPreferences(change: Partial<Preferences>): Promise<void>;
  refreshAccount(): Promise<void>;
  respondApproval(approvalId: string, approved: boolean): Promise<unknown>;
  /** Quotes the code in the composer of the session tab. */
  askAboutSelection(path: string, text: string, startLine: number, endLine: number): void;
  /** Sends the prompt to the shown task, or starts a new task with it. */
  askToFix(prompt: string, file: string | undefined): Promise<void>;
}

export interface HostState {
  /** The working folder on this computer: the project's, or the shown task's worktree. */
  readonly folder: string | undefined;
  /** There is no working folder because the project is on a server. */
  readonly isOnServer: boolean;
  readonly activeTabKey: string;
  /** The active tab, when it is an editor's. */
  readonly editorTab: EditorPlace | undefined;
  /** The shown task's project, or the one chosen for the next task. */
  readonly project: PublicProject | undefined;
  readonly selectedProject: string | undefined;
  /** The task of the session tab. It changes with every push while the task runs: select a part of it. */
  readonly thread: ThreadState | undefined;
  /** The group of the comparison in the session tab. */
  readonly raceGroup: string | undefined;
  readonly summaries: readonly ThreadSummary[];
  readonly threadStates: ReadonlyMap<string, ThreadState>;
  readonly approvals: readonly ApprovalRequest[];
  readonly settings: PublicSettings | undefined;
  readonly models: readonly Model[];
  readonly account: Account | undefined;
  readonly accountError: string;
  readonly refreshingAccount: boolean;
}
