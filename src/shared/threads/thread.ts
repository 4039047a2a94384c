import type { PullRequest } from "../projects/pull-requests.ts";
import type { AgentMode, EffortLevel } from "../settings/preferences.ts";
import type { PlanStep } from "./plan-steps.ts";
import type { QueuedMessage } from "./queue.ts";
import type { ThreadStats } from "./statistics.ts";
import type { ThreadItem } from "./thread-items.ts";

/**
 * One conversation with an agent and everything that happened in it: stored as one file, and pushed
 * whole to the windows. Times are epoch milliseconds, money is USD.
 */
export interface ThreadState {
  readonly summary: ThreadSummary;
  /** In order of arrival. */
  readonly items: readonly ThreadItem[];
  readonly usage: ThreadUsage;
  readonly plan: readonly PlanStep[];
  /** Never true right after loading from disk. */
  readonly running: boolean;
  /** Start and end of the latest run; the end is absent while a run goes on. */
  readonly startedAt?: number;
  readonly finishedAt?: number;
  /** How the latest run ended; absent while it goes on. */
  readonly ending?: RunEnding;
  /** The thread's budget or a spending limit ended the latest run. */
  readonly budgetHit?: boolean;
  readonly queue?: readonly QueuedMessage[];
  readonly queuePaused?: boolean;
  /** The runtime's session; absent from a rewind, a compaction or a change of agent until the next one starts. */
  readonly sessionId?: string;
  /** Replayed as the first messages of the next session. */
  readonly seedMessages?: readonly SeedMessage[];
  readonly subagents?: readonly SubagentRecord[];
  readonly contextTokens?: number;
}

/** How a run ended: the agent gave its final answer, something failed, or somebody stopped it. */
export type RunEnding = "done" | "error" | "stopped";

/** What lists of threads show. */
export interface ThreadSummary {
  readonly id: string;
  readonly title: string;
  /** The project's folder, or its key for a project on a server. */
  readonly projectPath: string;
  /** The thread has a scratch folder of its own instead of a project. */
  readonly noFolder?: boolean;
  readonly remote?: RemoteLocation;
  /** Where the agent works: the project's folder, the folder on the server, or the thread's worktree. */
  readonly cwd: string;
  readonly worktree?: WorktreeInfo;
  /** Shared by the threads of one model comparison. */
  readonly raceGroup?: string;
  /** A model of the gateway, or "local:" and the id of a local agent. */
  readonly modelId: string;
  /** The mode of the latest message; absent on a branched thread. */
  readonly lastMode?: AgentMode;
  /** Absent means "auto". */
  readonly effort?: EffortLevel;
  /** Null means no limit. */
  readonly budgetUsd: number | null;
  readonly updatedAt: number;
  /** Its `runningSince` is set only for running threads. */
  readonly stats: ThreadStats;
  readonly pr?: PullRequest;
  readonly renamed?: boolean;
  readonly pinned?: boolean;
  readonly archived?: boolean;
  readonly unread?: boolean;
  readonly branchedFrom?: BranchOrigin;
}

export interface RemoteLocation {
  readonly connectionId: string;
  readonly path: string;
  /** Set while the connection is lost. */
  readonly lostAt?: number;
}

export interface WorktreeInfo {
  readonly path: string;
  readonly branch: string;
  /** The commit that the worktree started from. */
  readonly base: string;
  readonly removed?: boolean;
  readonly appliedAt?: number;
}

interface BranchOrigin {
  readonly threadId: string;
  readonly title: string;
  readonly itemId: string;
}

export interface ThreadUsage {
  readonly inputTokens: number;
  readonly outputTokens: number;
  readonly cacheReadTokens: number;
  /** Null when nothing could be priced. */
  readonly estimatedCost: number | null;
  readonly requests?: number;
  /** Present only when above 0. */
  readonly unpricedRequests?: number;
}

export interface SeedMessage {
  readonly role: "user" | "assistant";
  readonly content: string;
  /** Only for a message of the thread that no agent has read yet: its item, and its pictures as data URLs. */
  readonly itemId?: string;
  readonly images?: readonly string[];
}

export interface SubagentRecord {
  readonly id: string;
  readonly task: string;
  readonly status: "running" | "done" | "error" | "stopped";
  readonly startedAt: number;
  readonly finishedAt?: number;
  readonly inputTokens: number;
  readonly outputTokens: number;
  readonly cacheReadTokens: number;
  readonly requests: number;
  /** Null when the model has no price. */
  readonly costUsd: number | null;
  /** Started in the thread's current runtime session, so its usage still counts into the live totals. */
  readonly currentSession: boolean;
  readonly result?: string;
  readonly error?: string;
}
