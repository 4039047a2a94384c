/** A project is known by its path, compared as exact text. */
export interface ProjectEntry {
  /** The folder, or "ssh://", a connection's id and the folder on that server. */
  readonly path: string;
  readonly name: string;
  readonly pinned?: true;
  /** For the agent. */
  readonly instructions?: string;
  /** Prepares the folder of a new worktree. */
  readonly setupScript?: string;
  readonly actions?: readonly ProjectAction[];
  readonly lintLoop?: LintLoopConfig;
  readonly remote?: ProjectRemote;
}

/** In characters. */
export const maxProjectInstructions = 6000;

export interface ProjectRemote {
  readonly connectionId: string;
  /** The folder on the server, as it was entered. */
  readonly path: string;
}

/** A command that the person runs in a terminal of the project. */
export interface ProjectAction {
  readonly id: string;
  readonly name: string;
  readonly command: string;
  readonly shortcut?: string;
}

/** What the settings dialog sends; without an id it is a new action. */
export type ProjectActionInput = Omit<ProjectAction, "id"> & { readonly id?: string };

/** Commands that check an agent's work after each run; what they find goes back to it. */
export interface LintLoopConfig {
  readonly enabled: boolean;
  readonly commands: readonly string[];
  readonly maxRounds: number;
  readonly timeoutSec: number;
}

/** An instruction file that was found in a project's folder. */
export interface InstructionFileInfo {
  readonly projectPath: string;
  readonly sourceFile: InstructionFileName;
  readonly content: string;
  readonly truncated: boolean;
  readonly totalChars: number;
  readonly otherFiles?: readonly InstructionFileName[];
}

export type InstructionFileName = "AGENTS.md" | "CLAUDE.md";
