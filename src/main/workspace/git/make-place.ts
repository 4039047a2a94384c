import { randomUUID } from "node:crypto";
import { lstat, rename, rmdir } from "node:fs/promises";
import { basename, join } from "node:path";
import { foldersAbove, toPath, toText } from "./file-names.ts";

type Trash = (path: string) => Promise<void>;
type Present = { has(name: string): boolean };

/** With this, an existing file at the path is an obstacle too. */
export const nothingHeld: Present = { has: () => false };

/**
 * Finds what occupies the path of a file or of one of its folders. An existing file is an obstacle only if no
 * snapshot holds it.
 */
export async function findObstacle(
  folder: string,
  name: string,
  present: Present,
): Promise<string | undefined> {
  for (const place of [...foldersAbove(name), name]) {
    const status = await lstat(toPath(folder, place)).catch(() => undefined);
    if (!status) return undefined;
    const isInOrder = place === name ? !status.isDirectory() && present.has(name) : status.isDirectory();
    if (!isInOrder) return place;
  }
  return undefined;
}

export async function makePlace(folder: string, name: string, present: Present, trash: Trash): Promise<void> {
  const obstacle = await findObstacle(folder, name, present);
  if (!obstacle) return;
  // An empty folder can be removed without losing anything.
  const isGone = await rmdir(toPath(folder, obstacle)).then(
    () => true,
    () => false,
  );
  if (!isGone) await moveAway(folder, obstacle, trash);
}

export async function moveAway(folder: string, name: string, trash: Trash): Promise<void> {
  const path = toPath(folder, name);
  if (typeof path === "string") return trash(path);
  // The trash accepts only names that are valid text.
  const renamed = join(folder, `${randomUUID()}-${basename(toText(name))}`);
  await rename(path, renamed);
  await trash(renamed);
}

/** Those that aren't empty stay. */
export async function removeEmptyFolders(folder: string, names: readonly string[]): Promise<void> {
  // Longest names first, so that children go before their parents.
  const folders = [...new Set(names)].sort((one, other) => other.length - one.length);
  for (const name of folders) await rmdir(toPath(folder, name)).catch(() => {});
}
