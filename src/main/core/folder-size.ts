import { lstat, readdir } from "node:fs/promises";
import { join } from "node:path";

/**
 * The size in bytes of a folder and its content. Links are not followed; missing or unreadable entries count
 * as 0.
 */
export async function folderSize(folder: string): Promise<number> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const sizes = await Promise.all(
    entries.map((entry) => {
      const path = join(folder, entry.name);
      if (entry.isDirectory()) return folderSize(path);
      return entry.isFile() ? fileSize(path) : 0;
    }),
  );
  return sizes.reduce((total, size) => total + size, 0);
}

export const fileSize = (path: string): Promise<number> =>
  lstat(path).then(
    ({ size }) => size,
    () => 0,
  );
