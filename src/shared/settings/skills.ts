/** "claude" are the skills of another agent's folder, which are only read. */
export type SkillScope = "project" | "global" | "claude";

export interface SkillInfo {
  readonly key: string;
  readonly name: string;
  readonly description: string;
  readonly scope: SkillScope;
  readonly projectPath?: string;
  readonly filePath: string;
  readonly disabledInFile: boolean;
  readonly compatible: boolean;
  readonly incompatibleReason?: string;
  readonly enabled: boolean;
  /** A skill of higher precedence has the same name. */
  readonly overriddenBy?: "project" | "global";
  readonly overriddenByProject?: true;
}

export interface SkillList {
  readonly skills: readonly SkillInfo[];
  readonly globalDir: string;
  readonly projectDir?: string;
  /** Only while these skills are read and their folder exists. */
  readonly claudeDir?: string;
}
