import { hasCommits, isWorkTree, runGit, runGitChecked } from "./run-git.ts";

/** The author of a commit if git has no identity configured. */
export const applicationIdentity = { "user.name": "Tavrino", "user.email": "tavrino@localhost" };

export async function initRepository(folder: string): Promise<void> {
  await runGitChecked(folder, ["init", "--quiet"]);
  // A repository that git refuses to read, such as another user's, looks like none. This throws the reason.
  await runGitChecked(folder, ["status", "--porcelain", "--untracked-files=no"]);
}

/** Makes sure that the folder is in a repository that has a commit. */
export async function ensureRepository(folder: string): Promise<void> {
  if (!(await isWorkTree(folder))) await initRepository(folder);
  if (await hasCommits(folder)) return;
  await runGitChecked(folder, ["add", "--all"]);
  const known = await Promise.all(
    Object.keys(applicationIdentity).map(async (key) => (await runGit(folder, ["config", key])).stdout),
  );
  const hasIdentity = known.every((value) => value.length > 0);
  await runGitChecked(folder, ["commit", "--quiet", "--allow-empty", "--message=Initial commit"], {
    ...(!hasIdentity && { settings: applicationIdentity }),
  });
}
