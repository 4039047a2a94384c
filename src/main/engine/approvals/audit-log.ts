import { appendFile, type FileHandle, open } from "node:fs/promises";
import { join } from "node:path";
import { errorCode } from "../../../shared/errors.ts";
import type { AuditEntry, AuditLogInfo } from "../../../shared/threads/audit-log.ts";

/**
 * An append-only log of every tool call that agents wanted to make, one JSON record per line. Runs never wait
 * for it, and continue if a line can't be written.
 */
export class AuditLog {
  readonly path: string;
  private writing: Promise<void> = Promise.resolve();

  constructor(userData: string) {
    this.path = join(userData, "audit.jsonl");
  }

  append(entry: AuditEntry): void {
    const line = `${JSON.stringify(entry)}\n`;
    this.writing = this.writing.then(() => appendFile(this.path, line, { mode: 0o600 }).catch(() => {}));
  }

  async info(): Promise<AuditLogInfo> {
    const info = { path: this.path, entries: 0, bytes: 0 };
    await this.withFile(async (file) => {
      info.bytes = (await file.stat()).size;
      for await (const line of file.readLines()) if (line.trim() !== "") info.entries++;
    });
    return info;
  }

  /** The oldest first, without lines that can't be read. */
  async entries(): Promise<readonly AuditEntry[]> {
    const entries: AuditEntry[] = [];
    await this.withFile(async (file) => {
      for await (const line of file.readLines()) {
        try {
          entries.push(JSON.parse(line));
        } catch {
          // Empty, or cut off by a full disk.
        }
      }
    });
    return entries;
  }

  /** Does nothing when nothing has been logged yet. */
  private async withFile(use: (file: FileHandle) => Promise<void>): Promise<void> {
    await this.writing;
    const file = await open(this.path).catch((error: unknown) => {
      if (errorCode(error) === "ENOENT") return undefined;
      throw error;
    });
    if (!file) return;
    try {
      await use(file);
    } finally {
      await file.close();
    }
  }
}
