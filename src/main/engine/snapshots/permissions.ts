import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { writeFileAtomic } from "../../../shared/node/write-file.ts";

/*
 * Git stores only the executable bit. A private file must be private again when it is restored after a
 * deletion.
 */

type Permissions = ReadonlyMap<string, number>;

const fileIn = (gitDir: string) => join(gitDir, "permissions.json");

/** By file name: the permissions of those files that others can't read or the owner can't write. */
export async function readPermissions(gitDir: string): Promise<Permissions> {
  const text = await readFile(fileIn(gitDir), "utf8").catch(() => "[]");
  return new Map(JSON.parse(text) as [string, number][]);
}

interface FoundFile {
  readonly name: string;
  readonly mode: number | undefined;
}

/** A file that is gone keeps its entry. */
export async function recordPermissions(gitDir: string, files: readonly FoundFile[]): Promise<void> {
  const known = await readPermissions(gitDir);
  // Usually there is nothing to note, and comparing tens of thousands of names would take a while.
  if (known.size === 0 && !files.some(isRestricted)) return;
  const next = new Map(known);
  for (const file of files) {
    if (file.mode === undefined) continue;
    if (isRestricted(file)) next.set(file.name, file.mode & 0o777);
    else next.delete(file.name);
  }
  const isSame = next.size === known.size && [...next].every(([name, mode]) => known.get(name) === mode);
  if (!isSame) await writeFileAtomic(fileIn(gitDir), JSON.stringify([...next]));
}

/** Adds those of another folder's files. */
export async function joinPermissions(from: string, to: string): Promise<void> {
  const [theirs, own] = await Promise.all([readPermissions(from), readPermissions(to)]);
  if (theirs.size > 0) await writeFileAtomic(fileIn(to), JSON.stringify([...new Map([...theirs, ...own])]));
}

const isRestricted = ({ mode }: FoundFile): boolean => mode !== undefined && (mode & 0o644) !== 0o644;
