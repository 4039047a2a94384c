import type { Account } from "../shared/account/account.ts";
import type { ScheduleEntry } from "../shared/settings/schedules.ts";
import type { ShortcutCommandId } from "../shared/settings/shortcuts.ts";
import type { BrowserState } from "../shared/system/browser.ts";
import type { LocalAgentJob } from "../shared/system/local-agents.ts";
import type { UpdateStatus } from "../shared/system/updates.ts";
import type { ApprovalRequest } from "../shared/threads/approvals.ts";
import type { ThreadState, ThreadSummary } from "../shared/threads/thread.ts";

/** What the main process pushes to windows. Every window gets all of them, in the same order. */
export type UpdateMessage =
  | { readonly type: "thread"; readonly state: ThreadState }
  | { readonly type: "threads"; readonly threads: readonly ThreadSummary[] }
  | { readonly type: "approval"; readonly request: ApprovalRequest }
  | { readonly type: "approval-cleared"; readonly approvalId: string }
  | { readonly type: "account"; readonly account: Account }
  | { readonly type: "browser"; readonly state: BrowserState }
  /** The ids of the threads that use the computer. */
  | { readonly type: "computer-use"; readonly threads: readonly string[] }
  | { readonly type: "computer-step"; readonly text: string }
  | { readonly type: "schedules"; readonly schedules: readonly ScheduleEntry[] }
  | { readonly type: "term-data"; readonly id: string; readonly data: string }
  | { readonly type: "term-exit"; readonly id: string; readonly code: number }
  | { readonly type: "app-update"; readonly status: UpdateStatus }
  | { readonly type: "local-agent-job"; readonly job: LocalAgentJob }
  | { readonly type: "command"; readonly name: CommandName };

/** Something that a window should do now. */
export type CommandName = MenuCommandName | WindowCommandName | StateCommandName;

/** From the menu and its accelerators, to the window that has the focus. */
export type MenuCommandName =
  | ShortcutCommandId
  | "check-updates"
  | "show-shortcuts"
  | "sign-out"
  | `goto-tab-${1 | 2 | 3 | 4 | 5 | 6 | 7 | 8}`;

/** For one window alone. */
type WindowCommandName =
  `open-thread-${string}` | "quick-focus" | "quick-hidden" | "window-fullscreen-on" | "window-fullscreen-off";

/** For every window. */
type StateCommandName =
  | "models-changed"
  | "policy-changed"
  | "prefs-changed"
  | "shortcut-failed"
  | "quick-shortcut-failed"
  | "show-browser";
