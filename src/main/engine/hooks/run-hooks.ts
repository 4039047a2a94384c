/*
 * Ties an agent's tool calls and the end of its runs to the person's hooks, to the rules for files
 * that a call touched, and to a filter for private files in search results. The callbacks are
 * bound to one thread and session, and the work after a call goes through one function that takes
 * its steps in turn. On the way it records edited files on the run, announced rules on the session
 * and applied rules on the user's message.
 */
import { realpath } from "node:fs/promises";
import { isAbsolute, relative, resolve, sep } from "node:path";
import type { AgentHooks, ToolCall, ToolResult, ToolResultChange } from "../../../agent/agent.ts";
import type { ToolOutput } from "../../../agent/tool.ts";
import { expandHome } from "../../../shared/node/paths.ts";
import { editedPaths } from "../../../shared/threads/patch-text.ts";
import { pathsToRead } from "../../../shared/threads/tool-input.ts";
import { editTools, readTools, searchTools } from "../../../shared/threads/tool-names.ts";
import { filterIgnoredResult } from "../../workspace/guard/paths/private-files-in-output.ts";
import type { AgentSession } from "../agent-session.ts";
import { type CheckOptions, checkRun } from "../checks/check-run.ts";
import type { EngineParts, RunHooks } from "../engine-parts.ts";
import type { LiveThread } from "../live-thread.ts";
import { type PersonHooksOptions, runPersonHooks } from "./person-hooks.ts";

export type RunHooksOptions = PersonHooksOptions & CheckOptions & Pick<EngineParts, "instructions">;

/** What happens around the tool calls of agents, and after their runs. */
export function createRunHooks(options: RunHooksOptions): RunHooks {
  return {
    hooksFor: (thread, session): AgentHooks => ({
      beforeTool: ({ toolName }) => runPersonHooks(options, thread, { event: "before_tool", toolName }),
      afterTool: (call, result) => afterTool(options, thread, session, call, result),
      afterRun: () => runPersonHooks(options, thread, { event: "task_done" }),
    }),
    checkRun: (thread, run, changes) => checkRun(options, thread, run, changes),
  };
}

/**
 * Each step is awaited before the next, so edited files and rules are recorded before the person's
 * hooks run.
 */
async function afterTool(
  options: RunHooksOptions,
  thread: LiveThread,
  session: AgentSession,
  { toolName, input }: ToolCall,
  { output, isError }: ToolResult,
): Promise<ToolResultChange | undefined> {
  const { cwd } = thread.summary;
  const isEdit = editTools.has(toolName);
  const touched = isEdit ? editedPaths(input) : readTools.has(toolName) ? (pathsToRead(input) ?? []) : [];
  // A failed call counts as touching nothing. Paths are resolved before the Set sees them, so with
  // the cwd `/p` both `a.ts` and `./a.ts` become one `/p/a.ts`.
  const paths = isError ? [] : [...new Set(touched.map((path) => resolve(cwd, expandHome(path))))];
  const inside = paths.length > 0 ? await pathsInside(cwd, paths) : [];
  const context = await announceRules(options, thread, session, inside, isEdit);

  // `files` holds absolute paths, including those outside the folder, for which no rules are
  // announced.
  if (isEdit && !isError) {
    await runPersonHooks(options, thread, { event: "after_edit", toolName, files: paths });
  }
  // Unlike `after_edit`, this also runs after a failed call.
  await runPersonHooks(options, thread, { event: "after_tool", toolName });

  const publicOutput =
    isError || !searchTools.has(toolName) ? undefined : await withoutPrivateFiles(options, thread, output);
  return { ...(publicOutput !== undefined && { output: publicOutput }), ...(context && { context }) };
}

/** Adds rules for certain files to the conversation when the agent touches such a file. */
async function announceRules(
  { instructions }: RunHooksOptions,
  thread: LiveThread,
  session: AgentSession,
  touchedFiles: readonly string[],
  isEdit: boolean,
): Promise<string | undefined> {
  const { run } = thread;
  if (isEdit) for (const path of touchedFiles) run?.editedFiles.add(path);
  if (touchedFiles.length === 0) return undefined;
  const { text, rules, keys } = await instructions.rulesFor(thread, session, { touchedFiles });
  for (const key of keys) session.toldRules.add(key);
  const item = thread.find("user", run?.itemId);
  if (item && rules.length > 0) {
    const all = [...(item.appliedRules ?? []), ...rules];
    // A Map keeps the place of a key's first entry but takes its last value, so a rule that
    // applies again is updated where it stands and not listed twice.
    const distinct = new Map(all.map((rule) => [`${rule.mode} ${rule.name}`, rule]));
    thread.changeItem("user", item.id, { appliedRules: [...distinct.values()] });
  }
  return text || undefined;
}

async function pathsInside(folder: string, paths: readonly string[]): Promise<readonly string[]> {
  // A folder that is reached through a link has two names, and the shell tells the agent the real one.
  const names = [folder, await realpath(folder).catch(() => folder)];
  return paths.flatMap((path) => {
    // With `/tmp/p` linked to `/private/tmp/p`, the path `/private/tmp/p/a.ts` gives
    // `../../private/tmp/p/a.ts` for the first name, which is rejected, and `a.ts` for the second.
    const inside = names.map((name) => relative(name, path)).find(isInside);
    return inside === undefined ? [] : [inside.replaceAll("\\", "/")];
  });
}

/**
 * An empty path is the folder itself. The separator matters: a file named `..notes` is inside.
 * Between two Windows drives `relative` returns an absolute path.
 */
const isInside = (path: string): boolean =>
  path !== "" && path !== ".." && !path.startsWith(`..${sep}`) && !isAbsolute(path);

async function withoutPrivateFiles(
  { approvals }: RunHooksOptions,
  thread: LiveThread,
  output: ToolOutput,
): Promise<ToolOutput | undefined> {
  const { orvaneIgnorePatterns = [] } = await approvals.rulesFor(thread);
  const filtered = filterIgnoredResult(output, thread.summary.cwd, orvaneIgnorePatterns) as ToolOutput;
  // Undefined makes the caller leave `output` out of the change.
  return JSON.stringify(filtered) === JSON.stringify(output) ? undefined : filtered;
}
