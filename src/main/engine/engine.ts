import { setMaxListeners } from "node:events";
import { join } from "node:path";
import { createRuntime } from "../../agent/runtime.ts";
import type { Model } from "../../shared/account/models.ts";
import type { CommitSuggestion, ReviewResult } from "../../shared/projects/code-review.ts";
import type { PullRequest } from "../../shared/projects/pull-requests.ts";
import type { AgentMode } from "../../shared/settings/preferences.ts";
import type { QueuedMessage } from "../../shared/threads/queue.ts";
import type {
  RaceRequest,
  SendMessageRequest,
  StartThreadRequest,
  ThreadPatch,
} from "../../shared/threads/requests.ts";
import type { ThreadState, ThreadSummary } from "../../shared/threads/thread.ts";
import type { NoticeItem } from "../../shared/threads/thread-items.ts";
import type { Broadcast } from "../core/broadcast.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import type { SystemNotice } from "../core/system/notices.ts";
import type { SshRemote } from "../workspace/ssh/ssh-remote.ts";
import { Approvals } from "./approvals/approvals.ts";
import { review, reviewStep } from "./approvals/review-step.ts";
import { ingestAttachments } from "./attachments/ingest-attachments.ts";
import { closeEngine } from "./close-engine.ts";
import { type Compaction, compactThread } from "./compaction/compact-thread.ts";
import type { EngineContext } from "./engine-context.ts";
import type { EngineParts } from "./engine-parts.ts";
import { restoreCheckpoint } from "./history/restore-checkpoint.ts";
import { type RewindOutcome, rewindLastMessage } from "./history/rewind-last-message.ts";
import { type UndoOutcome, type UndoRequest, undoRun } from "./history/undo-run.ts";
import { createRunHooks } from "./hooks/run-hooks.ts";
import type { AgentPrograms } from "./local-agents/discovery/agent-programs.ts";
import { LocalAgentTurns } from "./local-agents/turns/local-agent-turns.ts";
import { createProjectAccess } from "./project-access.ts";
import { queueOperations } from "./queue/queue-operations.ts";
import { RemoteThreads } from "./remote/remote-threads.ts";
import { ModelCooldowns } from "./requests/model-cooldowns.ts";
import { RefusedImages } from "./requests/refused-images.ts";
import { followAgents } from "./runs/run-events.ts";
import type { RunOutcome } from "./runs/run-outcome.ts";
import { sendMessage } from "./runs/send-message.ts";
import { setThreadMode } from "./runs/set-thread-mode.ts";
import { type Race, startRace } from "./runs/start-race.ts";
import { startThread } from "./runs/start-thread.ts";
import { broadcastNotice, stopRunning, stopThread } from "./runs/stop-thread.ts";
import { reviewChanges } from "./side-calls/review-changes.ts";
import { suggestCommitMessage } from "./side-calls/suggest-commit-message.ts";
import { Snapshots } from "./snapshots/snapshots.ts";
import { stopSubagent } from "./subagents/spawn-agent.ts";
import { deleteThreads } from "./threads/delete-threads.ts";
import { threadOperations } from "./threads/thread-operations.ts";
import type { ThreadRecords } from "./threads/thread-records.ts";
import { Limits, type Work } from "./usage/limits.ts";
import { applyWorktree, countWorktreeChanges } from "./worktrees/apply-worktree.ts";
import { type Branch, branchThread } from "./worktrees/branch-thread.ts";
import { removeWorktree } from "./worktrees/remove-worktree.ts";
import { createWorktrees } from "./worktrees/thread-worktrees.ts";
import { type ThreadPlace, toggleThreadWorktree } from "./worktrees/toggle-worktree.ts";

/**
 * Tasks: their records, and the agents at work on them. Each operation is a module of its own; here stands
 * only what the rest of the application may ask for. An operation that can't do what the person wants
 * rejects with the text for them.
 */
export interface Engine {
  /** What agents want to do and the person has to decide. */
  readonly approvals: Approvals;
  /** The ids of the threads that the measuring bench has started. */
  readonly benchThreads: Set<string>;
  /** The approval reviewer's verdict on a step outside any thread. Rejects when no model gave one. */
  review(request: string, input: unknown): Promise<boolean>;
  /** Why no work may begin now, in the person's words. */
  findWorkProblem(): Promise<string | null>;
  /** The same by the organisation's policy alone, for local agents, which are paid elsewhere. */
  findPolicyProblem(work: Work): string | null;

  /** The latest first. */
  listThreads(): Promise<readonly ThreadSummary[]>;
  /** From memory. */
  runningThreads(): readonly ThreadSummary[];
  getThread(threadId: string): Promise<ThreadState | undefined>;
  updateThreads(threadIds: readonly string[], patch: ThreadPatch): Promise<void>;
  /** Answers how many were deleted. */
  deleteThreads(threadIds: readonly string[]): Promise<number>;
  pinMessage(threadId: string, itemId: string, isPinned: boolean): Promise<boolean>;
  /** Takes what is usable of the steps. */
  updateThreadPlan(threadId: string, steps: unknown): Promise<void>;
  /** Without a pull request it goes. A note stands in the thread. */
  setThreadPr(threadId: string, pr: PullRequest | undefined, note?: string): Promise<void>;
  /** For a project's folder that was moved. Changes nothing and answers false while one of its threads runs. */
  relinkProjectThreads(oldPath: string, newPath: string): Promise<boolean>;
  /** Answers how many were archived. */
  autoArchive(days: number): Promise<number>;

  /** Answers the thread's id as soon as the agent is at work. What fails from then on stands in the thread. */
  startThread(request: StartThreadRequest): Promise<string>;
  startRace(request: RaceRequest): Promise<Race>;
  /** Resolves when the message was taken: sent, queued, or given to the agent at work. */
  sendMessage(request: SendMessageRequest): Promise<void>;
  /** Resolves when nothing of the run goes on any more. Without a note the thread says that it was stopped. */
  stopThread(threadId: string, note?: string): Promise<void>;
  /** Looks whether the server of a thread can be reached again; rejects with the reason when it can't. */
  reconnectRemote(threadId: string): Promise<void>;
  /** Also in the middle of a run. Answers how many of its pending approvals that settled. */
  setThreadMode(threadId: string, mode: AgentMode): Promise<number>;
  /** Answers false when it was not at work. */
  stopSubagent(threadId: string, subagentId: string): boolean;
  /** Stops every running thread, each with this note. */
  stopRunning(note: string): Promise<void>;
  /** Tells all running threads something that concerns them. */
  broadcastNotice(text: string, tone?: NoticeItem["tone"]): void;

  /** For what is staged in the folder. The budget of the thread pays it, if one is given. */
  suggestCommitMessage(folder: string, threadId?: string): Promise<CommitSuggestion>;
  /** Faults that a model finds in the folder's changes. */
  reviewChanges(folder: string, threadId?: string): Promise<ReviewResult>;

  /** Takes back what a run has changed in the project, or does it again. */
  undoRun(request: UndoRequest): Promise<UndoOutcome>;
  /** Conversation and files are as they were before the message. Answers its text. */
  restoreCheckpoint(threadId: string, itemId: string): Promise<string>;
  /** Takes the last message back, with what it set off. With a time limit, only if it was sent within that. */
  rewindLastMessage(
    threadId: string,
    itemId: string,
    withinMs?: number,
    force?: boolean,
  ): Promise<RewindOutcome>;
  /** Makes a thread of its own from what was said up to an answer, or before a message. */
  branchThread(threadId: string, itemId: string): Promise<Branch>;
  /** The agent goes on from a summary of what was said. */
  compactThread(threadId: string): Promise<Compaction>;

  /** Moves a thread from the project into a copy, or back with all that it has changed. */
  toggleThreadWorktree(threadId: string): Promise<ThreadPlace>;
  /** Brings what a thread has changed in its copy into the project. Answers the number of files. */
  applyWorktree(threadId: string): Promise<number>;
  /** How many files a thread has changed in its copy of the project. */
  countWorktreeChanges(threadId: string): Promise<number>;
  /** Moves a thread's copy to the trash. The thread can only be read from then on. */
  removeWorktree(threadId: string): Promise<void>;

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

type OwnPart =
  "localAgents" | "approvals" | "limits" | "snapshots" | "attachments" | "hooks" | "worktrees" | "project";

/** For tests: replaces parts that the engine otherwise creates itself. */
export type EngineOverrides = Partial<Pick<EngineParts, OwnPart>>;

export interface EngineOptions extends Omit<EngineParts, OwnPart> {
  readonly settings: SettingsStore;
  readonly threads: ThreadRecords;
  readonly emit: Broadcast;
  readonly notify: (notice: SystemNotice) => void;
  readonly trash: (path: string) => Promise<void>;
  readonly ssh: SshRemote;
  readonly agentPrograms: Pick<AgentPrograms, "launchSpec">;
  /** As the gateway lists them; empty until it has answered. */
  readonly models: () => readonly Model[];
  /** Asks the gateway for them. */
  readonly refreshModels: () => Promise<unknown>;
  /** Hears of every run, when the agent has had its last word or was stopped. */
  readonly onRunEnd: (outcome: RunOutcome) => void;
  /** Why the plan allows no new work, if so. */
  readonly findAllowanceProblem: () => Promise<string | null>;
}

/** What the engine consists of, in the order in which it is made. */
export function createEngine(options: EngineOptions, overrides: EngineOverrides = {}): Engine {
  const { settings, threads, emit, notify, trash, ssh, models, refreshModels, onRunEnd } = options;
  const { toolSources, instructions, browser, computer, mcpOriginOf } = options;
  const ending = new AbortController();
  const { signal } = ending;
  // Any number of programs may run at once, and each listens.
  setMaxListeners(0, signal);

  const limits = new Limits({
    settings,
    threads,
    notify,
    models,
    refreshModels,
    findAllowanceProblem: options.findAllowanceProblem,
    stop: (thread) => void stopThread(context, thread.id, ""),
  });
  const approvals = new Approvals({
    settings,
    threads,
    emit,
    notify,
    instructions,
    browser,
    computer,
    mcpOriginOf,
    reviewStep: (thread, call) => reviewStep(context, thread, call),
  });
  const snapshots = new Snapshots({ settings, trash, signal });
  const worktrees = createWorktrees({ settings, trash, signal });
  const remote = new RemoteThreads({ settings, threads, ssh });
  const context: EngineContext = {
    settings,
    threads,
    emit,
    notify,
    trash,
    models,
    refreshModels,
    onRunEnd,
    toolSources,
    instructions,
    localAgents: new LocalAgentTurns({ settings, approvals, programs: options.agentPrograms }),
    browser,
    computer,
    mcpOriginOf,
    approvals,
    limits,
    snapshots,
    worktrees,
    remote,
    hooks: createRunHooks({ settings, approvals, limits, snapshots, instructions }),
    attachments: { ingest: (thread, paths) => ingestAttachments(context, thread, paths) },
    project: createProjectAccess(settings.prefs),
    runtime: createRuntime({
      dataFolder: join(settings.userDataDir(), "engine"),
      requestToolApproval: (overrides.approvals ?? approvals).requestApproval,
    }),
    cooldowns: new ModelCooldowns(),
    benchThreads: new Set(),
    refusedImages: new RefusedImages(),
    send: (request, origin) => sendMessage(context, request, origin),
    ...overrides,
  };
  followAgents(context);

  return {
    approvals,
    benchThreads: context.benchThreads,
    review: (request, input) => review(context, request, input),
    findWorkProblem: () => limits.findProblem(),
    findPolicyProblem: (work) => limits.policyProblem(work),
    listThreads: () => threads.list(),
    runningThreads: () => threads.running(),
    getThread: (threadId) => threads.get(threadId),
    deleteThreads: (threadIds) => deleteThreads(context, threadIds),
    ...threadOperations(context),

    startThread: (request) => startThread(context, request),
    startRace: (request) => startRace(context, request),
    sendMessage: (request) => sendMessage(context, request),
    stopThread: (threadId, note) => stopThread(context, threadId, note),
    reconnectRemote: (threadId) => remote.reconnect(threadId),
    setThreadMode: (threadId, mode) => setThreadMode(context, threadId, mode),
    stopSubagent: (threadId, subagentId) => stopSubagent(context, threadId, subagentId),
    stopRunning: (note) => stopRunning(context, note),
    broadcastNotice: (text, tone) => broadcastNotice(context, text, tone),
    ...queueOperations(context),
    suggestCommitMessage: (folder, threadId) => suggestCommitMessage(context, folder, threadId),
    reviewChanges: (folder, threadId) => reviewChanges(context, folder, threadId),

    undoRun: (request) => undoRun(context, snapshots, request),
    restoreCheckpoint: (threadId, itemId) => restoreCheckpoint(context, snapshots, threadId, itemId),
    rewindLastMessage: (threadId, itemId, withinMs, force) =>
      rewindLastMessage(context, snapshots, threadId, itemId, withinMs, force),
    branchThread: (threadId, itemId) => branchThread(context, { worktrees, snapshots }, threadId, itemId),
    compactThread: (threadId) => compactThread(context, threadId),
    toggleThreadWorktree: (threadId) => toggleThreadWorktree(context, { worktrees, snapshots }, threadId),
    applyWorktree: (threadId) => applyWorktree(context, threadId),
    countWorktreeChanges: (threadId) => countWorktreeChanges(context, threadId),
    removeWorktree: (threadId) => removeWorktree(context, worktrees, threadId),

    async dispose() {
      await closeEngine(context);
      ending.abort();
    },
  };
}
