/*
 * Lists, reads, writes and searches the files of a project. A root from the caller first passes
 * requireKnownRoot, and the file functions work with the folder that this returns. Preferences are
 * read through a function at each call, so a change applies to the next request.
 */
import type { Handlers } from "../../bridge/operations.ts";
import type { Engine } from "../engine/engine.ts";
import { listFiles } from "../workspace/files/list-files.ts";
import { listFolder } from "../workspace/files/list-folder.ts";
import { readProjectFile } from "../workspace/files/read-file.ts";
import type { FilePreferences } from "../workspace/files/shown-files.ts";
import { writeProjectFile } from "../workspace/files/write-file.ts";
import { readFileAtHead } from "../workspace/git/read-file-at-head.ts";
import { searchProject } from "../workspace/search/search-project.ts";
import type { KnownFolders } from "./support/known-folders.ts";

const maxQueryLength = 200;

export const fileHandlers = (
  prefs: () => FilePreferences,
  { requireKnownRoot }: Pick<KnownFolders, "requireKnownRoot">,
  { changeForPerson }: Pick<Engine, "changeForPerson">,
): Handlers<"files"> => ({
  listDir: async (root, folder) => ({
    entries: await listFolder(await requireKnownRoot(root), folder, prefs()),
  }),
  listFiles: async (root) => ({ files: await listFiles(await requireKnownRoot(root), prefs()) }),
  readFile: async (root, path) => ({
    file: await readProjectFile(await requireKnownRoot(root), path, prefs()),
  }),
  // The root is checked before changeForPerson begins, so an unknown one never starts a change.
  // The write runs inside it, which lets the engine know of an edit made by the person.
  async writeFile(root, path, content) {
    const folder = await requireKnownRoot(root);
    return { mtimeMs: await changeForPerson(folder, () => writeProjectFile(folder, path, content)) };
  },
  readHeadFile: async (root, path) => ({ content: await readFileAtHead(await requireKnownRoot(root), path) }),
  async search(root, query) {
    // A blank query gets an empty answer before the root is looked at or the search starts.
    if (!query.trim()) return { hits: [], truncated: false };
    // Longer queries are cut, not refused: of 250 characters the first 200 are searched for.
    return searchProject(await requireKnownRoot(root), query.slice(0, maxQueryLength), prefs());
  },
});
