import { lstat, readFile } from "node:fs/promises";

const maxBytes = 512_000;

/**
 * A small text file that a project brings along, or nothing. A link does not count, as it could lead to any file of
 * the person, nor does a pipe, which might never end.
 */
export async function readOwnText(path: string): Promise<string | undefined> {
  try {
    const status = await lstat(path);
    return status.isFile() && status.size <= maxBytes ? await readFile(path, "utf8") : undefined;
  } catch {
    return undefined;
  }
}
