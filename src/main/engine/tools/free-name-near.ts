import { lstat } from "node:fs/promises";
import { basename } from "node:path";

const maxNumber = 9_999;

/** Whether the name exists, even as a broken link. */
export const isTaken = async (path: string): Promise<boolean> =>
  (await lstat(path).catch(() => undefined)) !== undefined;

/** The path itself, or the first one beside it that is free: "a (2).txt", "a (3).txt". */
export async function freeNameNear(path: string, exists = isTaken): Promise<string> {
  if (!(await exists(path))) return path;
  const extension = nameExtension(path);
  const stem = path.slice(0, path.length - extension.length);
  for (let number = 2; number <= maxNumber; number++) {
    const name = `${stem} (${number})${extension}`;
    if (!(await exists(name))) return name;
  }
  throw new Error(`no free name next to ${path}`);
}

/** The extension with its dot. A name such as ".profile" has none. */
function nameExtension(path: string): string {
  const name = basename(path);
  const dot = name.lastIndexOf(".");
  return dot > 0 ? name.slice(dot) : "";
}
