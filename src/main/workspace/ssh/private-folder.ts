import { chmod, lstat, mkdir, mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { errorCode } from "../../../shared/errors.ts";

/** Where ssh keeps the sockets of shared connections; their addresses must be short. */
export const usualControlFolder = join(
  process.platform === "win32" ? tmpdir() : "/tmp",
  `tavrino-ssh-${process.getuid?.() ?? "u"}`,
);

/**
 * Returns the folder if only this user can have written to it, or else a fresh one: in a shared temporary
 * folder anyone could have created it first.
 */
export async function privateFolder(path: string): Promise<string> {
  await mkdir(path, { recursive: true, mode: 0o700 }).catch(ignoreExisting);
  const status = await lstat(path);
  const isOurs = status.isDirectory() && status.uid === (process.getuid?.() ?? status.uid);
  const isOpenToOthers = process.platform !== "win32" && (status.mode & 0o022) !== 0;
  if (!isOurs || isOpenToOthers) return mkdtemp(`${path}-`);
  if ((status.mode & 0o077) !== 0) await chmod(path, 0o700);
  return path;
}

function ignoreExisting(error: unknown): void {
  if (errorCode(error) !== "EEXIST") throw error;
}
