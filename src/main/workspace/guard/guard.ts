/** The guard's entry points, which need the disk. Everything else in this folder is pure. */
import type { IgnorePatterns } from "../../../shared/projects/ignore-patterns.ts";
import type { AgentMode } from "../../../shared/settings/preferences.ts";
import { hasDangerousGitConfig } from "../git/known-repositories.ts";
import { isSafeUnderPlan } from "./checks/approved-plan.ts";
import { judgeCall } from "./judge-call.ts";
import { type Disk, withDisk, withDiskOf } from "./paths/disk.ts";
import { sensitivePaths } from "./paths/guarded-paths.ts";
import { ignoreFileNames, ignoreLinesIn } from "./paths/ignore-files.ts";
import { moveRefusal } from "./paths/moved-files.ts";
import { namedPathsFromText } from "./paths/named-folders.ts";
import { isPrivate, privateFilesOf } from "./paths/private-files.ts";
import type { PermissionDecision, PermissionOptions, Surroundings } from "./permission.ts";
import { placeOf } from "./place.ts";
import { toolCall } from "./tool-call.ts";

const judged = <Result>(
  judge: (disk: Disk) => Result | Promise<Result>,
  { readDisk }: Surroundings = {},
): Promise<Result> => (readDisk ? withDiskOf(readDisk, judge) : withDisk(hasDangerousGitConfig, judge));

/** Decides whether an agent's tool call may run, needs the person's approval, or is refused. */
export const decidePermission = (
  mode: AgentMode,
  tool: string,
  input: unknown,
  options: PermissionOptions,
): Promise<PermissionDecision> =>
  judged((disk) => judgeCall(mode, tool, input, withServersLists(options, disk), disk), options);

/** On a server, the project's lists of private files are read together with everything else there. */
function withServersLists(options: PermissionOptions, disk: Disk): PermissionOptions {
  const { readDisk, cwd, orvaneIgnorePatterns = [] } = options;
  if (!readDisk) return options;
  const texts = ignoreFileNames.map((name) => disk.text(`${cwd}/${name}`));
  return { ...options, orvaneIgnorePatterns: [...orvaneIgnorePatterns, ignoreLinesIn(texts.join("\n"))] };
}

/** Whether an approved plan covers a call that would otherwise ask, and isn't marked "strict". */
export const isCoveredByPlan = (tool: string, input: unknown, options: PermissionOptions): Promise<boolean> =>
  judged(
    async (disk) =>
      isSafeUnderPlan(await toolCall("ask", tool, input, options, placeOf(options.cwd, disk, options))),
    options,
  );

/**
 * The folders that the person names in a message to an agent with that home folder; keys and passwords are never
 * among them.
 */
export const foldersNamedIn = (message: string, home?: string): Promise<readonly string[]> =>
  judged((disk) => namedPathsFromText(message, placeOf("/", disk, { home })));

/** A folder of keys, passwords or browser profiles. */
export const isInSensitiveFolder = (path: string): Promise<boolean> =>
  judged((disk) => sensitivePaths(placeOf("/", disk))({ path, isPattern: false }));

/**
 * Returns why an agent may not move this file or folder to that path, worded for the agent; undefined if it
 * may.
 */
export const findMoveRefusal = (
  from: string,
  to: string,
  options: PermissionOptions,
): Promise<string | undefined> =>
  judged((disk) => moveRefusal(from, to, options, placeOf(options.cwd, disk, options)));

/** Whether the person hides the file from agents. */
export const isKeptFromAgents = (path: string, cwd: string, patterns: IgnorePatterns): Promise<boolean> =>
  judged((disk) => isPrivate(path, privateFilesOf(patterns), placeOf(cwd, disk)));
