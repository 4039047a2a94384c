/*
 * Lists one folder for display, marking entries that agents don't see. The folder is resolved and
 * the rules for shown files are read at the same time, and a failure of either rejects the whole
 * call.
 */
import { readdir } from "node:fs/promises";
import { relative, sep } from "node:path";
import { memoize } from "../../../shared/memoize.ts";
import type { DirEntry } from "../../../shared/projects/files.ts";
import { bcp47Tag } from "../../../shared/texts/translate.ts";
import { withFileErrors } from "./file-errors.ts";
import { resolveInProject } from "./resolve-in-project.ts";
import { type FilePreferences, readShownFiles } from "./shown-files.ts";

const collator = memoize((tag: string) => new Intl.Collator(tag));

/** The entries of one folder of the project: folders first, then by name. */
export function listFolder(
  project: string,
  folder: string,
  prefs: FilePreferences,
): Promise<readonly DirEntry[]> {
  return withFileErrors(folder || project, async () => {
    const [{ root, path }, shown] = await Promise.all([
      resolveInProject(project, folder),
      readShownFiles(project, prefs),
    ]);
    // Built from the resolved path, so a link within the project yields its target's paths. With
    // root /p and path /p/a/b this is "a/b/".
    const start = path === root ? "" : `${relative(root, path).split(sep).join("/")}/`;
    const entries = (await readdir(path, { withFileTypes: true }))
      .filter(({ name }) => !shown.isHidden(start + name))
      .map((entry): DirEntry => {
        const { name } = entry;
        const dir = entry.isDirectory();
        const isPrivate = shown.isPrivate(start + name, dir);
        return { name, path: start + name, dir, ...(isPrivate && { agentIgnored: true }) };
      });
    const { compare } = collator(bcp47Tag());
    // A folder before a file gives 0 - 1 = -1; equal kinds give 0 and fall through to the names.
    return entries.sort((one, other) => Number(other.dir) - Number(one.dir) || compare(one.name, other.name));
  });
}
