import type { Platform } from "../../shared/system/platform.ts";
import type { AgentTool } from "../tool.ts";
import type { SessionLife } from "./background-commands.ts";
import { commandEnvironment } from "./command-environment.ts";
import { applyPatchTool, editorTool } from "./edit-tools.ts";
import { editorExecutor } from "./editor-executor.ts";
import { fetchWebContentTool } from "./fetch-web-content.ts";
import { patchExecutor } from "./patch/patch-executor.ts";
import { readFilesTool } from "./read-files.ts";
import { remoteCommandsTool, remoteReadFilesTool, remoteSearchTool } from "./remote-tools.ts";
import { runCommandsTool } from "./run-commands.ts";
import { searchCodebaseTool } from "./search-codebase.ts";
import type { Skill } from "./skill-file.ts";
import { skillsTool } from "./skills.ts";
import type { ToolExecutors } from "./tool-executors.ts";

export interface BuiltInToolOptions {
  /** Where relative paths start. With executors, the folder is theirs and never looked up on this computer. */
  readonly cwd: string;
  readonly platform?: Platform;
  readonly env?: NodeJS.ProcessEnv;
  /** Tools are offered unless they are switched off here. */
  readonly switches?: Readonly<Partial<Record<BuiltInToolName, boolean>>>;
  readonly skills?: readonly Skill[];
  readonly executors?: ToolExecutors;
  /** Servers that its commands left running end with it. */
  readonly session?: SessionLife;
}

type BuiltInToolName =
  | "read_files"
  | "search_codebase"
  | "run_commands"
  | "apply_patch"
  | "editor"
  | "fetch_web_content"
  | "skills";

/**
 * The tools for working on a project. They do what they are asked to, also outside the project's folder:
 * whether a call may be made is decided before it reaches them.
 */
export function createBuiltInTools(options: BuiltInToolOptions): readonly AgentTool[] {
  const { switches = {}, skills = [], executors } = options;
  const tools = [
    ...(executors ? remoteTools(options.cwd, executors) : localTools(options)),
    fetchWebContentTool(),
    ...(skills.length > 0 ? [skillsTool(skills, !executors)] : []),
  ];
  return tools.filter((tool) => switches[tool.name as BuiltInToolName] !== false);
}

function localTools({ cwd, platform = process.platform, env = process.env, session }: BuiltInToolOptions) {
  const allowOutside = true;
  return [
    readFilesTool(cwd),
    searchCodebaseTool(cwd),
    runCommandsTool({ cwd, platform, env: commandEnvironment(env) }, session),
    applyPatchTool(cwd, (input, _, { abortSignal }) =>
      patchExecutor(input, cwd, { abortSignal, allowOutside }),
    ),
    editorTool(cwd, (input, _, { abortSignal }) => editorExecutor(input, cwd, { abortSignal, allowOutside })),
  ];
}

const remoteTools = (cwd: string, executors: ToolExecutors) => [
  remoteReadFilesTool(cwd, executors.readFile),
  remoteSearchTool(cwd, executors.search),
  remoteCommandsTool(cwd, executors.bash),
  applyPatchTool(cwd, executors.applyPatch),
  editorTool(cwd, executors.editor),
];
