import type { Dirent } from "node:fs";
import { readdir } from "node:fs/promises";
import { join } from "node:path";

/**
 * Lists everything below a folder, without following links. Node's own recursive listing follows them, some
 * versions always, and two links to their own folder then keep it busy for ever.
 */
export async function listBelow(folder: string): Promise<readonly Dirent[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  const folders = entries.filter((entry) => entry.isDirectory());
  const inside = await Promise.all(folders.map(({ name }) => listBelow(join(folder, name))));
  return [...entries, ...inside.flat()];
}
