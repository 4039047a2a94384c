import { chmod, lstat } from "node:fs/promises";
import { toPath } from "./file-names.ts";

/**
 * Git recreates a file with default permissions, which would make a private one readable by everybody. So
 * permissions are restored, except the executable bit. Names have one character for each byte.
 */
export async function preservingPermissions(
  folder: string,
  names: readonly string[],
  rewrite: () => Promise<void>,
): Promise<void> {
  const modeOf = async (name: string) => {
    const status = await lstat(toPath(folder, name)).catch(() => undefined);
    return status?.isFile() ? status.mode & 0o777 : undefined;
  };
  const before = await Promise.all(names.map(modeOf));
  await rewrite();
  for (const [index, name] of names.entries()) {
    const [old, written] = [before[index], await modeOf(name)];
    if (old === undefined || written === undefined || old === written) continue;
    const isSameKind = (old & 0o100) === (written & 0o100);
    await chmod(toPath(folder, name), isSameKind ? old : withExecutable(old, (written & 0o100) !== 0));
  }
}

/** Whoever may read an executable file may run it. */
export const withExecutable = (mode: number, isExecutable: boolean): number =>
  isExecutable ? mode | ((mode & 0o444) >> 2) : mode & 0o666;
