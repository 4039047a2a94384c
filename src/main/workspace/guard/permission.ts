import type { IgnorePatterns } from "../../../shared/projects/ignore-patterns.ts";
import type { McpToolOrigin } from "../../../shared/settings/mcp-names.ts";
import type { ArgumentsOf, MessageKey, PlainMessageKey } from "../../../shared/texts/message-types.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { Guards } from "./checks/rule-guards.ts";
import type { DiskReader } from "./paths/disk.ts";

/** The computer on which a call works. Without these it is this one. */
export interface Surroundings {
  readonly home?: string;
  readonly readDisk?: DiskReader;
}

/** The settings of the person, the organisation and the thread that govern an agent's calls. */
export interface PermissionOptions extends Surroundings {
  /** The thread's working folder. */
  readonly cwd: string;
  /** The top of the thread's worktree, when the working folder lies further down in it. */
  readonly ownFolder?: string;
  readonly guards?: Guards;
  /** Commands that never run. */
  readonly blockList?: readonly string[];
  /** Folders that no agent may touch. */
  readonly protectedPaths?: readonly string[];
  readonly orvaneIgnorePatterns?: IgnorePatterns;
  readonly blockedSites?: readonly string[];
  /** Files and folders of the rules and skills that are switched on, which the agent is told to read. */
  readonly instructionPaths?: readonly string[];
  /** Folders that the person named in the last message. */
  readonly namedPaths?: readonly string[];
  /** Read-only commands run without asking. */
  readonly safeCommands?: boolean;
  /** Commands that run without asking. */
  readonly allowList?: readonly string[];
  /** Nothing may be written outside the working folder. */
  readonly blockOutside?: boolean;
  /** The call is one step of a script or a list of steps that has been allowed as a whole. */
  readonly isStepOfAllowedCall?: boolean;
  /** Keys of MCP tools that run without asking. */
  readonly mcpAlwaysAllow?: readonly string[];
  readonly mcpOriginOf?: (tool: string) => McpToolOrigin | undefined;
}

export interface PermissionDecision {
  readonly action: "allow" | "ask" | "deny";
  /** In the person's language. */
  readonly reason?: string;
  /** The key of `reason`, for callers that need to tell reasons apart. */
  readonly reasonKey?: MessageKey;
  /** An approved plan doesn't cover the call: the person must answer. */
  readonly strict?: true;
  /** A deletion that is hard to undo. */
  readonly critical?: true;
  /** In auto mode the reviewer model may approve it. */
  readonly review?: true;
}

/** Takes the same arguments as the text. */
type Answer = <Key extends MessageKey>(
  reason: Key,
  ...parameters: [Key] extends [PlainMessageKey] ? [] : [parameters: ArgumentsOf<Key>]
) => PermissionDecision;

const answer =
  (action: PermissionDecision["action"]): Answer =>
  (reasonKey, ...parameters) => {
    // TypeScript can't check `translate` for a generic key; the type `Answer` enforces the same.
    const text = translate as (key: MessageKey, parameters: unknown) => string;
    return { action, reason: text(reasonKey, parameters[0]), reasonKey };
  };

export const allow: PermissionDecision = { action: "allow" };
export const ask: PermissionDecision = { action: "ask" };
export const allowFor = answer("allow");
export const askFor = answer("ask");
export const denyFor = answer("deny");
