import type { PushResult } from "../../../shared/projects/git-status.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { findDestination } from "./push-destination.ts";
import { describePushError, GitPushError } from "./push-errors.ts";
import { readStatus } from "./read-status.ts";
import { runGit, runNetworkGit } from "./run-git.ts";

export interface PushOptions {
  /** Taken when the branch has no upstream yet. Otherwise "origin" is, or the first one. */
  readonly remote?: string;
  readonly forceWithLease?: boolean;
  /** Pushes to the branch of the same name and makes it the upstream, even if there is another one. */
  readonly toNamesake?: boolean;
}

/** Every failure is a `GitPushError`. */
export async function pushCurrentBranch(
  folder: string,
  { remote, forceWithLease = false, toNamesake = false }: PushOptions = {},
): Promise<PushResult> {
  const [status, remotes] = await Promise.all([readStatus(folder, "no"), listRemotes(folder)]);
  if (!status) throw new GitPushError(translate("core.git.errors.notGitRepo"));
  if (!status.hasCommits) throw new GitPushError(translate("core.git.errors.noCommitsToPush"));
  const { branch, upstream } = status;
  if (branch === null) throw new GitPushError(translate("core.git.errors.detachedHeadPush"));
  const chosen = [remote, "origin"].find((name) => name && remotes.includes(name)) ?? remotes[0];
  if (!chosen) throw new GitPushError(translate("core.git.errors.noRemoteConfigured"));

  const setUpstream = upstream === null || toNamesake;
  const configured = setUpstream ? undefined : await configuredUpstream(folder, branch, remotes);
  const target = configured?.remote ?? chosen;
  const destination = await findDestination(folder, target);
  const args = [
    "push",
    ...(forceWithLease ? ["--force-with-lease"] : []),
    ...(setUpstream ? ["--set-upstream"] : []),
    ...destination.options,
    "--",
    target,
    configured ? `HEAD:${configured.ref}` : `refs/heads/${branch}`,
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

async function configuredUpstream(
  folder: string,
  branch: string,
  remotes: readonly string[],
): Promise<{ readonly remote: string; readonly ref: string } | undefined> {
  const format = "--format=%(upstream:remotename)%00%(upstream:remoteref)";
  const { stdout } = await runGit(folder, ["for-each-ref", format, `refs/heads/${branch}`]);
  const [remote = "", ref = ""] = stdout.toString().trim().split("\0");
  return remotes.includes(remote) && /^refs\/heads\/\S+$/.test(ref) ? { remote, ref } : undefined;
}
