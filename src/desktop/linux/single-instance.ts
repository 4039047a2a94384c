import { createHash, randomUUID } from "node:crypto";
import { once } from "node:events";
import { link, mkdir, readdir, rm, stat } from "node:fs/promises";
import { connect, createServer, type Socket } from "node:net";
import { homedir } from "node:os";
import { join } from "node:path";
import { errorCode } from "../../shared/errors.ts";
import { realPathAllowingMissing } from "../../shared/node/paths.ts";

export interface InstanceClaim {
  readonly name: string;
  /** The folder that only one running application may use. It need not exist yet, and nothing is written there. */
  readonly userData: string;
  readonly env: NodeJS.ProcessEnv;
  /**
   * The application was started again, and that start ends now. Answers false when this one is on its
   * way out: then the new one waits for its end and takes its place.
   */
  onSecondStart(): boolean;
}

export interface SingleInstance {
  /** Lets another start be the first. The end of the process does the same. */
  dispose(): void;
}

/**
 * Answers none when another running application has the folder; that one has then been told.
 *
 * The lock is a socket that its holder listens on: the system answers for a holder that lives, however
 * busy, and refuses for one that has ended, however it ended. Locks are numbered. The highest one
 * counts and is never removed, only followed by the next, and of several starts at the same moment
 * one alone can create that.
 */
export async function claimSingleInstance(claim: InstanceClaim): Promise<SingleInstance | undefined> {
  const folder = await privateFolder(claim);
  const userData = await realPathAllowingMissing(claim.userData);
  const key = createHash("sha256").update(userData).digest("hex").slice(0, 16);

  // It listens before it becomes the lock, or another start could take it for a dead one.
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
  // A start that was slow may have created a number that had long been followed and removed.
  const outdated = numbers.filter((other) => other < Math.max(...numbers));
  for (const other of outdated) await rm(join(folder, `${key}.${other}`), { force: true });
  return !outdated.includes(number);
}

async function lockNumbers(folder: string, key: string): Promise<number[]> {
  const names = await readdir(folder);
  return names.filter((name) => name.startsWith(`${key}.`)).map((name) => Number(name.slice(key.length + 1)));
}

/** Answers "changed" when the lock has to be looked at again. */
function notifyRunningInstance(path: string): Promise<"told" | "ended" | "changed"> {
  return new Promise((resolve) => {
    const socket = connect(path);
    // A holder that neither answers nor ends still has the folder.
    socket.setTimeout(10_000, () => socket.destroy(new Error("no answer")));
    socket.on("data", () => resolve("told"));
    socket.on("end", () => resolve("changed"));
    socket.on("error", (error: unknown) => {
      if (errorCode(error) === "ECONNREFUSED") resolve("ended");
      else resolve(errorCode(error) === "ENOENT" || errorCode(error) === "ECONNRESET" ? "changed" : "told");
    });
  });
}

async function listen(path: string, onSecondStart: () => boolean): Promise<SingleInstance> {
  const waiting = new Set<Socket>();
  const server = createServer((socket) => {
    socket.on("error", () => {});
    if (onSecondStart()) {
      socket.end("told");
    } else {
      waiting.add(socket.unref());
    }
  });
  server.unref().listen(path);
  await once(server, "listening");
  return {
    dispose() {
      server.close();
      for (const socket of waiting) socket.destroy();
    },
  };
}

/** A folder for sockets that is the same for every start, whatever it was started from, and closed to others. */
async function privateFolder({ name, env }: InstanceClaim): Promise<string> {
  const userId = process.getuid?.();
  for (const base of [env.XDG_RUNTIME_DIR, `/run/user/${userId}`]) {
    // After a change of user the variable may still name somebody else's folder.
    if (!base || (await stat(base).catch(() => undefined))?.uid !== userId) continue;
    return makePrivate(join(base, name));
  }
  return makePrivate(join(homedir(), ".cache", name, "run"));
}

async function makePrivate(folder: string): Promise<string> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  return folder;
}
