import { randomUUID } from "node:crypto";
import { createReadStream, createWriteStream } from "node:fs";
import { chmod, lstat, mkdir, readdir, readlink, rename, rm, symlink, utimes } from "node:fs/promises";
import { dirname, join } from "node:path";
import { pipeline } from "node:stream/promises";
import { errorCode } from "../../../shared/errors.ts";

export interface MoveOptions {
  /** Moves to the desktop's trash; rejects when it did not. */
  readonly trash: (path: string) => Promise<void>;
  readonly signal?: AbortSignal;
}

/**
 * Moves a file or folder to a free path. Across disks it is copied, and the original goes to the trash. On
 * any failure it is still at its old place, and only there.
 */
export async function moveEntry(from: string, to: string, { trash, signal }: MoveOptions): Promise<void> {
  try {
    return await rename(from, to);
  } catch (error) {
    if (errorCode(error) !== "EXDEV") throw error;
  }
  let copy = join(dirname(to), `.${randomUUID()}.tmp`);
  try {
    await copyEntry(from, copy, signal);
    await rename(copy, to);
    copy = to;
    await trash(from);
  } catch (error) {
    await rm(copy, { recursive: true, force: true });
    throw error;
  }
}

/** Unlike `fs.cp`, this can be aborted at any moment. Links stay links. */
async function copyEntry(from: string, to: string, signal: AbortSignal | undefined): Promise<void> {
  signal?.throwIfAborted();
  const status = await lstat(from);
  if (status.isSymbolicLink()) return symlink(await readlink(from), to);
  if (status.isDirectory()) {
    await mkdir(to);
    for (const name of await readdir(from)) await copyEntry(join(from, name), join(to, name), signal);
  } else if (status.isFile()) {
    await pipeline(createReadStream(from), createWriteStream(to, { flags: "wx" }), { signal });
  } else {
    throw new Error(`${from} is neither a file nor a folder, so it can't go to another disk`);
  }
  await chmod(to, status.mode);
  await utimes(to, status.atime, status.mtime);
}
