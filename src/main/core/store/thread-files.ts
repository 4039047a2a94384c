import { readdir, stat } from "node:fs/promises";
import { basename, join } from "node:path";
import { errorCode } from "../../../shared/errors.ts";
import { exists } from "../../../shared/node/exists.ts";
import { removeUnfinishedWrites } from "../../../shared/node/write-file.ts";
import type { ThreadState, ThreadSummary } from "../../../shared/threads/thread.ts";
import { syncThreadStats } from "../../../shared/threads/thread-statistics.ts";
import { LatestWrites } from "./latest-writes.ts";
import { readSummary } from "./read-summary.ts";
import { readThread } from "./read-thread.ts";
import { mergeChangeFiles, readThreadFile, ThreadWriter } from "./thread-writer.ts";

export interface ThreadFiles {
  /** Resolves when this state, or a later one, is on the disk. */
  saveThread(thread: ThreadState): Promise<void>;
  /** Returns undefined if there is no such thread, or if its file can't be read. */
  loadThread(id: string): Promise<ThreadState | undefined>;
  /** All threads on the disk, the latest first. */
  listThreads(): Promise<readonly ThreadSummary[]>;
  /** Gives the thread's file to `trash`. What was still to be written is dropped. */
  trashThread(id: string, trash: (path: string) => Promise<void>): Promise<void>;
}

interface KnownSummary {
  /** Differs whenever the file has changed. */
  readonly stamp: string;
  readonly summary: Promise<ThreadSummary | undefined>;
}

/** How many files are read side by side. */
const readers = 16;

export async function openThreadFiles(
  folder: string,
  onUnreadable: (path: string) => void,
): Promise<ThreadFiles> {
  await removeUnfinishedWrites(folder);
  await mergeChangeFiles(folder);
  const writer = new ThreadWriter();
  const writes = new LatestWrites((path, thread: ThreadState) => writer.write(path, thread));
  const summaries = new Map<string, KnownSummary>();
  let latest: { readonly folderTime: number; readonly threads: readonly ThreadSummary[] } | undefined;

  const pathOf = (id: string) => join(folder, `${safeFileId(id)}.json`);

  const reportUnreadable = (path: string, error: unknown) => {
    if (errorCode(error) === "ENOENT") return;
    // The error's message is not logged, because a syntax error quotes the text around it.
    console.error(`${path} can't be read: ${errorCode(error) ?? (error as Error).name}`);
    onUnreadable(path);
  };

  const summaryOf = async (name: string): Promise<ThreadSummary | undefined> => {
    const path = join(folder, name);
    try {
      const { size, mtimeMs, ino } = await stat(path);
      const stamp = `${size} ${mtimeMs} ${ino}`;
      const known = summaries.get(name);
      if (known?.stamp === stamp) return await known.summary;
      const summary = readSummary(path, size);
      summaries.set(name, { stamp, summary });
      if (!(await summary)) onUnreadable(path);
      return await summary;
    } catch (error) {
      summaries.delete(name);
      reportUnreadable(path, error);
      return undefined;
    }
  };

  return {
    saveThread(thread) {
      const { summary, ...rest } = thread;
      // The summary comes first, because a list reads no further.
      const stored = { summary: { ...summary, stats: syncThreadStats(thread) }, ...rest };
      return writes.write(pathOf(summary.id), () => stored);
    },

    async loadThread(id) {
      await writes.settled(pathOf(id));
      try {
        return readThread(await readThreadFile(pathOf(id)));
      } catch (error) {
        reportUnreadable(pathOf(id), error);
        return undefined;
      }
    },

    async listThreads() {
      await writes.settled();
      // Somebody may have deleted the folder. The next write makes it again.
      if (!(await exists(folder))) return [];
      const { mtimeMs: folderTime } = await stat(folder);
      if (latest?.folderTime === folderTime) return latest.threads;

      const names = (await readdir(folder)).filter((name) => name.endsWith(".json"));
      const threads: ThreadSummary[] = [];
      const remaining = names.values();
      const read = async () => {
        for (const name of remaining) {
          const summary = await summaryOf(name);
          if (summary) threads.push(summary);
        }
      };
      await Promise.all(Array.from({ length: readers }, read));
      threads.sort((one, other) => other.updatedAt - one.updatedAt);
      // Two changes within one tick of the file system's clock leave the same time.
      const isAtRest = Date.now() - folderTime > 100;
      latest = isAtRest ? { folderTime, threads } : undefined;
      return threads;
    },

    async trashThread(id, trash) {
      const path = pathOf(id);
      await writes.cancel(path);
      await writer.finish(path);
      if (await exists(path)) await trash(path);
      summaries.delete(basename(path));
    },
  };
}

/** Thread ids become file names. */
const safeFileId = (id: string): string => id.replace(/[^\w-]/g, "_");
