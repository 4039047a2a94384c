import type { Orvane } from "../../../bridge/orvane.ts";
import type { Store } from "../../base/state/store.ts";
import type { OpenFiles } from "../../panels/editor/open-files.ts";
import type { ShownTasks } from "./shown-tasks.ts";
import type { Toast, WorkbenchState } from "./state.ts";

/** What every group of operations works with. */
export interface WorkbenchContext {
  readonly store: Store<WorkbenchState>;
  readonly orvane: Orvane;
  readonly openFiles: OpenFiles;
  readonly drafts: Drafts;
  readonly shownTasks: ShownTasks;
  toast(tone: Toast["tone"], text: string): void;
}

/** Texts that have not been sent, by "thread:", "home:" or "queued:" and what they belong to. */
interface Drafts {
  has(key: string): boolean;
  /** Returns a function that brings it back. */
  forget(key: string): () => void;
}

export const homeDraftKey = (tabKey: string): string => `home:${tabKey}`;
export const threadDraftKey = (threadId: string): string => `thread:${threadId}`;
