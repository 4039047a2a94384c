import { setTimeout as wait } from "node:timers/promises";
import { errorCode } from "../../../shared/errors.ts";
import { readingLimits, runChild } from "../../../shared/node/run-child.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { lastLines } from "../program-messages.ts";
import { gitEnvironment, safeSettings } from "./git-environment.ts";
import { type GitPlace, GitUnavailable, type Inspection, placeArguments } from "./inspect-repository.ts";
import { inspectOnce } from "./known-repositories.ts";
import type { GitSetting } from "./program-settings.ts";

export interface GitOptions {
  readonly input?: string | Uint8Array;
  readonly signal?: AbortSignal;
  readonly timeoutMs?: number;
  /** The most that is kept of the output. Git is ended when it writes more. */
  readonly maxBytes?: number;
  /** Receives the output as it arrives. The result then has none. */
  readonly onStdout?: (chunk: Buffer) => void;
  /** Configuration for this call, such as { "core.autocrlf": "false" }. */
  readonly settings?: Readonly<Record<string, string>>;
  /**
   * A repository that the application keeps elsewhere for this folder. Nobody else writes its configuration,
   * so it isn't inspected. Commands that look at changes must pass "--ignore-submodules=all".
   */
  readonly gitDir?: string;
  readonly env?: Readonly<Record<string, string>>;
}

export interface GitResult {
  readonly code: number;
  /** As git wrote it: what is in a patch can have any encoding. */
  readonly stdout: Buffer;
  /** In English, whatever the person's language is. */
  readonly stderr: string;
  /** There was more output than allowed. What is here must not be used as a patch. */
  readonly isCut: boolean;
}

const megabyte = 1024 * 1024;
/** The code of a call that was ended for taking too long. */
const timeoutCode = 124;

/** These change nothing, so they can be ended at any time. */
const readingCommands: ReadonlySet<string> = new Set(
  `blame cat-file check-ignore config diff diff-files diff-index diff-tree for-each-ref grep log ls-files
  ls-tree remote rev-parse status`.split(/\s+/),
);

const subcommandOf = (args: readonly string[]): string => args.find((arg) => !arg.startsWith("-")) ?? "";

/** What git says when an agent, for example, is changing the same repository or file at this moment. */
const lockHeld = /^(?:fatal|error): .*Unable to create '(.+\.lock)': File exists/m;
const changedMeanwhile =
  /^fatal: (?:cannot lock ref 'HEAD': is at |stat '.+': No such file)|^error: .+: failed to insert into database$/m;
/** The pauses before git is run again. */
const busyPausesMs = [50, 100, 200, 400, 800];

/**
 * Runs git in an untrusted repository, so that nothing in it makes git run another program. Every outcome is
 * returned, including that git is missing.
 */
export async function runGit(
  folder: string,
  args: readonly string[],
  options: GitOptions = {},
): Promise<GitResult> {
  for (const pauseMs of busyPausesMs) {
    const result = await runGitOnce(folder, args, options);
    const { code, stderr } = result;
    // Nothing has been done then.
    const isBusy = code !== 0 && (lockHeld.test(stderr) || changedMeanwhile.test(stderr));
    if (!isBusy) return result;
    await wait(pauseMs, undefined, { signal: options.signal });
  }
  return runGitOnce(folder, args, options);
}

async function runGitOnce(folder: string, args: readonly string[], options: GitOptions): Promise<GitResult> {
  const place: GitPlace = { folder, gitDir: options.gitDir };
  try {
    const env = options.gitDir
      ? gitEnvironment([...safeSettings, ...toList(options.settings)])
      : await safeGitEnvironment(place, options.settings);
    const child = await runChild("git", [...placeArguments(place), ...args], {
      maxBytes: 40 * megabyte,
      ...(readingCommands.has(subcommandOf(args)) && readingLimits),
      ...options,
      // Git changes to the folder itself, so that a missing folder gives git's own error.
      cwd: "/",
      env: { ...env, ...options.env },
    });
    return {
      code: child.code ?? (child.ended === "timeout" ? timeoutCode : 1),
      stdout: child.stdout,
      stderr: child.stderr.toString(),
      isCut: child.ended === "limit",
    };
  } catch (error) {
    const isMissing = errorCode(error) === "ENOENT";
    if (!isMissing && !(error instanceof GitUnavailable)) throw error;
    const stderr = isMissing ? translate("core.git.errors.notInstalled") : (error as Error).message;
    return { code: 128, stdout: Buffer.alloc(0), stderr, isCut: false };
  }
}

/** Returns the output, or throws git's error message. */
export const runGitChecked = async (
  folder: string,
  args: readonly string[],
  options?: GitOptions,
): Promise<Buffer> => requireOutput(await runGit(folder, args, options), args);

/** The same for a result that the caller already has. */
export function requireOutput({ code, stdout, stderr, isCut }: GitResult, args: readonly string[]): Buffer {
  if (code === 0 && !isCut) return stdout;
  if (code === timeoutCode) throw new Error(translate("core.git.errors.timeout"));
  const [, lock] = lockHeld.exec(stderr) ?? [];
  if (lock) throw new Error(translate("core.git.errors.busy", { lock }));
  const subcommand = subcommandOf(args);
  throw new Error(reasonIn(stderr) || translate("core.git.errors.subcommandFailed", { subcommand }));
}

/** Whether the call failed, for example outside a repository. Throws if it only took too long. */
export function hasFailed(result: GitResult): boolean {
  if (result.code === timeoutCode) requireOutput(result, []);
  return result.code !== 0 || result.isCut;
}

/** The last lines, and always the reason: it can be followed by many files and much advice. */
function reasonIn(stderr: string): string {
  const [reason = "", ...more] = (stderr.split(/^(?=(?:error|fatal): )/m).at(-1) ?? "")
    .split("\n")
    .filter((line) => line.trim() !== "");
  return lastLines(more.length > 2 ? [reason, ...more.slice(-2)].join("\n") : stderr);
}

/** For commands that talk to a server. */
export async function runNetworkGit(
  folder: string,
  args: readonly string[],
  { timeoutMs = 45_000, settings }: Pick<GitOptions, "timeoutMs" | "settings"> = {},
): Promise<GitResult> {
  // Without a display, no helper opens a window to ask for a password.
  const env = { DISPLAY: "" };
  const result = await runGit(folder, args, { timeoutMs, settings, env, maxBytes: 4 * megabyte });
  if (result.code !== timeoutCode) return result;
  return { ...result, stderr: `${result.stderr}\n${translate("core.git.errors.networkTimeout")}` };
}

/** Without git every folder seems to be in no repository. Returns the text that says so. */
export async function findGitProblem(): Promise<string | undefined> {
  try {
    await runChild("git", ["--version"], { cwd: "/", ...readingLimits });
    return undefined;
  } catch (error) {
    if (errorCode(error) !== "ENOENT") throw error;
    return translate("core.git.errors.notInstalled");
  }
}

/** For other programs that run git in the folder. Rejects with `GitUnavailable`. */
export async function safeGitEnvironment(
  place: GitPlace,
  settings?: GitOptions["settings"],
): Promise<NodeJS.ProcessEnv> {
  const inspection = await inspectOnce(place);
  return gitEnvironment(
    [
      ...inspection.settings,
      ...safeSettings,
      // Any folder with the right files in it would otherwise be taken for a repository.
      { key: "safe.bareRepository", value: "explicit" },
      ...toList(settings),
    ],
    inspection.workTree,
  );
}

const toList = (settings: GitOptions["settings"] = {}): readonly GitSetting[] =>
  Object.entries(settings).map(([key, value]) => ({ key, value }));

/** The folder's path within its repository: empty for the top, else ending in "/". */
export const findPrefix = async (folder: string): Promise<string> => (await inspect(folder))?.prefix ?? "";

export const isWorkTree = async (folder: string): Promise<boolean> =>
  (await inspect(folder))?.isWorkTree ?? false;

/** Returns undefined if git is missing or can't inspect the repository. */
async function inspect(folder: string): Promise<Inspection | undefined> {
  try {
    return await inspectOnce({ folder });
  } catch (error) {
    if (error instanceof GitUnavailable) return undefined;
    throw error;
  }
}

/** Returns the repository's top folder. Throws git's error message if there is none. */
export async function findTopFolder(folder: string): Promise<string> {
  return (await runGitChecked(folder, ["rev-parse", "--show-toplevel"])).toString().slice(0, -1);
}

export async function hasCommits(folder: string): Promise<boolean> {
  return (await runGit(folder, ["rev-parse", "--verify", "--quiet", "HEAD"])).code === 0;
}
