import type { Readable, Writable } from "node:stream";
import { isRecord } from "../../../shared/is-record.ts";

export type Message = Readonly<Record<string, unknown>>;

/** The way to one running helper. */
export interface Transport {
  readonly input: Writable;
  readonly output: Readable;
  /** Resolves when the helper has gone, whoever ended it. */
  readonly ended: Promise<void>;
  /** Our own helpers take back a request on a line `{"cancel":7}`. */
  readonly isOwnHelper: boolean;
  /** PowerShell decodes its input with the console's code page. */
  readonly isAsciiOnly: boolean;
  /** Answers what our own helper asks in the middle of a request. */
  readonly lend?: (question: Message) => Promise<boolean>;
  close(): Promise<void>;
}

export interface FailureTexts {
  readonly stopped: string;
  readonly timedOut: string;
}

export interface RequestOptions {
  readonly timeoutMs: number;
  readonly signal?: AbortSignal;
}

export class HelperEndedError extends Error {
  /** When false, the helper has certainly done nothing of the request. */
  readonly wasWritten: boolean;

  constructor(message: string, wasWritten: boolean) {
    super(message);
    this.wasWritten = wasWritten;
  }
}

/** Requests and replies as lines of JSON, matched by id. A request ends exactly once. */
export class Connection {
  /** Resolves at the line with which our own helpers report that they are ready. */
  readonly ready: Promise<void>;
  isOpen = true;
  private readonly transport: Transport;
  private readonly texts: FailureTexts;
  private readonly pending = new Map<number, (outcome: Message | Error) => void>();

  constructor(transport: Transport, texts: FailureTexts) {
    this.transport = transport;
    this.texts = texts;
    // A write to a helper that has just died fails. Its end follows, and that fails the request.
    transport.input.on("error", () => {});
    this.ready = new Promise((resolve) =>
      readMessages(transport.output, (message) => {
        if (message.ready === true) resolve();
        else if (typeof message.id === "number") this.pending.get(message.id)?.(message);
        else if ("lend" in message) void transport.lend?.(message).then((answer) => this.write({ answer }));
      }),
    );
    void transport.ended.then(() => this.failPending());
  }

  request(id: number, body: Message, { timeoutMs, signal }: RequestOptions): Promise<Message> {
    return new Promise((resolve, reject) => {
      signal?.throwIfAborted();
      if (!this.isOpen) throw new HelperEndedError(this.texts.stopped, false);
      const finish = (settle: () => void) => {
        clearTimeout(timer);
        signal?.removeEventListener("abort", onAbort);
        this.pending.delete(id);
        settle();
      };
      const giveUp = (reason: unknown) => {
        this.cancel(id);
        finish(() => reject(reason));
      };
      const onAbort = () => giveUp(signal?.reason);
      const timer = setTimeout(() => giveUp(new Error(this.texts.timedOut)), timeoutMs);
      signal?.addEventListener("abort", onAbort);
      this.pending.set(id, (outcome) =>
        finish(() => (outcome instanceof Error ? reject(outcome) : resolve(outcome))),
      );
      this.write({ id, ...body });
    });
  }

  async close(): Promise<void> {
    for (const id of this.pending.keys()) this.cancel(id);
    this.failPending();
    await this.transport.close();
  }

  /** Without this, a request that nobody waits for would still press its keys. */
  private cancel(id: number): void {
    if (this.transport.isOwnHelper) this.write({ cancel: id });
  }

  private failPending(): void {
    this.isOpen = false;
    for (const settle of [...this.pending.values()]) settle(new HelperEndedError(this.texts.stopped, true));
  }

  private write(message: Message): void {
    const line = JSON.stringify(message);
    this.transport.input.write(`${this.transport.isAsciiOnly ? toAscii(line) : line}\n`);
  }
}

const toAscii = (json: string): string =>
  json.replace(/[\u007f-\uffff]/g, (unit) => `\\u${unit.charCodeAt(0).toString(16).padStart(4, "0")}`);

function readMessages(output: Readable, onMessage: (message: Message) => void): void {
  let unfinished = "";
  output.setEncoding("utf8").on("data", (chunk: string) => {
    const [first, ...others] = chunk.split("\n");
    const lines = [unfinished + first, ...others];
    unfinished = lines.pop() ?? "";
    for (const message of lines.map(parseLine)) if (isRecord(message)) onMessage(message);
  });
}

/** Returns undefined for other output of the host. Trimming also removes a byte-order mark. */
function parseLine(line: string): unknown {
  try {
    return JSON.parse(line.trim());
  } catch {
    return undefined;
  }
}
