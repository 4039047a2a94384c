import { appendFile, mkdir, rename, stat } from "node:fs/promises";
import { dirname, join } from "node:path";
import { format } from "node:util";
import { redactSecrets } from "../../shared/redact-secrets.ts";

const maxFileBytes = 512 * 1024;
const maxEntryLength = 8_000;
const maxWaitingEntries = 100;

/** "errors.log" in the logs folder. A full file becomes "errors.1.log", which replaces the one before. */
export class ErrorLog {
  /** Values that are masked whatever they look like. */
  private readonly secretSources: (() => string | null)[] = [];
  private readonly path: string;
  private writing: Promise<void> = Promise.resolve();
  private waitingEntries = 0;

  constructor(logsFolder: string) {
    this.path = join(logsFolder, "errors.log");
  }

  /** Every service reports unexpected errors with `console.error`, and nobody sees a desktop application's console. */
  followConsole(): void {
    const print = console.error;
    console.error = (...details: unknown[]) => {
      print(...details);
      this.add(format(...details));
    };
  }

  mask(secret: () => string | null): void {
    this.secretSources.push(secret);
  }

  add(text: string): void {
    // An error in a loop must not fill the memory.
    if (this.waitingEntries >= maxWaitingEntries) return;
    this.waitingEntries++;
    const secrets = this.secretSources.flatMap((source) => source() || []);
    const masked = secrets.reduce((rest, secret) => rest.replaceAll(secret, "…"), text);
    // Cut generously first: redacting takes time, and half a key at the very end is cut off afterwards.
    const entry = redactSecrets(masked.slice(0, 2 * maxEntryLength)).slice(0, maxEntryLength);
    const line = `${new Date().toISOString()} ${entry}\n`;
    this.writing = this.writing
      .then(() => this.append(line))
      // There is nowhere left to report that the log itself can't be written.
      .catch(() => {})
      .finally(() => this.waitingEntries--);
  }

  flush(): Promise<void> {
    return this.writing;
  }

  private async append(line: string): Promise<void> {
    await mkdir(dirname(this.path), { recursive: true, mode: 0o700 });
    await appendFile(this.path, line, { mode: 0o600 });
    if ((await stat(this.path)).size > maxFileBytes)
      await rename(this.path, this.path.replace(/log$/, "1.log"));
  }
}
