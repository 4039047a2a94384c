import { constants } from "node:fs";
import { mkdir, open, readFile } from "node:fs/promises";
import { dirname } from "node:path";
import { errorCode } from "../shared/errors.ts";
import { exists } from "../shared/node/exists.ts";
import { createYielder } from "../shared/node/pause.ts";
import type { HistoryMessage } from "./history.ts";

/** A line of a session's file. The kind comes first, so that a line can be skipped without parsing it. */
export type LogEntry =
  | { readonly kind: "run"; readonly count: number; readonly checkpoint?: string }
  | { readonly kind: "message"; readonly message: HistoryMessage }
  /** A compacted history that replaces all earlier entries. */
  | { readonly kind: "compacted"; readonly messages: readonly HistoryMessage[] };

/** Persists a session's history as an append-only log. */
export class HistoryLog {
  private unwritten: Buffer[] = [];
  private size = 0;
  private lastWrite: Promise<void> = Promise.resolve();

  private readonly path: string;
  private readonly history: () => readonly HistoryMessage[];

  /** `history` returns all messages so far, in case somebody deletes the file. */
  constructor(path: string, history: () => readonly HistoryMessage[]) {
    this.path = path;
    this.history = history;
  }

  /** Whether the file holds everything that was appended. */
  get isWritten(): boolean {
    return this.unwritten.length === 0;
  }

  read(): Promise<LoggedHistory | undefined> {
    return readHistoryLog(this.path);
  }

  /** Entries that failed to be written are retried, in order, with the next append. */
  append(...entries: readonly LogEntry[]): Promise<void> {
    for (const entry of entries) this.unwritten.push(Buffer.from(`${JSON.stringify(entry)}\n`));
    const write = () => this.write();
    this.lastWrite = this.lastWrite.then(write, write);
    return this.lastWrite;
  }

  private async write(): Promise<void> {
    if (this.unwritten.length === 0) return;
    if (this.size > 0 && !(await exists(this.path))) this.startAnew();
    const lines = this.unwritten.length;
    const text = Buffer.concat(this.unwritten);
    if (this.size === 0) await mkdir(dirname(this.path), { recursive: true, mode: 0o700 });
    const file = await open(this.path, constants.O_WRONLY | constants.O_CREAT, 0o600);
    try {
      for (let written = 0; written < text.length; ) {
        const part = await file.write(text, written, text.length - written, this.size + written);
        written += part.bytesWritten;
      }
    } finally {
      await file.close();
    }
    this.size += text.length;
    this.unwritten = this.unwritten.slice(lines);
  }

  private startAnew(): void {
    const later = this.unwritten.filter((line) => startsWith(line, "message")).length;
    const messages = this.history();
    const entry: LogEntry = { kind: "compacted", messages: messages.slice(0, messages.length - later) };
    this.unwritten.unshift(Buffer.from(`${JSON.stringify(entry)}\n`));
    this.size = 0;
  }
}

export interface LoggedHistory {
  readonly messages: readonly HistoryMessage[];
  /** The checkpoint of the run at which reading stopped. */
  readonly checkpoint?: string;
}

/**
 * Returns the history at the end of the file, or before one of its runs; undefined if there is no such file
 * or run.
 */
export async function readHistoryLog(path: string, beforeRun?: number): Promise<LoggedHistory | undefined> {
  const content = await readFile(path).catch((error: unknown) => {
    if (errorCode(error) === "ENOENT") return undefined;
    throw error;
  });
  if (!content) return undefined;
  let lines: Buffer[] = [];
  for (const line of completeLines(content)) {
    if (startsWith(line, "run")) {
      const run = JSON.parse(line.toString()) as LogEntry & { kind: "run" };
      if (run.count === beforeRun)
        return { messages: await parseMessages(lines), checkpoint: run.checkpoint };
    } else if (startsWith(line, "compacted")) lines = [line];
    else lines.push(line);
  }
  return beforeRun === undefined ? { messages: await parseMessages(lines) } : undefined;
}

/** Skips a last line that a crash left incomplete. */
function* completeLines(content: Buffer): Generator<Buffer> {
  let start = 0;
  for (let end = content.indexOf("\n"); end >= 0; end = content.indexOf("\n", start)) {
    yield content.subarray(start, end);
    start = end + 1;
  }
}

function startsWith(line: Buffer, kind: LogEntry["kind"]): boolean {
  const start = `{"kind":"${kind}"`;
  return line.toString("latin1", 0, start.length) === start;
}

async function parseMessages(lines: readonly Buffer[]): Promise<HistoryMessage[]> {
  const messages: HistoryMessage[] = [];
  const pause = createYielder();
  for (const line of lines) {
    const entry = JSON.parse(line.toString()) as Exclude<LogEntry, { kind: "run" }>;
    if (entry.kind === "message") messages.push(entry.message);
    else messages.push(...entry.messages);
    await pause();
  }
  return messages;
}
