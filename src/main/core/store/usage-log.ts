import type { AccountUsageEntry } from "../../../shared/threads/statistics.ts";
import { maxAccountUsage } from "./read-settings.ts";
import type { SettingsDocument } from "./settings-document.ts";

/** Gateway requests that belong to no thread: spending limits count them. */
export interface UsageLogStore {
  recordAccountUsage(entry: AccountUsageEntry): Promise<void>;
  /** Oldest first. */
  accountUsageLog(): readonly AccountUsageEntry[];
}

export const createUsageLogStore = (document: SettingsDocument): UsageLogStore => ({
  recordAccountUsage: (entry) =>
    document.change({ accountUsage: [...document.current.accountUsage, entry].slice(-maxAccountUsage) }),
  accountUsageLog: () => document.current.accountUsage,
});
