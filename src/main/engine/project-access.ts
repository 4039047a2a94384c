/*
 * Gives the engine its view of a project: two questions about git, and the text of a file that a
 * message mentions. Whatever keeps a file from being read ends in undefined.
 */
import { relative, sep } from "node:path";
import { readProjectFile } from "../workspace/files/read-file.ts";
import { resolveInProject } from "../workspace/files/resolve-in-project.ts";
import { type FilePreferences, readShownFiles } from "../workspace/files/shown-files.ts";
import { hasCommits, isWorkTree } from "../workspace/git/run-git.ts";
import type { ProjectAccess } from "./engine-parts.ts";
import type { LiveThread } from "./live-thread.ts";

export const createProjectAccess = (prefs: () => FilePreferences): ProjectAccess => ({
  isWorkTree,
  hasCommits,
  // Asks for the preferences at each read, so a change applies to the next mentioned file.
  readMentionedFile: (thread, path) => readMentionedFile(thread, path, prefs()),
});

async function readMentionedFile(
  { summary: { cwd, remote } }: LiveThread,
  path: string,
  prefs: FilePreferences,
): Promise<string | undefined> {
  if (remote) return undefined;
  try {
    const [place, shown] = await Promise.all([resolveInProject(cwd, path), readShownFiles(cwd, prefs)]);
    // A link must not give the agent a private file.
    const names = [path, relative(place.root, place.path).split(sep).join("/")];
    // Checks the path as written and the place it leads to. A link notes.txt to .env gives both
    // names, and the second one is refused.
    if (names.some((name) => shown.isPrivate(name))) return undefined;
    const { binary, tooLarge, content } = await readProjectFile(cwd, path, prefs);
    return binary || tooLarge ? undefined : content;
  } catch {
    // The message is sent even if a mentioned file is gone.
    return undefined;
  }
}
