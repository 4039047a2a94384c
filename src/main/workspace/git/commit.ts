import { resolve } from "node:path";
import { translate } from "../../../shared/texts/translate.ts";
import { findProjectEntry } from "./project-entry.ts";
import { findTopFolder, requireOutput, runGit, runGitChecked } from "./run-git.ts";

/** From what git prints when the person has set no name. Only the end of that reaches the error. */
const identityHint = "set your account's default identity";

const nothingToCommit = /^(?:nothing|no changes) (?:added )?to commit/m;
const recentMs = 60_000;

/** Returns the new commit's short hash. */
export async function commitStaged(folder: string, message: string): Promise<string> {
  const commit = ["commit", "--quiet", "--no-verify", `--message=${message}`];
  // Git's hints are for the command line, and would push its reason out of the message.
  const result = await runGit(folder, commit, { settings: { "advice.resolveConflict": "false" } });
  if (result.stderr.includes(identityHint)) throw new Error(translate("core.git.errors.identityMissing"));
  if (result.code !== 0 && nothingToCommit.test(result.stdout.toString())) {
    throw new Error(await explainNothingStaged(folder));
  }
  requireOutput(result, commit);
  return (await runGitChecked(folder, ["rev-parse", "--short", "HEAD"])).toString().trim();
}

/** The panel showed staged files, so somebody else may have committed them: most often an agent. */
async function explainNothingStaged(folder: string): Promise<string> {
  const { stdout } = await runGit(folder, ["log", "-1", "--format=%ct %h %s"]);
  const [, seconds, commit = ""] = /^(\d+) (.+)/.exec(stdout.toString()) ?? [];
  const isRecent = Date.now() - Number(seconds) * 1000 < recentMs;
  return translate(isRecent ? "core.git.errors.justCommitted" : "core.git.errors.nothingStaged", { commit });
}

/**
 * Also works before the first commit, and outside the project's folder: a commit includes everything that is
 * staged.
 */
export async function unstagePath(folder: string, path: string): Promise<void> {
  const top = await findTopFolder(folder);
  const entry = await findProjectEntry(top, resolve(folder, path));
  await runGitChecked(top, ["--literal-pathspecs", "reset", "--quiet", "--", entry.path]);
}
