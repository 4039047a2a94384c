import { constants } from "node:fs";
import { copyFile, type FileHandle, lstat, open, stat } from "node:fs/promises";
import { join, parse } from "node:path";
import { errorCode } from "../../../shared/errors.ts";

/**
 * Returns the path of the copy. An identical file in the folder is reused; different ones are never
 * overwritten.
 */
export async function copyInto(folder: string, path: string, fileName: string): Promise<string> {
  const { name, ext } = parse(fileName);
  for (let number = 1; ; number++) {
    const copy = join(folder, number === 1 ? name + ext : `${name}-${number}${ext}`);
    if (await isSameFile(copy, path)) return copy;
    try {
      // Some file systems copy in no time: both then share their blocks.
      await copyFile(path, copy, constants.COPYFILE_EXCL | constants.COPYFILE_FICLONE);
      return copy;
    } catch (error) {
      if (errorCode(error) !== "EEXIST") throw error;
    }
  }
}

const chunkBytes = 1024 * 1024;

async function isSameFile(one: string, other: string): Promise<boolean> {
  const status = await lstat(one).catch(() => undefined);
  if (!status?.isFile() || status.size !== (await stat(other)).size) return false;
  await using first = await open(one);
  await using second = await open(other);
  for (let position = 0; position < status.size; position += chunkBytes) {
    const [here, there] = await Promise.all([readAt(first, position), readAt(second, position)]);
    if (!here.equals(there)) return false;
  }
  return true;
}

async function readAt(file: FileHandle, position: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.alloc(chunkBytes), 0, chunkBytes, position);
  return buffer.subarray(0, bytesRead);
}
