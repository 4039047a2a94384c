import { randomUUID } from "node:crypto";
import { chmod, mkdir } from "node:fs/promises";
import { join } from "node:path";

/** The folders below the application's data folder. Each is made when it is asked for, for the person alone. */
export interface DataFolders {
  userDataDir(): string;
  userDataSubfolder(...parts: readonly string[]): Promise<string>;
  threadsFolder(): Promise<string>;
  snapshotsDir(): Promise<string>;
  screensDir(): Promise<string>;
  engineDir(): Promise<string>;
  scratchDir(): Promise<string>;
  sshDir(): Promise<string>;
  worktreesDir(): Promise<string>;
  /** Where a task without a project works. */
  newScratchFolder(): Promise<string>;
}

export function createDataFolders(userData: string): DataFolders {
  const madePrivate = new Set<string>();

  async function userDataSubfolder(...parts: readonly string[]): Promise<string> {
    const folder = join(userData, ...parts);
    await mkdir(folder, { recursive: true, mode: 0o700 });
    if (parts.length > 0 && !madePrivate.has(folder)) {
      madePrivate.add(folder);
      // A folder that somebody else owns is used as it is.
      await chmod(folder, 0o700).catch(() => {});
    }
    return folder;
  }

  return {
    userDataDir: () => userData,
    userDataSubfolder,
    threadsFolder: () => userDataSubfolder("threads"),
    snapshotsDir: () => userDataSubfolder("snapshots"),
    screensDir: () => userDataSubfolder("screens"),
    engineDir: () => userDataSubfolder("engine"),
    scratchDir: () => userDataSubfolder("scratch"),
    sshDir: () => userDataSubfolder("ssh"),
    worktreesDir: () => userDataSubfolder("worktrees"),
    newScratchFolder: () => {
      const date = new Date().toISOString().slice(0, 10);
      return userDataSubfolder("scratch", `scratch-${date}-${randomUUID().slice(0, 6)}`);
    },
  };
}
