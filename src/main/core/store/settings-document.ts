import { link, mkdir, rename } from "node:fs/promises";
import { join } from "node:path";
import { isRecord } from "../../../shared/is-record.ts";
import { readJson } from "../../../shared/node/read-json.ts";
import { removeUnfinishedWrites, writeFileAtomic } from "../../../shared/node/write-file.ts";
import type { SettingsFile } from "../../../shared/settings/settings-file.ts";
import { LatestWrites } from "./latest-writes.ts";
import { readSettings } from "./read-settings.ts";

/** The settings file. Everything that a person sets goes through here. */
export interface SettingsDocument {
  /** The current settings. The record is replaced, never changed in place. */
  readonly current: SettingsFile;
  /** Takes effect at once. Resolves when it is on disk, and rejects if it can't be written. */
  change(fields: Partial<SettingsFile>): Promise<void>;
  save(): Promise<void>;
}

export interface SettingsDocumentReports {
  /** The file was damaged, and is now at this path. */
  onUnreadable(keptAs: string): void;
  /** Called after each write, with the error if it has failed. */
  onWritten(error?: unknown): void;
}

/** After a failed write, as on a full disk, the next attempt comes after this time at the latest. */
const retryMs = 5_000;

export async function openSettingsDocument(
  userData: string,
  defaultGatewayUrl: string,
  { onUnreadable, onWritten }: SettingsDocumentReports,
): Promise<SettingsDocument> {
  await removeUnfinishedWrites(userData);
  const path = join(userData, "settings.json");
  let retry: NodeJS.Timeout | undefined;
  const writes = new LatestWrites(async (file: string, content: string) => {
    clearTimeout(retry);
    try {
      await mkdir(userData, { recursive: true, mode: 0o700 });
      await writeFileAtomic(file, content);
    } catch (error) {
      // A further failure is reported like this one.
      retry = setTimeout(() => void save().catch(() => {}), retryMs).unref();
      onWritten(error);
      throw error;
    }
    onWritten();
  });
  let current = readSettings(await readStoredSettings(path, onUnreadable), defaultGatewayUrl);
  const save = () => writes.write(path, () => JSON.stringify(current, null, 2));
  return {
    get current() {
      return current;
    },
    change(fields) {
      current = { ...current, ...fields };
      return save();
    },
    save,
  };
}

async function readStoredSettings(path: string, onUnreadable: (keptAs: string) => void): Promise<unknown> {
  try {
    const stored = await readJson(path);
    if (isRecord(stored)) return stored;
  } catch (error) {
    const { code, name } = error as NodeJS.ErrnoException;
    if (code === "ENOENT") return undefined;
    // The error's message is not logged, because it can quote the file's content.
    console.error(`The settings file can't be read: ${code ?? name}`);
  }
  onUnreadable(await moveToBackup(path));
  return undefined;
}

/** Backs the file up under a dated name, since the next change will replace it. Returns the backup's path. */
async function moveToBackup(path: string): Promise<string> {
  const time = new Date().toISOString().replaceAll(":", "-");
  const keptAs = path.replace(/\.json$/, `-unreadable-${time}.json`);
  try {
    // A hard link needs no read permission, but not every file system has them.
    await link(path, keptAs).catch(() => rename(path, keptAs));
    console.error(`It is kept as ${keptAs}`);
    return keptAs;
  } catch (error) {
    console.error("It can't be kept under another name either:", error);
    return path;
  }
}
