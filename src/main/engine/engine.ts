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
  ReturnedAttachments,
  SendMessageRequest,
  StartThreadRequest,
  ThreadChoices,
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
import { returnedAttachments } from "./attachments/returned-attachments.ts";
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
import { changeForOthers } from "./runs/change-for-others.ts";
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
import { relinkProjectThreads } from "./threads/relink-project-threads.ts";
import { threadOperations } from "./threads/thread-operations.ts";
import type { ThreadRecords } from "./threads/thread-records.ts";
import { Limits, type Work } from "./usage/limits.ts";
import { applyWorktree, countWorktreeChanges } from "./worktrees/apply-worktree.ts";
import { type Branch, branchThread } from "./worktrees/branch-thread.ts";
import { removeWorktree } from "./worktrees/remove-worktree.ts";
import { createWorktrees } from "./worktrees/thread-worktrees.ts";
import { type ThreadPlace, toggleThreadWorktree } from "./worktrees/toggle-worktree.ts";

/**
 * Tasks: their records, and the agents working on them. Each operation is a module of its own; this is only
 * the interface for the rest of the application. An operation that fails rejects with a message for the
 * person.
 */
export interface Engine {
  /** What agents want to do and the person has to decide. */
  readonly approvals: Approvals;
  /** The ids of the threads that the computer-use benchmark has started. */
  readonly benchThreads: Set<string>;
  /** The approval reviewer's verdict on a step outside any thread. Rejects when no model gave one. */
  review(request: string, input: unknown): Promise<boolean>;
  /** Why no work may begin now, in the person's words. */
  findWorkProblem(): Promise<string | null>;
  /** The same by the organisation's policy alone, for local agents, which are paid elsewhere. */
  findPolicyProblem(work: Work): string | null;

  /** The latest first. */
  listThreads(): Promise<readonly ThreadSummary[]>;
  /** Reads only the threads in memory. */
  runningThreads(): readonly ThreadSummary[];
  getThread(threadId: string): Promise<ThreadState | undefined>;
  updateThreads(threadIds: readonly string[], patch: ThreadPatch): Promise<void>;
  /** Returns how many were deleted. */
  deleteThreads(threadIds: readonly string[]): Promise<number>;
  pinMessage(threadId: string, itemId: string, isPinned: boolean): Promise<boolean>;
  /** Invalid steps are dropped. */
  updateThreadPlan(threadId: string, steps: unknown): Promise<void>;
  /** Undefined removes the pull request. A note is added to the thread. */
  setThreadPr(threadId: string, pr: PullRequest | undefined, note?: string): Promise<void>;
  /** For a project folder that was moved. Changes nothing and returns false while one of its threads runs. */
  relinkProjectThreads(oldPath: string, newPath: string): Promise<boolean>;
  /** Returns how many were archived. */
  autoArchive(days: number): Promise<number>;

  /** Returns the thread's id as soon as the agent has started. Later failures appear in the thread. */
  startThread(request: StartThreadRequest): Promise<string>;
  startRace(request: RaceRequest): Promise<Race>;
  /** Resolves when the message was accepted: sent, queued, or passed to the running agent. */
  sendMessage(request: SendMessageRequest): Promise<void>;
  /** Resolves when all of the run's work has ended. Without a note the thread says that it was stopped. */
  stopThread(threadId: string, note?: string): Promise<void>;
  /** Checks whether a thread's server can be reached again; rejects with the reason if it can't. */
  reconnectRemote(threadId: string): Promise<void>;
  /** Also works during a run. Returns how many pending approvals that settled. */
  setThreadMode(threadId: string, mode: AgentMode): Promise<number>;
  /** Returns false if it was not running. */
  stopSubagent(threadId: string, subagentId: string): boolean;
  /** Stops every running thread, each with this note. */
  stopRunning(note: string): Promise<void>;
  /** Adds a notice to all running threads. */
  broadcastNotice(text: string, tone?: NoticeItem["tone"]): void;

  /** For what is staged in the folder. The cost counts towards the thread's budget, if one is given. */
  suggestCommitMessage(folder: string, threadId?: string): Promise<CommitSuggestion>;
  /** Faults that a model finds in the folder's changes. */
  reviewChanges(folder: string, threadId?: string): Promise<ReviewResult>;

  /** Undoes or redoes what a run has changed in the project. */
  undoRun(request: UndoRequest): Promise<UndoOutcome>;
  /** Restores conversation and files to their state before the message. Returns its text. */
  restoreCheckpoint(threadId: string, itemId: string): Promise<string>;
  /** Takes back the last message and its effects. With a time limit, only if it was sent that recently. */
  rewindLastMessage(
    threadId: string,
    itemId: string,
    withinMs?: number,
    force?: boolean,
  ): Promise<RewindOutcome>;
  /** Makes a thread of its own from what was said up to an answer, or before a message. */
  branchThread(threadId: string, itemId: string): Promise<Branch>;
  /** What came with a message. To be asked before that is taken back. */
  returnedAttachments(threadId: string, itemId: string): Promise<ReturnedAttachments>;
  /** Replaces the agent's history with a summary. */
  compactThread(threadId: string): Promise<Compaction>;

  /** Changes a project for the person, so that it does not count as the work of an agent there. */
  changeForPerson<Result>(folder: string, change: () => Promise<Result>): Promise<Result>;
  /** Moves a thread from the project into a copy, or back with all that it has changed. */
  toggleThreadWorktree(threadId: string): Promise<ThreadPlace>;
  /** Applies a thread's changes in its worktree to the project. Returns the number of files. */
  applyWorktree(threadId: string): Promise<number>;
  /** How many files a thread has changed in its copy of the project. */
  countWorktreeChanges(threadId: string): Promise<number>;
  /** Moves a thread's copy to the trash. The thread can only be read from then on. */
  removeWorktree(threadId: string): Promise<void>;

  sendQueuedMessageNow(threadId: string, queueId: string, choices?: ThreadChoices): Promise<void>;
  updateQueuedMessage(threadId: string, queueId: string, prompt: string): Promise<void>;
  holdQueuedMessage(threadId: string, queueId: string, isBeingEdited: boolean): Promise<void>;
  moveQueuedMessage(threadId: string, queueId: string, offset: number): Promise<void>;
  removeQueuedMessage(threadId: string, queueId: string): Promise<void>;
  /** Returns the removed messages. */
  clearQueue(threadId: string): Promise<readonly QueuedMessage[]>;
  restoreQueue(
    threadId: string,
    entries: readonly QueuedMessage[],
    index: number,
    isPaused: boolean,
  ): Promise<void>;
  resumeQueue(threadId: string, choices?: ThreadChoices): Promise<void>;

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
  /** Called for every run, when the agent has given its final answer or was stopped. */
  readonly onRunEnd: (outcome: RunOutcome) => void;
  /** Why the plan allows no new work, if so. */
  readonly findAllowanceProblem: () => Promise<string | null>;
}

/** Creates the engine's parts in dependency order. */
export function createEngine(options: EngineOptions, overrides: EngineOverrides = {}): Engine {
  const { settings, threads, emit, notify, trash, ssh, models, refreshModels, onRunEnd } = options;
  const { toolSources, instructions, browser, computer, mcpOriginOf } = options;
  const closing = new AbortController();
  const ending = new AbortController();
  const { signal } = ending;
  // Any number of programs may run at once, and each listens.
  setMaxListeners(0, closing.signal, signal);

  const limits = new Limits({
    settings,
    threads,
    notify,
    models,
    refreshModels,
    findAllowanceProblem: options.findAllowanceProblem,
    stop: (thread) => void stopThread(context, thread.id, ""),
  });
  const remote = new RemoteThreads({ settings, threads, ssh });
  const approvals = new Approvals({
    settings,
    threads,
    remote,
    emit,
    notify,
    instructions,
    browser,
    computer,
    mcpOriginOf,
    reviewStep: (thread, call) => reviewStep(context, thread, call),
  });
  const snapshots = new Snapshots({ settings, trash, signal });
  const worktrees = createWorktrees({ settings, trash, signal: closing.signal });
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
    relinkProjectThreads: (oldPath, newPath) => relinkProjectThreads(context, snapshots, oldPath, newPath),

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
    changeForPerson: (folder, change) => changeForOthers(context, folder, change),
    returnedAttachments: (threadId, itemId) => returnedAttachments(context, threadId, itemId),
    branchThread: (threadId, itemId) => branchThread(context, { worktrees, snapshots }, threadId, itemId),
    compactThread: (threadId) => compactThread(context, threadId),
    toggleThreadWorktree: (threadId) => toggleThreadWorktree(context, { worktrees, snapshots }, threadId),
    applyWorktree: (threadId) => applyWorktree(context, threadId),
    countWorktreeChanges: (threadId) => countWorktreeChanges(context, threadId),
    removeWorktree: (threadId) => removeWorktree(context, worktrees, threadId),

    async dispose() {
      // Nobody waits minutes for a project's setup script.
      closing.abort();
      await closeEngine(context);
      ending.abort();
    },
  };
}
