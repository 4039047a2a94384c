import { lstat, readFile } from "node:fs/promises";

const maxBytes = 512_000;

/**
 * Reads a small text file of the project; undefined if there is none. Links are skipped, as they could lead
 * to any of the person's files, and so are pipes, which might never end.
 */
export async function readOwnText(path: string): Promise<string | undefined> {
  try {
    const status = await lstat(path);
    return status.isFile() && status.size <= maxBytes ? await readFile(path, "utf8") : undefined;
  } catch {
    return undefined;
  }
}
