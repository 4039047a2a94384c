import type { ToolContext } from "../tool.ts";
import type { EditorInput } from "./editor-executor.ts";

/** Does the tools' work when the project is not on this computer, such as on a server. */
export interface ToolExecutors {
  /** Throws a `CommandExitError` for a non-zero exit code. */
  bash(command: CommandInput, context: ToolContext, options: ExecutorOptions): Promise<string>;
  readFile(input: ReadInput, options: ExecutorOptions): Promise<string>;
  search(pattern: string, context: ToolContext, options: ExecutorOptions): Promise<string>;
  editor(input: EditorInput, context: ToolContext, options: ExecutorOptions): Promise<string>;
  applyPatch(input: PatchInput, context: ToolContext, options: ExecutorOptions): Promise<string>;
}

interface ExecutorOptions {
  readonly abortSignal: AbortSignal;
}

export type CommandInput = string | { readonly command: string; readonly args?: readonly string[] };

interface ReadInput {
  readonly path: string;
  readonly start_line?: number;
  readonly end_line?: number;
}

interface PatchInput {
  /** The text of the patch. */
  readonly input: string;
}
