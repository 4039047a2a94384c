import { randomUUID } from "node:crypto";
import { readdir, rm } from "node:fs/promises";
import { join } from "node:path";
import { errorCode } from "../shared/errors.ts";
import { exists } from "../shared/node/exists.ts";
import { type LoggedHistory, readHistoryLog } from "./history-log.ts";

const ending = ".jsonl";

/** The id of a session says where it is kept: OWNER/NAME, or only NAME when nobody owns it. */
export const newSessionId = (owner?: string): string =>
  owner === undefined ? randomUUID() : `${toName(owner)}/${randomUUID()}`;

export const ownerOf = (sessionId: string): string | undefined => /^(.+)\//.exec(sessionId)?.[1];

const toName = (owner: string): string => owner.replace(/[^\w-]/g, "_");

/** The histories of all sessions, with a folder for each owner. */
export class SessionFiles {
  private readonly folder: string;

  constructor(folder: string) {
    this.folder = folder;
  }

  pathOf(sessionId: string): string {
    return join(this.folder, `${sessionId}${ending}`);
  }

  has(sessionId: string): Promise<boolean> {
    return exists(this.pathOf(sessionId));
  }

  /** The id comes from a stored record and is used as a file name, so it is validated. */
  async read(sessionId: string, beforeRun?: number): Promise<LoggedHistory | undefined> {
    const isId = /^[\w-]+(\/[\w-]+)?$/.test(sessionId);
    return isId ? readHistoryLog(this.pathOf(sessionId), beforeRun) : undefined;
  }

  /** Returns undefined if the owner has no folder. */
  async folderOf(owner: string): Promise<string | undefined> {
    return (await this.idsOf(owner)).length > 0 ? join(this.folder, toName(owner)) : undefined;
  }

  async forget(owner: string, isForgotten: (sessionId: string) => boolean): Promise<void> {
    const forgotten = (await this.idsOf(owner)).filter(isForgotten);
    await Promise.all(forgotten.map((sessionId) => rm(this.pathOf(sessionId), { force: true })));
  }

  private async idsOf(owner: string): Promise<readonly string[]> {
    const name = toName(owner);
    const files = await readdir(join(this.folder, name)).catch((error: unknown) => {
      if (errorCode(error) === "ENOENT") return [];
      throw error;
    });
    return files
      .filter((file) => file.endsWith(ending))
      .map((file) => `${name}/${file.slice(0, -ending.length)}`);
  }
}
