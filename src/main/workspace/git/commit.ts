import { resolve } from "node:path";
import { translate } from "../../../shared/texts/translate.ts";
import { findProjectEntry } from "./project-entry.ts";
import { findTopFolder, runGit, runGitChecked } from "./run-git.ts";

/** From what git prints when the person has set no name. Only the end of that reaches the error. */
const identityHint = "set your account's default identity";

/** Returns the new commit's short hash. */
export async function commitStaged(folder: string, message: string): Promise<string> {
  try {
    await runGitChecked(folder, ["commit", "--quiet", "--no-verify", `--message=${message}`], {
      // Git's hints are for the command line, and would push its reason out of the message.
      settings: { "advice.resolveConflict": "false" },
    });
  } catch (error) {
    if ((error as Error).message.includes(identityHint)) {
      throw new Error(translate("core.git.errors.identityMissing"));
    }
    const { code } = await runGit(folder, ["diff", "--cached", "--no-ext-diff", "--quiet"]);
    throw code === 0 ? new Error(translate("core.git.errors.nothingStaged")) : error;
  }
  return (await runGitChecked(folder, ["rev-parse", "--short", "HEAD"])).toString().trim();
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
