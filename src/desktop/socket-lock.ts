import { createHash, randomUUID } from "node:crypto";
import { link, mkdir, readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { errorCode } from "../shared/errors.ts";
import { realPathAllowingMissing } from "../shared/node/paths.ts";
import type { InstanceClaim, SingleInstance } from "./operating-system.ts";
import { listen, notifyRunningInstance } from "./second-start.ts";

/**
 * The single-instance lock of Linux and macOS. `folder` holds the sockets, and is closed to other users.
 *
 * The lock is a socket that its holder listens on: connecting succeeds while the holder lives, however busy,
 * and fails once it has ended, however it ended. Locks are numbered. The highest one counts and is never
 * removed, only superseded by the next, which only one of several simultaneous instances can create.
 */
export async function claimSocketLock(
  folder: string,
  claim: InstanceClaim,
): Promise<SingleInstance | undefined> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const userData = await realPathAllowingMissing(claim.userData);
  const key = createHash("sha256").update(userData).digest("hex").slice(0, 16);

  // Listen before the socket becomes the lock, or another instance could take it for stale.
  const ownPath = join(folder, `new-${randomUUID()}`);
  const instance = await listen(ownPath, claim.onSecondStart);
  try {
    while (true) {
      const last = Math.max(0, ...(await lockNumbers(folder, key)));
      const holder = last === 0 ? "ended" : await notifyRunningInstance(join(folder, `${key}.${last}`));
      if (holder === "told") break;
      if (holder === "ended" && (await takeLock(folder, key, last + 1, ownPath))) return instance;
    }
  } finally {
    await rm(ownPath, { force: true });
  }
  instance.dispose();
  return undefined;
}

async function takeLock(folder: string, key: string, number: number, ownPath: string): Promise<boolean> {
  try {
    await link(ownPath, join(folder, `${key}.${number}`));
  } catch (error) {
    if (errorCode(error) === "EEXIST") return false;
    throw error;
  }
  const numbers = await lockNumbers(folder, key);
  // A slow instance may have created a number that was long superseded and removed.
  const outdated = numbers.filter((other) => other < Math.max(...numbers));
  for (const other of outdated) await rm(join(folder, `${key}.${other}`), { force: true });
  return !outdated.includes(number);
}

async function lockNumbers(folder: string, key: string): Promise<number[]> {
  const names = await readdir(folder);
  return names.filter((name) => name.startsWith(`${key}.`)).map((name) => Number(name.slice(key.length + 1)));
}
