import type { Model } from "../../shared/account/models.ts";
import type { PlanStep } from "../../shared/threads/plan-steps.ts";
import type { QueuedMessage } from "../../shared/threads/queue.ts";
import type {
  RaceRequest,
  SendMessageRequest,
  StartThreadRequest,
  ThreadPatch,
} from "../../shared/threads/requests.ts";
import type { ThreadState, ThreadSummary } from "../../shared/threads/thread.ts";
import type { Broadcast } from "../core/broadcast.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import type { SystemNotice } from "../core/system/notices.ts";

/**
 * Tasks: their records, and the agents at work on them. Each operation is a module of its own; here stands
 * only what the rest of the application may ask for. An operation that can't do what the person wants
 * rejects with the text for them.
 */
export interface Engine {
  /** The latest first. */
  listThreads(): Promise<readonly ThreadSummary[]>;
  getThread(threadId: string): Promise<ThreadState | undefined>;
  updateThreads(threadIds: readonly string[], patch: ThreadPatch): Promise<void>;
  /** Answers how many were deleted. */
  deleteThreads(threadIds: readonly string[]): Promise<number>;
  pinMessage(threadId: string, itemId: string, isPinned: boolean): Promise<boolean>;
  updateThreadPlan(threadId: string, steps: readonly PlanStep[]): Promise<void>;
  /** For a project's folder that was moved. Changes nothing and answers false while one of its threads runs. */
  relinkProjectThreads(oldPath: string, newPath: string): Promise<boolean>;
  /** Answers how many were archived. */
  autoArchive(days: number): Promise<number>;

  /** Answers the thread's id as soon as the agent is at work. What fails from then on stands in the thread. */
  startThread(request: StartThreadRequest): Promise<string>;
  startRace(request: RaceRequest): Promise<{ readonly threadIds: readonly string[]; readonly group: string }>;
  /** Resolves when the message was taken: sent, queued, or given to the agent at work. */
  sendMessage(request: SendMessageRequest): Promise<void>;
  /** Resolves when nothing of the run goes on any more. Without a note the thread says that it was stopped. */
  stopThread(threadId: string, note?: string): Promise<void>;
  /** Stops every running thread, each with this note. */
  stopRunning(note: string): Promise<void>;

  sendQueuedMessageNow(threadId: string, queueId: string): Promise<void>;
  updateQueuedMessage(threadId: string, queueId: string, prompt: string): Promise<void>;
  moveQueuedMessage(threadId: string, queueId: string, offset: number): Promise<void>;
  removeQueuedMessage(threadId: string, queueId: string): Promise<void>;
  /** Answers what was removed. */
  clearQueue(threadId: string): Promise<readonly QueuedMessage[]>;
  restoreQueue(
    threadId: string,
    entries: readonly QueuedMessage[],
    index: number,
    isPaused: boolean,
  ): Promise<void>;
  resumeQueue(threadId: string): Promise<void>;

  /** Ends all runs and writes everything to the disk. */
  dispose(): Promise<void>;
}

export interface EngineOptions {
  readonly settings: SettingsStore;
  readonly emit: Broadcast;
  readonly notify: (notice: SystemNotice) => void;
  readonly trash: (path: string) => Promise<void>;
  /** As the gateway lists them; empty until it has answered. */
  readonly models: () => readonly Model[];
  /** Hears of every run that has ended. */
  readonly onRunEnd?: (outcome: RunOutcome) => void;
}

export interface RunOutcome {
  readonly threadId: string;
  readonly outcome: "done" | "error" | "stopped";
  readonly modelId: string;
  /** The thread belongs to a comparison of models. */
  readonly isRace: boolean;
  /** Of the thread so far. */
  readonly requests: number;
  /** Of this run; null without a price. */
  readonly costUsd: number | null;
}
