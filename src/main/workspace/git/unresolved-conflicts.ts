import { lstat, readFile } from "node:fs/promises";
import { errorCode } from "../../../shared/errors.ts";
import { toNames, toPath, toText } from "./file-names.ts";
import { runGitChecked } from "./run-git.ts";

/** As git writes them around the two versions of a conflict. */
const conflictMark = /^(?:<{7,}|>{7,}) /m;

/** Files in conflict which still hold both versions with the marks around them. */
export async function findUnresolved(folder: string): Promise<readonly string[]> {
  const listing = await runGitChecked(folder, ["ls-files", "--unmerged", "-z"]);
  // Each version of a file has an entry of its own, which ends with the file's name.
  const names = new Set(toNames(listing).map((entry) => entry.slice(entry.indexOf("\t") + 1)));
  const marked = await Promise.all([...names].map((name) => holdsMarks(toPath(folder, name))));
  return [...names].filter((_, index) => marked[index]).map(toText);
}

async function holdsMarks(path: string | Buffer): Promise<boolean> {
  try {
    return (await lstat(path)).isFile() && conflictMark.test(await readFile(path, "latin1"));
  } catch (error) {
    // The conflict may be about whether the file is deleted.
    if (errorCode(error) === "ENOENT" || errorCode(error) === "ENOTDIR") return false;
    throw error;
  }
}
