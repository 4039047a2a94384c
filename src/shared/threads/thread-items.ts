import type { FileChange } from "../projects/changes.ts";
import type { HookEvent } from "../settings/hooks.ts";
import type { RuleMode } from "../settings/rules.ts";

export type ThreadItem = UserItem | AssistantItem | ReasoningItem | ToolItem | NoticeItem | HookItem;

export interface UserItem {
  readonly kind: "user";
  readonly id: string;
  /** As the person wrote it. */
  readonly text: string;
  /** How many images came with the message. */
  readonly images?: number;
  /** Mentioned files, relative to the project. */
  readonly files?: readonly string[];
  readonly attachments?: readonly AttachmentMeta[];
  /** Absent on a message that steered a running task. */
  readonly at?: number;
  readonly steered?: boolean;
  readonly appliedRules?: readonly AppliedRule[];
  readonly checkpoint?: Checkpoint;
  readonly run?: RunRecord;
  /** Its run ended before the first snapshot, for which every change waits. */
  readonly changedNothing?: boolean;
  readonly pinned?: boolean;
  readonly endedAt?: number;
}

export interface AssistantItem {
  readonly kind: "assistant";
  readonly id: string;
  readonly text: string;
  /** Text is still arriving. */
  readonly streaming: boolean;
  readonly at: number;
  readonly pinned?: boolean;
}

interface ReasoningItem {
  readonly kind: "reasoning";
  readonly id: string;
  readonly text: string;
}

export interface ToolItem {
  readonly kind: "tool";
  /** The id of the tool call. */
  readonly id: string;
  readonly toolName: string;
  /** The call's JSON input, unchanged. */
  readonly input: unknown;
  readonly status: ToolStatus;
  readonly output?: string;
  readonly error?: string;
  readonly durationMs?: number;
  /** A safe or allow-listed command that ran without asking. */
  readonly autoApproved?: boolean;
  /** The screen after a computer step, as a JPEG data URL. */
  readonly thumb?: string;
  /** For a local agent's call that needed approval: the equivalent built-in call. */
  readonly preview?: BuiltInCall;
}

/** A call in the terms of the application's own tools. */
export interface BuiltInCall {
  readonly toolName: "execute_command" | "apply_patch" | "read_files";
  readonly input: unknown;
}

export type ToolStatus = "running" | "awaiting" | "done" | "error" | "denied";

export interface NoticeItem {
  readonly kind: "notice";
  readonly id: string;
  /** Already in the person's language. */
  readonly text: string;
  readonly tone: "info" | "warn" | "error";
  /** The text is not about the gateway, even if it resembles a gateway error. */
  readonly fromLocalAgent?: true;
}

export interface HookItem {
  readonly kind: "hook";
  readonly id: string;
  readonly event: HookEvent;
  readonly command: string;
  readonly ok: boolean;
  readonly timedOut?: true;
  readonly output?: string;
  readonly durationMs: number;
}

export interface AttachmentMeta {
  readonly name: string;
  /** Where the person has it; absent in older threads. */
  readonly path?: string;
  readonly kind: AttachmentKind;
  /** In bytes. */
  readonly size: number;
}

export type AttachmentKind = "image" | "pdf" | "audio" | "video" | "archive" | "text" | "file";

/** A rule whose text went into the prompt of that turn. */
export interface AppliedRule {
  readonly name: string;
  readonly mode: RuleMode;
}

/** The run of a runtime session that the message started. */
export interface Checkpoint {
  readonly sessionId: string;
  readonly runCount: number;
}

/** Snapshots around a run, so that it can be undone. */
export interface RunRecord {
  readonly before: string;
  /** Absent while the run goes on. */
  readonly after?: string;
  readonly files: readonly FileChange[];
  /** The snapshot that undoing leads to. Absent if it is `before`, because nobody else changed the folder. */
  readonly base?: string;
  /** Those of the files that somebody else may have changed as well. */
  readonly inDoubt?: readonly string[];
  readonly undone?: boolean;
}
