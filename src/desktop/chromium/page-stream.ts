import { randomUUID } from "node:crypto";
import { type DevToolsSession, ignoreRefusal } from "./devtools-pipe.ts";
import { markValue } from "./message-format.ts";
import type { Packed, ToPage } from "./page-messages.ts";

/** From this size on a message travels as a file that the page loads: four times faster than as a command. */
const largeBytes = 128 * 1024;
const maxUnderWay = 4;
/** A page that is this far behind has stopped answering. It starts afresh when it comes back. */
const maxWaitingBytes = 64 * 1024 * 1024;

/** A message in the form in which it is sent, made once for all windows. */
export class PreparedMessage {
  readonly text: string;
  /** Whether something in the page may wait for it. */
  readonly isAnswer: boolean;
  private ownBytes: Buffer | undefined;

  constructor(message: ToPage) {
    this.text = JSON.stringify(message);
    this.isAnswer = message.kind === "answer" || message.kind === "failure";
  }

  get bytes(): Buffer {
    this.ownBytes ??= Buffer.from(this.text);
    return this.ownBytes;
  }
}

export function pack(value: unknown): Packed {
  const marked = markValue(value, (bytes) => Buffer.from(bytes).toString("base64"));
  return { value: marked, isMarked: marked !== value };
}

export interface PageStreamOptions {
  readonly session: DevToolsSession;
  /** The name of the page's `PageReceiver`. */
  readonly receiver: string;
  /** Messages that the page may load, by the last part of their address. */
  readonly files: Map<string, Buffer>;
  /** Before this address stands the page's origin. */
  readonly fileFolder: string;
  /** The page answers again, but has missed messages. */
  onMissed(): void;
}

interface Queued {
  readonly message: PreparedMessage;
  readonly key: string | undefined;
}

/** Everything that one page is told, in order. */
export class PageStream {
  private readonly options: PageStreamOptions;
  private queue: Queued[] = [];
  private waitingBytes = 0;
  private hasMissed = false;
  private underWay = 0;
  private isLoading = false;
  private contextId: string | undefined;

  constructor(options: PageStreamOptions) {
    this.options = options;
  }

  /** A new document begins. What was meant for the former one is dropped. */
  open(contextId: string): void {
    this.close();
    this.contextId = contextId;
  }

  close(): void {
    this.contextId = undefined;
    this.queue = [];
    this.waitingBytes = 0;
    this.hasMissed = false;
    this.underWay = 0;
    this.isLoading = false;
  }

  isOpenFor(contextId: string): boolean {
    return this.contextId === contextId;
  }

  /** A message that still waits and has the same key is not sent any more. */
  add(message: PreparedMessage, key?: string): void {
    if (this.contextId === undefined || this.hasMissed) return;
    if (key !== undefined) {
      const older = this.queue.findIndex((queued) => queued.key === key);
      if (older >= 0) this.waitingBytes -= this.queue.splice(older, 1)[0]?.message.text.length ?? 0;
    }
    this.queue.push({ message, key });
    this.waitingBytes += message.text.length;
    if (this.waitingBytes > maxWaitingBytes) {
      this.queue = [];
      this.waitingBytes = 0;
      this.hasMissed = true;
      return;
    }
    this.sendWaiting();
  }

  private sendWaiting(): void {
    while (this.queue.length > 0 && this.underWay < maxUnderWay && !this.isLoading) {
      if ((this.queue[0]?.message.text.length ?? 0) >= largeBytes) {
        const [first] = this.take(1);
        if (first) this.sendAsFile(first);
      } else {
        this.sendTogether(this.take(this.countTogether()));
      }
    }
  }

  /**
   * What waits for an answer in the page goes on only after the command that brought it. An answer is
   * therefore the last message of its command, or newer pushes would overtake it.
   */
  private countTogether(): number {
    let bytes = 0;
    const end = this.queue.findIndex(({ message }, index) => {
      bytes += message.text.length;
      return this.queue[index - 1]?.message.isAnswer || (index > 0 && bytes >= largeBytes);
    });
    return end < 0 ? this.queue.length : end;
  }

  private take(count: number): PreparedMessage[] {
    const taken = this.queue.splice(0, count).map(({ message }) => message);
    for (const { text } of taken) this.waitingBytes -= text.length;
    return taken;
  }

  private sendTogether(messages: readonly PreparedMessage[]): void {
    const list = `[${messages.map(({ text }) => text).join(",")}]`;
    this.run(`receive(${JSON.stringify(list)})`);
  }

  private sendAsFile(message: PreparedMessage): void {
    const { files, fileFolder } = this.options;
    const name = randomUUID();
    files.set(name, message.bytes);
    this.isLoading = true;
    this.run(`load(${JSON.stringify(fileFolder + name)})`, (hasLoaded) => {
      this.isLoading = false;
      // The page's own policy may forbid it to load anything.
      if (hasLoaded === false) this.sendTogether([message]);
    }).finally(() => files.delete(name));
  }

  private async run(call: string, onDone?: (answer: unknown) => void): Promise<void> {
    const { session, receiver, onMissed } = this.options;
    const { contextId } = this;
    const expression = `window[${JSON.stringify(receiver)}].${call}`;
    this.underWay++;
    const answer = await session
      .send("Runtime.evaluate", {
        expression,
        uniqueContextId: contextId,
        awaitPromise: true,
        returnByValue: true,
      })
      .catch(ignoreRefusal);
    if (contextId !== this.contextId) return;
    this.underWay--;
    onDone?.(answer?.result.value);
    if (this.hasMissed) onMissed();
    else this.sendWaiting();
  }
}
