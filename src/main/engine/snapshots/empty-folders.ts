import type { Dirent } from "node:fs";
import { readdir } from "node:fs/promises";
import { toNames, toPath } from "../../workspace/git/file-names.ts";
import type { SnapshotStore } from "./snapshot-store.ts";

/** With more than this, a snapshot names none. */
const mostFolders = 500;

/**
 * The folders without any file, which git leaves out of its trees. Call it when the store's index holds all
 * files.
 */
export async function listEmptyFolders(store: SnapshotStore): Promise<readonly string[]> {
  const list = ["ls-files", "--others", "--directory", "--exclude-standard", "-z"];
  const found: string[] = [];
  for (const name of toNames(await store.git(list))) {
    const folders = name.endsWith("/") && (await listIfEmpty(store.folder, name.slice(0, -1)));
    if (folders) found.push(...folders);
    if (found.length > mostFolders) return [];
  }
  return found;
}

/** The folder and all below it; undefined if there is a file in any of them, such as an ignored one. */
async function listIfEmpty(top: string, name: string): Promise<readonly string[] | undefined> {
  const options = { encoding: "buffer", withFileTypes: true } as const;
  const entries: readonly Dirent<Buffer>[] | undefined = await readdir(toPath(top, name), options).catch(
    () => undefined,
  );
  if (!entries?.every((entry) => entry.isDirectory())) return undefined;
  const found = [name];
  for (const entry of entries) {
    const below = await listIfEmpty(top, `${name}/${entry.name.toString("latin1")}`);
    if (!below || found.length > mostFolders) return undefined;
    found.push(...below);
  }
  return found;
}
