import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { runGit } from "../git/run-git.ts";
import { type FilePreferences, readShownFiles, type ShownFiles } from "./shown-files.ts";

const maxListBytes = 32 * 1024 * 1024;

/**
 * Lists the project's files for finding one by name: those that git doesn't ignore, or else all visible ones.
 */
export async function listFiles(
  project: string,
  prefs: FilePreferences,
  limit = prefs.fileListLimit,
): Promise<readonly string[]> {
  const [shown, known] = await Promise.all([readShownFiles(project, prefs), listWithGit(project)]);
  // In a folder that the repository around it ignores, git finds nothing.
  if (!known?.length) return walk(project, shown, limit);
  const files: string[] = [];
  for (const path of known) {
    if (files.length >= limit) break;
    if (!shown.isExcluded(path) && !shown.isPrivate(path)) files.push(path);
  }
  return files;
}

/** Returns undefined if git can't list them. */
async function listWithGit(project: string): Promise<readonly string[] | undefined> {
  const list = async (...options: readonly string[]) => {
    const { code, stdout, isCut } = await runGit(project, ["ls-files", "-z", ...options], {
      maxBytes: maxListBytes,
    });
    return code === 0 && !isCut ? stdout.toString().split("\0") : undefined;
  };
  const [files, deleted] = await Promise.all([
    // A file in conflict has several entries.
    list("--cached", "--others", "--exclude-standard", "--deduplicate"),
    list("--deleted"),
  ]);
  const gone = new Set(deleted);
  // Another repository in the project is listed as a folder.
  return files?.filter((path) => path !== "" && !path.endsWith("/") && !gone.has(path));
}

async function walk(project: string, shown: ShownFiles, limit: number): Promise<readonly string[]> {
  const files: string[] = [];
  const enter = async (folder: string): Promise<void> => {
    // An unreadable folder is treated as empty.
    const entries = await readdir(join(project, folder), { withFileTypes: true }).catch(() => []);
    for (const entry of entries) {
      if (files.length >= limit) return;
      const path = folder + entry.name;
      const isFolder = entry.isDirectory();
      if (shown.isHidden(path) || shown.isPrivate(path, isFolder)) continue;
      if (isFolder) await enter(`${path}/`);
      else files.push(path);
    }
  };
  await enter("");
  return files;
}
