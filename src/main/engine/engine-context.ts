import type { AgentHooks, CompactHistory, RequestToolApproval } from "../../agent/agent.ts";
import type { Runtime } from "../../agent/runtime.ts";
import type { AgentTool } from "../../agent/tool.ts";
import type { Skill } from "../../agent/tools/find-skills.ts";
import type { ToolExecutors } from "../../agent/tools/tool-executors.ts";
import type { Model } from "../../shared/account/models.ts";
import type { FileChange } from "../../shared/projects/changes.ts";
import type { AgentMode } from "../../shared/settings/preferences.ts";
import type { SendMessageRequest, StartThreadRequest } from "../../shared/threads/requests.ts";
import type { WorktreeInfo } from "../../shared/threads/thread.ts";
import type { AppliedRule, AttachmentMeta } from "../../shared/threads/thread-items.ts";
import type { Broadcast } from "../core/broadcast.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import type { SystemNotice } from "../core/system/notices.ts";
import type { AgentSession } from "./agent-session.ts";
import type { LiveThread } from "./live-thread.ts";
import type { Run } from "./run.ts";
import type { ThreadRecords } from "./threads/thread-records.ts";

/**
 * What the engine's operations work with. An operation is a function that takes this first; one that needs
 * little of it names that with `Pick`.
 */
export interface EngineContext extends EngineParts {
  readonly settings: SettingsStore;
  readonly threads: ThreadRecords;
  readonly runtime: Runtime;
  readonly emit: Broadcast;
  readonly notify: (notice: SystemNotice) => void;
  /** As the gateway lists them; empty until it has answered. */
  readonly models: () => readonly Model[];
  /** Moves to the system's trash; rejects when it did not. */
  readonly trash: (path: string) => Promise<void>;
}

/**
 * What the neighbouring folders do for a run. engine.ts creates them and puts them into the context. An
 * operation works without one that is absent: without snapshots a run can't be undone, without rules none
 * are told.
 */
export interface EngineParts {
  /** `approvals/`: judges every tool call. Without it none is carried out. */
  readonly approvals?: ApprovalGate;
  /** `usage/`: budgets, spending limits and plan allowances. */
  readonly limits?: WorkLimits;
  /** `snapshots/`: the state of a working folder before and after each run. */
  readonly snapshots?: FolderSnapshots;
  /** `attachments/`: the files that come with a message. */
  readonly attachments?: AttachmentReader;
  /** `instructions/`: skills and rules. */
  readonly instructions?: Instructions;
  /** `hooks/`: the person's own commands around tool calls, and the checks after a run. */
  readonly hooks?: RunHooks;
  /** `tools/`: what agents can do besides reading, searching, editing and running commands. */
  readonly tools?: EngineTools;
  /** `compaction/`: shortens a session's history that outgrows the model. */
  readonly compact?: (
    thread: LiveThread,
    ...request: Parameters<CompactHistory>
  ) => ReturnType<CompactHistory>;
  /** `worktrees/`: a copy of the project for one thread. */
  readonly worktrees?: Worktrees;
  /** `local-agents/`: threads whose agent is another program on this computer. */
  readonly localAgents?: LocalAgentThreads;
}

export interface ApprovalGate {
  readonly requestApproval: RequestToolApproval;
  /** Refuses everything that waits for the person in this thread. */
  declineApprovals(threadId: string): void;
}

export interface WorkLimits {
  /** Rejects with the text for the person when policy, a spending limit or the plan's allowance forbids it. */
  assertMayWork(work: { readonly mode: AgentMode; readonly modelIds: readonly string[] }): Promise<void>;
  /** Called after each model request of the thread; ends the run when that was one too many. */
  enforce(thread: LiveThread): void;
}

export interface FolderSnapshots {
  /** Answers the snapshot's id. */
  snapshot(folder: string, message: string): Promise<string>;
  changes(folder: string, from: string, to: string): Promise<readonly FileChange[]>;
}

export interface AttachmentReader {
  /** Rejects with the text for the person when a file is too large or kept from agents. */
  ingest(thread: LiveThread, paths: readonly string[]): Promise<IngestedAttachments>;
}

export interface IngestedAttachments {
  readonly metas: readonly AttachmentMeta[];
  /** Follows the message in the prompt, and begins with a blank line of its own. */
  readonly text: string;
}

export interface Instructions {
  skillsFor(thread: LiveThread): Promise<readonly Skill[]>;
  /** The rules that apply to a message and that the session has not read yet; it has, afterwards. */
  rulesFor(thread: LiveThread, session: AgentSession, message: RuleOccasion): Promise<AppliedRules>;
}

export interface RuleOccasion {
  readonly prompt: string;
  /** Relative to the working folder. */
  readonly touchedFiles: readonly string[];
}

export interface AppliedRules {
  /** Empty when no further rule applies. */
  readonly text: string;
  readonly rules: readonly AppliedRule[];
}

export interface RunHooks {
  /** For the agent of a session. Commands that run for it end with the run. */
  hooksFor(thread: LiveThread, session: AgentSession): AgentHooks;
  /** Checks what a run has changed. Answers what the agent shall mend next, if anything. */
  checkRun?(thread: LiveThread, run: Run, changes: RunChanges): Promise<string | undefined>;
}

export interface RunChanges {
  /** Changed and still there, relative to the working folder. */
  readonly files: readonly string[];
  /** Snapshots; absent when there are none. */
  readonly before?: string;
  readonly after?: string;
}

export interface EngineTools {
  /** In the order in which the model is told of them, after the runtime's own tools. */
  toolsFor(thread: LiveThread, session: AgentSession): Promise<readonly AgentTool[]>;
  /** For a project on a server; nothing for one on this computer. */
  executorsFor?(thread: LiveThread): Promise<ToolExecutors | undefined>;
}

export interface Worktrees {
  create(request: StartThreadRequest, title: string): Promise<NewWorktree>;
  /** Rejects when the folder could not be removed. */
  remove(thread: LiveThread): Promise<void>;
}

export interface NewWorktree {
  readonly worktree: WorktreeInfo;
  /** What the project's setup script did. */
  readonly notice?: string;
}

export interface LocalAgentThreads {
  start(request: StartThreadRequest): Promise<string>;
  send(thread: LiveThread, request: SendMessageRequest): Promise<void>;
  /** Ends the run and keeps the session. */
  cancel(thread: LiveThread): Promise<void>;
  close(thread: LiveThread): Promise<void>;
}
