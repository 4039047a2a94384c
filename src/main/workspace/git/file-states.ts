import { lstat } from "node:fs/promises";

/** Paths, each with a fingerprint that changes when the file does. */
export type FileStates = ReadonlyMap<string, string>;

export const missing = "missing";

export async function readFileStates(paths: readonly string[]): Promise<FileStates> {
  return new Map(await Promise.all(paths.map(async (path) => [path, await readState(path)] as const)));
}

export async function areUnchanged(states: FileStates): Promise<boolean> {
  const now = await readFileStates([...states.keys()]);
  return [...states].every(([path, state]) => now.get(path) === state);
}

async function readState(path: string): Promise<string> {
  const status = await lstat(path, { bigint: true }).catch(() => undefined);
  if (!status) return missing;
  // A folder's times change with its content; only its identity matters here.
  return status.isDirectory()
    ? `folder ${status.ino}`
    : `${status.ino} ${status.mtimeNs} ${status.ctimeNs} ${status.size}`;
}
