import { readFile, realpath, stat } from "node:fs/promises";
import { dirname } from "node:path";
import { isInside } from "../../../shared/node/paths.ts";

const maxBytes = 512_000;

/**
 * Reads a small text file at the project's top; undefined if there is none. Links that lead out of the project are
 * skipped, as they could lead to any of the person's files, and so are pipes, which might never end.
 */
export async function readOwnText(path: string): Promise<string | undefined> {
  try {
    const [folder, file] = await Promise.all([realpath(dirname(path)), realpath(path)]);
    if (!isInside(folder, file)) return undefined;
    const status = await stat(file);
    return status.isFile() && status.size <= maxBytes ? await readFile(file, "utf8") : undefined;
  } catch {
    return undefined;
  }
}
