import type { AgentHooks, RequestToolApproval, ToolCall } from "../../agent/agent.ts";
import type { AgentTool } from "../../agent/tool.ts";
import type { Skill } from "../../agent/tools/skill-file.ts";
import type { FileChange } from "../../shared/projects/changes.ts";
import type { McpToolOrigin } from "../../shared/settings/mcp-names.ts";
import type { AgentMode } from "../../shared/settings/preferences.ts";
import type { WorktreeInfo } from "../../shared/threads/thread.ts";
import type { AppliedRule, AttachmentMeta } from "../../shared/threads/thread-items.ts";
import type { GuardSource } from "../workspace/guard/checks/rule-guards.ts";
import type { AgentSession } from "./agent-session.ts";
import type { CheckRound } from "./checks/check-round.ts";
import type { LiveThread } from "./live-thread.ts";
import type { Run } from "./run.ts";
import type { Work } from "./runs/work-log.ts";
import type { OwnChanges } from "./snapshots/own-changes.ts";

/** What the neighbouring folders do for a run. engine.ts puts them into the context of the operations. */
export interface EngineParts {
  /** approvals/ judges every tool call. */
  readonly approvals: ApprovalGate;
  /** usage/ enforces budgets, spending limits and plan allowances. */
  readonly limits: WorkLimits;
  /** snapshots/ records the state of a working folder before and after each run. */
  readonly snapshots: FolderSnapshots;
  /** attachments/ reads the files that come with a message. */
  readonly attachments: AttachmentReader;
  /** instructions/ knows the person's skills and rules. */
  readonly instructions: Instructions;
  /** hooks/ runs the person's own commands around tool calls, and the checks after a run. */
  readonly hooks: RunHooks;
  /** Tools from outside the engine, in the order in which the model is told of them. */
  readonly toolSources: readonly ToolSource[];
  /** worktrees/ makes copies of a project for single threads. */
  readonly worktrees: Worktrees;
  /** local-agents/ has threads whose agent is another program on this computer. */
  readonly localAgents: LocalAgentThreads;
  /** The built-in browser, as agents use it. */
  readonly browser: BrowserSteps;
  /** The screen and other programs, as agents use them. */
  readonly computer: ComputerSteps;
  /** What the engine asks of a project's folder. */
  readonly project: ProjectAccess;
  /** The MCP server that a tool comes from; undefined for other tools. */
  readonly mcpOriginOf: (toolName: string, projectPath?: string) => McpToolOrigin | undefined;
}

export interface ApprovalGate {
  readonly requestApproval: RequestToolApproval;
  /** Declines every pending request of this thread. */
  declineApprovals(threadId: string): void;
  /**
   * Judges this thread's pending requests again after its mode has changed. Returns how many that settled.
   */
  recheckThread(thread: LiveThread): Promise<number>;
}

export interface WorkLimits {
  /** Rejects with a message for the person when policy, a spending limit or the plan's allowance forbids it. */
  assertMayWork(work?: { readonly mode: AgentMode; readonly modelIds: readonly string[] }): Promise<void>;
  /** Called when usage has grown, with or without a thread. Stops the runs that are now over a limit. */
  enforce(thread?: LiveThread): void;
}

export interface FolderSnapshots {
  /** Returns the snapshot's id. */
  snapshot(folder: string, message: string): Promise<string>;
  changes(folder: string, from: string, to: string): Promise<readonly FileChange[]>;
  /** Tells a run's changes between two snapshots from those of others. */
  ownChanges(folder: string, before: string, after: string, work: Work): Promise<OwnChanges>;
  /** What has changed between two snapshots, in git's unified form. */
  diff(folder: string, from: string, to: string): Promise<string>;
  /** Repositories inside the folder in which something has changed since that time. No snapshot holds them. */
  changedRepositories(folder: string, since: number): Promise<readonly string[]>;
  /** For a folder that no task can return to. */
  discard(folder: string): Promise<void>;
}

interface AttachmentReader {
  /** Rejects with a message for the person when a file is too large or kept from agents. */
  ingest(thread: LiveThread, paths: readonly string[]): Promise<IngestedAttachments>;
}

export interface IngestedAttachments {
  readonly metas: readonly AttachmentMeta[];
  /** Appended to the message in the prompt; begins with a blank line. */
  readonly text: string;
}

export interface Instructions {
  skillsFor(thread: LiveThread): Promise<readonly Skill[]>;
  /** The rules that apply and have not yet been sent in this session (`session.toldRules`). */
  rulesFor(thread: LiveThread, session: AgentSession, occasion: RuleOccasion): Promise<ApplicableRules>;
  /** The rules that a reviewer of these files should know; empty when there are none. */
  reviewRules(projectPath: string, files: readonly string[]): Promise<string>;
  /** All rules and skills that are switched on, whatever the task: the guard looks for what they forbid. */
  guardTexts(projectPath: string): Promise<GuardTexts>;
}

interface GuardTexts {
  readonly rules: readonly GuardSource[];
  readonly skills: readonly GuardSource[];
  /** Their files and folders, which the agent may read. */
  readonly paths: readonly string[];
}

export interface RuleOccasion {
  /** As the person wrote it. Absent after a tool call, when nobody is asked about a repository's rules. */
  readonly message?: string;
  /** Relative to the working folder. */
  readonly touchedFiles: readonly string[];
}

export interface ApplicableRules {
  /** For the prompt; empty when no further rule applies. */
  readonly text: string;
  readonly rules: readonly AppliedRule[];
  /** They count as sent once the prompt has reached the agent. */
  readonly keys: readonly string[];
}

export interface RunHooks {
  /** For the agent of a session. The commands that they run end with the thread's run. */
  hooksFor(thread: LiveThread, session: AgentSession): AgentHooks;
  /** Checks what a run has changed. Returns what the agent should fix next, if anything. */
  checkRun(thread: LiveThread, run: Run, changes: RunChanges): Promise<CheckRound | undefined>;
}

export interface RunChanges {
  /** Changed and still there, relative to the working folder. */
  readonly files: readonly string[];
  /** Snapshots; absent when there are none. */
  readonly before?: string;
  readonly after?: string;
}

/** The built-in browser, computer use or the MCP servers. */
export interface ToolSource {
  /**
   * Called for each session, and again when the settings for tools have changed. A source decides for itself
   * what a thread on a server gets.
   */
  toolsFor(thread: LiveThread, session: AgentSession): readonly AgentTool[] | Promise<readonly AgentTool[]>;
  /** Changes when open sessions should get the source's tools anew, whatever the settings say. */
  revision?(): number;
}

export interface Worktrees {
  /** The label names the branch. */
  make(projectPath: string, label: string): Promise<NewWorktree>;
  /** Rejects when the folder is still there. */
  remove(thread: LiveThread): Promise<void>;
}

export interface NewWorktree {
  readonly cwd: string;
  readonly worktree: WorktreeInfo;
  /** What became of the project's setup script. */
  readonly notice?: { readonly text: string; readonly tone: "info" | "warn" };
}

export interface LocalAgentThreads {
  /** Resolves at the end of the agent's turn; rejects when the run has ended before. */
  takeTurn(thread: LiveThread, run: Run, prompt: LocalPrompt): Promise<LocalTurnEnd>;
  /** Resolves when the agent has stopped. */
  cancel(thread: LiveThread): Promise<void>;
  /** Tells an open session that the thread's mode has changed. Never rejects. */
  applyMode(thread: LiveThread): Promise<void>;
  close(thread: LiveThread): Promise<void>;
}

export interface LocalPrompt {
  readonly text: string;
  /** As data URLs. */
  readonly images: readonly string[];
}

/** The texts are in the person's words. */
export type LocalTurnEnd =
  | { readonly kind: "done"; readonly warnings: readonly string[] }
  | { readonly kind: "failed"; readonly error: string; readonly warnings: readonly string[] }
  | { readonly kind: "stopped" };

export interface BrowserSteps {
  /** What an agent is told about the browser at the beginning of a session. */
  introduction(): readonly string[];
  /** The person is asked to do a step in the browser, which shows itself and the reason. */
  beginHandOver(thread: LiveThread, reason: string): void;
  endHandOver(thread: LiveThread): void;
  /** What that tab shows, or the active one; undefined when there is no such tab. */
  pageAddress(tabId?: string): string | undefined;
}

interface ComputerSteps {
  /** What an agent is told about computer use at the beginning of a session. */
  introduction(): Promise<readonly string[]>;
  stepBegan(thread: LiveThread, call: ToolCall): void;
  /** Returns a picture of the screen after the step, as a data URL. */
  stepEnded(thread: LiveThread, toolCallId: string, hasFailed: boolean): string | undefined;
  runEnded(thread: LiveThread): void;
  /** The person has looked at the step and agreed to it. */
  stepApproved(toolCallId: string): void;
}

export interface ProjectAccess {
  isWorkTree(folder: string): Promise<boolean>;
  hasCommits(folder: string): Promise<boolean>;
  /** The text of a file that the agent may see; undefined for a private or unreadable one. */
  readMentionedFile(thread: LiveThread, path: string): Promise<string | undefined>;
}
