import { readdir, readFile } from "node:fs/promises";

/** The memory of a process and its descendants, in megabytes. Shared memory counts once. */
export async function processMemory(processId: number): Promise<number> {
  const ids = (await readdir("/proc")).filter((name) => /^\d+$/.test(name)).map(Number);
  const parents = new Map(await Promise.all(ids.map(async (id) => [id, await parentOf(id)] as const)));
  const isInTree = (id: number | undefined): boolean =>
    id !== undefined && (id === processId || isInTree(parents.get(id)));
  const sizes = await Promise.all(ids.filter(isInTree).map(proportionalKilobytes));
  return sizes.reduce((sum, size) => sum + size, 0) / 1024;
}

async function parentOf(id: number): Promise<number | undefined> {
  // The name before it may hold anything, brackets and blanks included.
  const stat = await readFile(`/proc/${id}/stat`, "latin1").catch(() => "");
  return Number(/^.*\) \S (\d+)/s.exec(stat)?.[1]) || undefined;
}

async function proportionalKilobytes(id: number): Promise<number> {
  const rollup = await readFile(`/proc/${id}/smaps_rollup`, "latin1").catch(() => "");
  return Number(/^Pss: +(\d+)/m.exec(rollup)?.[1] ?? 0);
}
