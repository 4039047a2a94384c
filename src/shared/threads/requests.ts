import type { ProjectRemote } from "../projects/project.ts";
import type { AgentMode, EffortLevel } from "../settings/preferences.ts";

/** What comes with a message. */
export interface MessageParts {
  /** Data URLs of inlined images. */
  readonly images?: readonly string[];
  /** Mentioned files, relative to the project. */
  readonly files?: readonly string[];
  /** Attached files. */
  readonly paths?: readonly string[];
}

interface FirstMessage extends MessageParts {
  readonly projectPath: string;
  readonly prompt: string;
  readonly mode: AgentMode;
  readonly effort: EffortLevel;
  /** In USD; null means no limit. */
  readonly budgetUsd: number | null;
}

export interface StartThreadRequest extends FirstMessage {
  readonly modelId: string;
  readonly useWorktree?: boolean;
  /** The thread works in a scratch folder instead of a project. */
  readonly noFolder?: boolean;
  /** The project's place on a server; the main process adds it. */
  readonly remote?: ProjectRemote;
}

/** The same message for several models, each in a copy of its own. */
export interface RaceRequest extends FirstMessage {
  readonly modelIds: readonly string[];
}

/** What came with a message that returns to the composer. */
export interface ReturnedAttachments {
  readonly files: readonly ReturnedFile[];
  /** How many can't be attached again, for example because the file was deleted. */
  readonly missing: number;
}

interface ReturnedFile {
  readonly name: string;
  /** A MIME type, or empty. */
  readonly type: string;
  readonly bytes: number;
  /** Empty for an image that went into the message itself. */
  readonly path: string;
  readonly dataUrl?: string;
}

/** What a message can change about its thread. What is absent stays. */
export interface ThreadChoices {
  readonly mode?: AgentMode | undefined;
  readonly modelId?: string | undefined;
  readonly effort?: EffortLevel | undefined;
  /** In USD; null removes the limit. */
  readonly budgetUsd?: number | null | undefined;
}

export interface SendMessageRequest extends MessageParts, ThreadChoices {
  readonly threadId: string;
  readonly prompt: string;
  readonly mode: AgentMode;
  /** Absent means "send". */
  readonly delivery?: Delivery;
}

/** Start a run, wait for the end of the current one, or join it. */
export type Delivery = "send" | "queue" | "steer";

export interface ThreadPatch {
  readonly title?: string;
  readonly pinned?: boolean;
  readonly archived?: boolean;
  readonly unread?: boolean;
}
