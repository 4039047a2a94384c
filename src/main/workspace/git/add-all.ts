import { type GitOptions, requireOutput, runGit, runGitChecked } from "./run-git.ts";

/**
 * Stages new, changed and deleted files, also those that lie outside the folders of a sparse checkout. Without
 * any path git adds everything.
 */
export async function addAll(folder: string, paths: readonly string[], options?: GitOptions): Promise<void> {
  const add = ["add", "--all"];
  const result = await runGit(folder, [...add, ...paths], options);
  // Only a version of git that refuses such files knows the option.
  if (result.code === 0 || !result.stderr.includes("sparse-checkout")) requireOutput(result, add);
  else await runGitChecked(folder, [...add, "--sparse", ...paths], options);
}
