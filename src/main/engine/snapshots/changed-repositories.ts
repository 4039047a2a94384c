/*
 * Looks at nested repositories one after another and reports those with a sign of change at or
 * after the given time. Such a sign is the change time of HEAD's log or of a path that git's
 * status lists. For a path that is gone, the nearest folder above it that still exists is asked.
 */
import { lstat } from "node:fs/promises";
import { dirname, join, resolve } from "node:path";
import { toText } from "../../workspace/git/file-names.ts";
import { readStatus } from "../../workspace/git/read-status.ts";
import { runGit } from "../../workspace/git/run-git.ts";

/** Returns those nested repositories in which something was changed or committed since the given time. */
export async function findChangedRepositories(
  folder: string,
  names: readonly string[],
  since: number,
): Promise<readonly string[]> {
  const changed: string[] = [];
  for (const name of names.map(toText)) {
    const repository = join(folder, name);
    // Git ends the path with a line break, which is cut off below. A missing log counts as time 0.
    const history = await runGit(repository, ["rev-parse", "--git-path", "logs/HEAD"]);
    const status = await readStatus(repository, "all");
    const times = await Promise.all([
      lstat(resolve(repository, history.stdout.toString().slice(0, -1))).then(
        ({ ctimeMs }) => ctimeMs,
        () => 0,
      ),
      ...(status?.entries ?? []).map(({ path }) => lastChange(join(repository, path))),
    ]);
    if (times.some((time) => time >= since)) changed.push(name);
  }
  return changed;
}

/** When a file is gone, its folder has changed. */
const lastChange = (path: string): Promise<number> =>
  lstat(path).then(
    ({ ctimeMs }) => ctimeMs,
    () => lastChange(dirname(path)),
  );
