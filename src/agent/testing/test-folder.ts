/*
 * Gives tests a temporary folder with real files and a stand-alone context for running tools.
 */
import { mkdir, mkdtemp, realpath, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";

/** For tests: a fresh folder that holds these files. */
export async function folderWith(files: Readonly<Record<string, string | Buffer>>): Promise<string> {
  // On some systems the temporary folder lies behind a symbolic link; its real path keeps path
  // comparisons in tests exact.
  const folder = await realpath(await mkdtemp(join(tmpdir(), "agent-tools-")));
  for (const [name, content] of Object.entries(files)) {
    // Names may hold subfolders, such as "b/c.txt".
    await mkdir(dirname(join(folder, name)), { recursive: true });
    await writeFile(join(folder, name), content);
  }
  return folder;
}

export const toolContext = (signal: AbortSignal = new AbortController().signal) => ({
  sessionId: "session",
  toolCallId: "call",
  signal,
});
