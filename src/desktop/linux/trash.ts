import { randomUUID } from "node:crypto";
import { cp, lstat, mkdir, realpath, rename, rm, stat, writeFile } from "node:fs/promises";
import { basename, dirname, extname, join, relative, resolve } from "node:path";
import { errorCode } from "../../shared/errors.ts";
import { exists } from "../open-targets.ts";

/**
 * Moves a file, a folder or a link itself to the trash, from where any file manager can restore it.
 * Rejects when it did not move.
 * https://specifications.freedesktop.org/trash-spec/latest/
 */
export async function trash(
  path: string,
  homeTrash: string,
  findTop: (folder: string) => Promise<string> = topFolder,
): Promise<void> {
  const name = basename(resolve(path));
  const parent = await realpath(dirname(resolve(path)));
  const entry = join(parent, name);
  await lstat(entry);

  const { trashFolder, recordedPath } = await chooseTrash(entry, homeTrash, findTop);
  const { target, info } = await reserveName(trashFolder, name, recordedPath);
  try {
    await move(entry, target);
  } catch (error) {
    // A complete copy stays restorable, even when the original could not be removed afterwards.
    if (!(await exists(target))) await rm(info, { force: true });
    throw error;
  }
}

/** Each volume has its own trash, so that nothing needs to be copied. The home trash is the fallback. */
async function chooseTrash(entry: string, homeTrash: string, findTop: (folder: string) => Promise<string>) {
  const atHome = { trashFolder: homeTrash, recordedPath: entry };
  await mkdir(homeTrash, { recursive: true, mode: 0o700 });
  if ((await stat(homeTrash)).dev === (await stat(dirname(entry))).dev) return atHome;
  const userId = process.getuid?.();
  const top = await findTop(dirname(entry));
  const trashFolder = join(top, `.Trash-${userId}`);
  const isUsable = await mkdir(trashFolder, { mode: 0o700 }).then(
    () => true,
    (error: unknown) => errorCode(error) === "EEXIST",
  );
  // On a shared volume, another user may have planted a link or a folder there.
  const found = isUsable ? await lstat(trashFolder) : undefined;
  if (!found?.isDirectory() || found.uid !== userId) return atHome;
  return { trashFolder, recordedPath: relative(top, entry) };
}

/** Returns the mount point of the folder's volume. */
export async function topFolder(folder: string): Promise<string> {
  const above = dirname(folder);
  if ((await stat(above)).dev !== (await stat(folder)).dev || above === folder) return folder;
  return topFolder(above);
}

/** The info file is created first and exclusively, so that no older entry is overwritten. */
async function reserveName(trashFolder: string, name: string, recordedPath: string) {
  await mkdir(join(trashFolder, "files"), { recursive: true, mode: 0o700 });
  await mkdir(join(trashFolder, "info"), { recursive: true, mode: 0o700 });
  // The record's name is longer than the entry's, and names have a limit.
  const extension = extname(name).slice(0, 20);
  const stem = Buffer.from(basename(name, extension)).subarray(0, 150).toString();
  const now = new Date();
  const localTime = new Date(now.getTime() - now.getTimezoneOffset() * 60_000).toISOString().slice(0, 19);
  const escapedPath = recordedPath.split("/").map(encodeURIComponent).join("/");
  const record = `[Trash Info]\nPath=${escapedPath}\nDeletionDate=${localTime}\n`;

  for (let chosen = stem + extension; ; chosen = `${stem}.${randomUUID().slice(0, 8)}${extension}`) {
    const [target, info] = [
      join(trashFolder, "files", chosen),
      join(trashFolder, "info", `${chosen}.trashinfo`),
    ];
    if (await exists(target)) continue;
    try {
      await writeFile(info, record, { flag: "wx", mode: 0o600 });
      return { target, info };
    } catch (error) {
      if (errorCode(error) !== "EEXIST") throw error;
    }
  }
}

async function move(from: string, to: string): Promise<void> {
  try {
    return await rename(from, to);
  } catch (error) {
    if (errorCode(error) !== "EXDEV") throw error;
  }
  try {
    await cp(from, to, { recursive: true, preserveTimestamps: true, verbatimSymlinks: true });
  } catch (error) {
    await rm(to, { recursive: true, force: true });
    throw error;
  }
  await rm(from, { recursive: true });
}
