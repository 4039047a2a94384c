import { randomUUID } from "node:crypto";
import { mkdir, open, readdir, readFile, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { isRecord } from "../../../shared/is-record.ts";
import { exists } from "../../../shared/node/exists.ts";
import { createYielder } from "../../../shared/node/pause.ts";
import { writeFileAtomic } from "../../../shared/node/write-file.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import { applyChange, findChange, type ValueChange } from "../../../shared/value-change.ts";
import { parseInTurns } from "./parse-in-turns.ts";

/** Smaller threads are quickly written as a whole. */
const largeSize = 256 * 1024;
const itemsAtOnce = 100;

interface WrittenThread {
  readonly thread: ThreadState;
  readonly revision: string;
  /** The file itself, and the changes beside it. */
  readonly size: number;
  readonly changes: number;
}

/**
 * Writes thread files. A running thread is written every second and can hold megabytes, so for a large one
 * only the changes are appended to a second file, until the run is over.
 */
export class ThreadWriter {
  private readonly written = new Map<string, WrittenThread>();

  /** `path` ends in ".json". */
  async write(path: string, thread: ThreadState): Promise<void> {
    const last = this.written.get(path);
    // After a failure the next write is a whole one.
    this.written.delete(path);
    // Somebody may have deleted the folder with the file to which the changes belong.
    if (last && thread.running && last.changes < last.size && (await exists(path))) {
      const line = `${JSON.stringify(findChange(last.thread, thread) ?? {})}\n`;
      await addLine(changesPath(path, last.revision), line);
      this.written.set(path, { ...last, thread, changes: last.changes + line.length });
      return;
    }
    const pieces = await serialize(thread);
    const size = pieces.reduce((sum, piece) => sum + piece.length, 0);
    const revision = thread.running && size > largeSize ? randomUUID().slice(0, 8) : undefined;
    await mkdir(dirname(path), { recursive: true, mode: 0o700 });
    await writeFileAtomic(path, [...pieces, Buffer.from(revision ? `,"revision":"${revision}"}` : "}")]);
    if (last) await rm(changesPath(path, last.revision), { force: true });
    if (revision) this.written.set(path, { thread, revision, size, changes: 0 });
  }

  /** Merges the changes into one complete file, before the file is handed to something else. */
  async finish(path: string): Promise<void> {
    const last = this.written.get(path);
    if (last) await this.write(path, { ...last.thread, running: false });
  }
}

/** The thread as JSON without its closing brace, written in portions so that a large one blocks nothing. */
async function serialize({ items, ...rest }: ThreadState): Promise<readonly Buffer[]> {
  const pause = createYielder();
  const pieces = [Buffer.from(`${JSON.stringify(rest).slice(0, -1)},"items":[`)];
  for (let start = 0; start < items.length; start += itemsAtOnce) {
    if (start > 0) await pause();
    const portion = JSON.stringify(items.slice(start, start + itemsAtOnce)).slice(1, -1);
    pieces.push(Buffer.from(start > 0 ? `,${portion}` : portion));
  }
  return [...pieces, Buffer.from("]")];
}

/** The content of a thread's file with the changes beside it. */
export async function readThreadFile(path: string): Promise<unknown> {
  const stored = await parseInTurns(await readFile(path));
  if (!isRecord(stored) || typeof stored.revision !== "string") return stored;
  const { revision, ...thread } = stored;
  const changes = await readFile(changesPath(path, revision), "utf8").catch(() => "");
  // A line that a crash cut off has no end.
  const lines = changes.split("\n").slice(0, -1);
  return lines.reduce<unknown>((value, line) => applyChange(value, JSON.parse(line) as ValueChange), thread);
}

/** Merges change files that a previous start left behind into their threads' files. */
export async function mergeChangeFiles(folder: string): Promise<void> {
  const names = (await readdir(folder)).filter((name) => name.endsWith(".changes"));
  for (const name of names) {
    const path = join(folder, `${name.split(".")[0]}.json`);
    try {
      await writeFileAtomic(path, JSON.stringify(await readThreadFile(path)));
    } catch (error) {
      console.error(`The changes in ${name} can't be taken in`, error);
      continue;
    }
    await rm(join(folder, name));
  }
}

const changesPath = (path: string, revision: string) => path.replace(/json$/, `${revision}.changes`);

async function addLine(path: string, line: string): Promise<void> {
  const file = await open(path, "a", 0o600);
  try {
    await file.writeFile(line);
    await file.datasync();
  } finally {
    await file.close();
  }
}
