import type { PushResult } from "../../../shared/projects/git-status.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { findDestination } from "./push-destination.ts";
import { describePushError, GitPushError } from "./push-errors.ts";
import { type FolderStatus, readStatus } from "./read-status.ts";
import { runGit, runNetworkGit } from "./run-git.ts";

export interface PushOptions {
  /** Taken when the branch has no upstream yet. Otherwise "origin" is, or the first one. */
  readonly remote?: string;
  readonly forceWithLease?: boolean;
}

/**
 * Pushes to the branch of the same name. A branch that was made from "origin/main" has that as its upstream, and
 * nothing may be pushed there. Every failure is a `GitPushError`.
 */
export async function pushCurrentBranch(
  folder: string,
  { remote, forceWithLease = false }: PushOptions = {},
): Promise<PushResult> {
  const [status, remotes] = await Promise.all([readStatus(folder, "no"), listRemotes(folder)]);
  if (!status) throw new GitPushError(translate("core.git.errors.notGitRepo"));
  if (!status.hasCommits) throw new GitPushError(translate("core.git.errors.noCommitsToPush"));
  const { branch } = status;
  if (branch === null) throw new GitPushError(translate("core.git.errors.detachedHeadPush"));
  const chosen = [remote, "origin"].find((name) => name && remotes.includes(name)) ?? remotes[0];
  if (!chosen) throw new GitPushError(translate("core.git.errors.noRemoteConfigured"));

  const upstreamRemote = await remoteOfNamesake(folder, status, remotes);
  const target = upstreamRemote ?? chosen;
  const setUpstream = upstreamRemote === undefined;
  const destination = await findDestination(folder, target);
  const args = [
    "push",
    ...(forceWithLease ? ["--force-with-lease"] : []),
    ...(setUpstream ? ["--set-upstream"] : []),
    ...destination.options,
    "--",
    target,
    `refs/heads/${branch}`,
  ];
  const { code, stdout, stderr } = await runNetworkGit(folder, args, { settings: destination.settings });
  if (code !== 0) throw describePushError(stderr.trim() || stdout.toString(), forceWithLease);
  return { remote: target, branch, setUpstream };
}

async function listRemotes(folder: string): Promise<readonly string[]> {
  const { stdout } = await runGit(folder, ["remote"]);
  // One that begins with "-" could be taken for an option.
  return stdout
    .toString()
    .split("\n")
    .filter((name) => name !== "" && !name.startsWith("-"));
}

/** The remote of the branch's upstream, if that has the same name. */
async function remoteOfNamesake(
  folder: string,
  { branch, upstream }: FolderStatus,
  remotes: readonly string[],
): Promise<string | undefined> {
  if (upstream === null) return undefined;
  const format = "--format=%(upstream:remotename)%00%(upstream:remoteref)";
  const { stdout } = await runGit(folder, ["for-each-ref", format, `refs/heads/${branch}`]);
  const [remote = "", ref = ""] = stdout.toString().trim().split("\0");
  return remotes.includes(remote) && ref === `refs/heads/${branch}` ? remote : undefined;
}
