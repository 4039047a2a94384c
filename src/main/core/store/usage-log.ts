import type { AccountUsageEntry } from "../../../shared/threads/statistics.ts";
import { maxAccountUsage } from "./read-settings.ts";
import type { SettingsDocument } from "./settings-document.ts";

/** Gateway requests that belong to no thread, or to a deleted one: spending limits count them. */
export interface UsageLogStore {
  recordAccountUsage(entry: AccountUsageEntry): Promise<void>;
  /** Replaces what was recorded when the thread was deleted before. */
  recordDeletedThread(threadId: string, entries: readonly AccountUsageEntry[]): Promise<void>;
  /** Oldest first. */
  accountUsageLog(): readonly AccountUsageEntry[];
}

export function createUsageLogStore(document: SettingsDocument): UsageLogStore {
  const log = () => document.current.accountUsage;
  const save = (entries: readonly AccountUsageEntry[]) =>
    document.change({ accountUsage: entries.slice(-maxAccountUsage) });
  return {
    recordAccountUsage: (entry) => save([...log(), entry]),
    async recordDeletedThread(threadId, entries) {
      const others = log().filter((entry) => entry.threadId !== threadId);
      if (entries.length > 0 || others.length < log().length)
        await save([...others, ...entries.map((entry) => ({ ...entry, threadId }))]);
    },
    accountUsageLog: log,
  };
}
