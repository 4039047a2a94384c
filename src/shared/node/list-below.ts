import { readdir } from "node:fs/promises";
import { join } from "node:path";

/**
 * Returns the relative paths of everything below a folder, without following links. Node's own recursive listing
 * follows them, some versions always, and two links to their own folder then keep it busy for ever.
 */
export async function listBelow(folder: string): Promise<readonly string[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  const paths = entries.map(async (entry) => {
    const inside = entry.isDirectory() ? await listBelow(join(folder, entry.name)) : [];
    return [entry.name, ...inside.map((path) => join(entry.name, path))];
  });
  return (await Promise.all(paths)).flat();
}
