import { type FileHandle, open } from "node:fs/promises";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";
import { readThread, readThreadSummary } from "./read-thread.ts";

/**
 * A thread's file can hold megabytes, and begins with its summary, so only that is read. A file in another
 * order, or from before threads had statistics, is read whole. Returns undefined for a file that holds no
 * thread.
 */
export async function readSummary(path: string, size: number): Promise<ThreadSummary | undefined> {
  const file = await open(path);
  try {
    return (await readFromStart(file, size)) ?? readThread(JSON.parse(await file.readFile("utf8")))?.summary;
  } catch (error) {
    if (error instanceof SyntaxError) return undefined;
    throw error;
  } finally {
    await file.close();
  }
}

async function readFromStart(file: FileHandle, size: number): Promise<ThreadSummary | undefined> {
  // A file that was cut off can't be opened later on, so it isn't listed either.
  const end = await readBytes(file, Math.max(size - 8, 0), 8);
  if (!end.toString().trimEnd().endsWith("}")) return undefined;
  for (const length of [8_000, 64_000, 256_000]) {
    const bytes = await readBytes(file, 0, length);
    const start = /^\s*\{\s*"summary"\s*:\s*(?=\{)/.exec(bytes.toString("latin1", 0, 100))?.[0].length;
    if (start === undefined) return undefined;
    const summaryEnd = recordEnd(bytes, start);
    if (summaryEnd !== undefined)
      return readThreadSummary(JSON.parse(bytes.toString("utf8", start, summaryEnd)));
  }
  return undefined;
}

async function readBytes(file: FileHandle, position: number, length: number): Promise<Buffer> {
  const { buffer, bytesRead } = await file.read(Buffer.allocUnsafe(length), 0, length, position);
  return buffer.subarray(0, bytesRead);
}

const [quote, backslash, openBrace, closeBrace] = Buffer.from('"\\{}');

/**
 * Returns the end of the JSON object that begins at `start`. In UTF-8 these bytes never occur inside another
 * character.
 */
function recordEnd(bytes: Uint8Array, start: number): number | undefined {
  let depth = 0;
  let isInText = false;
  for (let index = start; index < bytes.length; index++) {
    const byte = bytes[index];
    if (isInText) {
      if (byte === backslash) index++;
      else if (byte === quote) isInText = false;
    } else if (byte === quote) isInText = true;
    else if (byte === openBrace) depth++;
    else if (byte === closeBrace && --depth === 0) return index + 1;
  }
  return undefined;
}
