/**
 * How a rule reaches the agent: in every task, by its description alone, with files that match, or
 * when a message mentions it.
 */
export const ruleModeList = ["always", "agent_requested", "glob", "manual"] as const;
export type RuleMode = (typeof ruleModeList)[number];

export type RuleScope = "project" | "global" | "cursor" | "legacy_project";

export interface RuleInfo {
  readonly key: string;
  readonly name: string;
  readonly description: string;
  readonly mode: RuleMode;
  readonly globs: readonly string[];
  readonly scope: RuleScope;
  readonly projectPath?: string;
  /** Absent for the instructions typed in the project's settings. */
  readonly filePath?: string;
  readonly body: string;
  readonly disabledInFile: boolean;
  readonly enabled: boolean;
  readonly warning?: string;
  /** Another editor's rules, and the project's typed instructions. */
  readonly readOnly?: boolean;
}

export interface RuleList {
  readonly rules: readonly RuleInfo[];
  readonly globalDir: string;
  readonly projectDir?: string;
}

export interface NewRule {
  readonly scope: "project" | "global";
  readonly projectPath?: string;
  readonly name: string;
  readonly description?: string;
  readonly mode: RuleMode;
  readonly globs?: readonly string[];
  readonly body?: string;
}

/** What is absent stays as it is. */
export interface RuleUpdate {
  readonly key: string;
  readonly projectPath?: string;
  readonly mode?: RuleMode;
  readonly description?: string;
  readonly globs?: readonly string[];
}
