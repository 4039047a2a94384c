import type { Notifications } from "../../../desktop/desktop.ts";
import type { Preferences } from "../../../shared/settings/preferences.ts";

/** A notification for a person who is looking elsewhere. */
export interface SystemNotice {
  readonly kind: "done" | "failed" | "approval" | "budget";
  /** Empty when it belongs to no task. */
  readonly threadId: string;
  readonly title: string;
  readonly body: string;
}

export interface NoticeOptions {
  readonly notifications: Notifications;
  prefs(): Preferences;
  /** Whether the person is looking at the application. */
  isInFront(): boolean;
  /** The main window, with a task if there is one. */
  showWindow(threadId?: string): void;
  log(line: string): void;
}

/** The preference that says whether the person wants notices of a kind. */
export const noticePreferences = {
  done: "notifyDone",
  failed: "notifyDone",
  approval: "notifyApproval",
  budget: "notifyBudget",
} as const;

/** `isForced` shows it whatever the preferences say, for the person's own test. */
export function showNotice(notice: SystemNotice, isForced: boolean, options: NoticeOptions): void {
  const { notifications, prefs, isInFront, showWindow, log } = options;
  const { kind, threadId, title, body } = notice;
  const { notifyOnlyBackground, notifySound, [noticePreferences[kind]]: isWanted } = prefs();
  if (!isForced && (!isWanted || (notifyOnlyBackground && isInFront()))) return;
  log(`notify ${kind} ${title}`);
  if (!notifications.isAvailable) return;
  notifications.show({
    title,
    body,
    isSilent: !notifySound,
    onClick: () => showWindow(threadId || undefined),
  });
}
