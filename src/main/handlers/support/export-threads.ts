import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import { threadToMarkdown } from "../../../shared/threads/thread-markdown.ts";
import type { FileDialogs } from "./file-dialogs.ts";

/**
 * Exports one task to a file that the person names, or several to files in a folder. An empty path means
 * cancelled.
 */
export async function exportThreads(
  threads: readonly ThreadState[],
  dialogs: Pick<FileDialogs, "pickPath" | "pickSavePath">,
): Promise<{ count: number; path: string }> {
  const [only, ...others] = threads;
  if (!only) throw new Error(translate("core.main.errors.noThreadsToExport"));
  const write = (path: string, thread: ThreadState) =>
    writeFile(path, threadToMarkdown(thread, { hasInputs: true }));

  if (others.length === 0) {
    const path = await dialogs.pickSavePath({
      title: translate("core.main.dialogs.saveThreadMarkdownTitle"),
      defaultPath: `${fileNameFor(only.summary.title)}.md`,
      filters: [{ name: "Markdown", extensions: ["md"] }],
    });
    if (path) await write(path, only);
    return { count: path ? 1 : 0, path: path ?? "" };
  }
  const folder = await dialogs.pickPath({
    kind: "folder",
    title: translate("core.main.dialogs.saveThreadsFolderTitle"),
    canCreateFolders: true,
  });
  if (!folder) return { count: 0, path: "" };
  await mkdir(folder, { recursive: true });
  for (const thread of threads) {
    const { id, title } = thread.summary;
    await write(join(folder, `${fileNameFor(title)}-${id.slice(0, 6)}.md`), thread);
  }
  return { count: threads.length, path: folder };
}

/** A name that every file system takes. */
export function fileNameFor(title: string): string {
  const name = title
    .toLowerCase()
    .normalize("NFD")
    .replace(/[\u0300-\u036f]/g, "")
    .replaceAll("ı", "i")
    .replace(/[^a-z0-9]+/g, "-")
    .replace(/^-|-$/g, "");
  return name.slice(0, 48) || "gorev";
}
