import { randomUUID } from "node:crypto";
import { findChange } from "../../shared/value-change.ts";
import { type DevToolsSession, ignoreRefusal } from "./devtools-pipe.ts";
import { PreparedMessage } from "./prepared-message.ts";

/**
 * From this size on a list of messages travels as a file that the page loads. That is up to four times faster
 * than a command, but takes two more round trips, which smaller lists don't make up for.
 */
const largeBytes = 256 * 1024;
/** The same during a flood, when the page leaves the loading to a worker. */
const bulkyBytes = 32 * 1024;
const floodMs = 200;
/** Queued messages travel together up to this size. */
const batchBytes = 4 * 1024 * 1024;
const maxUnderWay = 4;
/** Above this many queued bytes the page counts as lagging. */
const laggingBytes = 512 * 1024;
/** A page that is this far behind has stopped responding. It is reloaded when it recovers. */
const maxQueuedBytes = 64 * 1024 * 1024;

/** A push that replaces the previous one with the same key. It must not be mutated afterwards. */
export class ReplacingPush {
  readonly key: string;
  readonly value: unknown;
  /** Windows usually hold the same previous value, so the difference is computed once for all of them. */
  private written?: { readonly since: unknown; readonly forget?: string; readonly message: PreparedMessage };

  constructor(key: string, value: unknown) {
    this.key = key;
    this.value = value;
  }

  /** Returns the message for a page that holds an older value, or none. */
  messageSince(since: unknown, forget?: string): PreparedMessage {
    if (!this.written || this.written.since !== since || this.written.forget !== forget) {
      const change = findChange(since, this.value) ?? { fields: {} };
      const message = new PreparedMessage({ kind: "changed-push", key: this.key, change, forget });
      this.written = { since, forget, message };
    }
    return this.written.message;
  }
}

export interface PageStreamOptions {
  readonly session: DevToolsSession;
  /** The name of the page's `PageReceiver`. */
  readonly receiver: string;
  /** Messages that the page may load, by the last part of their address. */
  readonly files: Map<string, readonly PreparedMessage[]>;
  /** Relative to the page's origin. */
  readonly fileFolder: string;
  /** The page responds again, but has missed messages. */
  onMissed(): void;
}

/** How many replacing pushes a page caches, so that only their changes need to be sent. */
const maxKnownValues = 16;

/** The ordered queue of messages to one page. */
export class PageStream {
  private readonly options: PageStreamOptions;
  private queue: (PreparedMessage | ReplacingPush)[] = [];
  /** The value that the page holds for each key, least recently changed first. */
  private known = new Map<string, unknown>();
  private waitingBytes = 0;
  private hasMissed = false;
  private underWay = 0;
  /** The lists that the page is fetching, oldest first. */
  private loading: (readonly PreparedMessage[])[] = [];
  private lastFileAt = Number.NEGATIVE_INFINITY;
  private contextId: string | undefined;

  constructor(options: PageStreamOptions) {
    this.options = options;
  }

  /** Starts a new document and drops the messages queued for the previous one. */
  open(contextId: string): void {
    this.close();
    this.contextId = contextId;
  }

  close(): void {
    this.contextId = undefined;
    this.queue = [];
    this.known.clear();
    this.waitingBytes = 0;
    this.hasMissed = false;
    this.underWay = 0;
    this.loading = [];
  }

  isOpenFor(contextId: string): boolean {
    return this.contextId === contextId;
  }

  get isBehind(): boolean {
    return this.waitingBytes > laggingBytes;
  }

  /** A queued push with the same key is dropped. */
  add(message: PreparedMessage | ReplacingPush): void {
    if (this.contextId === undefined || this.hasMissed) return;
    if (message instanceof ReplacingPush) {
      this.queue = this.queue.filter((other) => !("key" in other && other.key === message.key));
    } else {
      this.count(message);
    }
    this.queue.push(message);
    if (this.waitingBytes > maxQueuedBytes) {
      this.queue = [];
      this.waitingBytes = 0;
      this.hasMissed = true;
      return;
    }
    // More may follow in the same turn, and make a list that is worth a file.
    if ("pieces" in message && message.length >= bulkyBytes) queueMicrotask(() => this.sendWaiting());
    else this.sendWaiting();
  }

  /** A message that is still being serialised counts once it is complete, and holds up those behind it. */
  private count(message: PreparedMessage): void {
    if (!message.completion) {
      this.waitingBytes += message.length;
      return;
    }
    void message.completion.then(() => {
      // The document may have been replaced meanwhile.
      if (!this.queue.includes(message)) return;
      this.waitingBytes += message.length;
      this.sendWaiting();
    });
  }

  private sendWaiting(): void {
    while (this.queue.length > 0 && this.underWay < maxUnderWay && this.maySendMore()) {
      const count = this.countTogether();
      if (count === 0) return;
      const messages = this.take(count);
      const size = messages.reduce((sum, { length }) => sum + length, 0);
      const isFlood = performance.now() - this.lastFileAt < floodMs;
      if (size >= (isFlood ? bulkyBytes : largeBytes) || this.loading.length > 0) this.sendAsFile(messages);
      else this.sendTogether(messages);
    }
  }

  /** A command would overtake the files that are loading, and another file the code that awaits a reply. */
  private maySendMore(): boolean {
    const last = this.loading.at(-1)?.at(-1);
    return !last || (!last.isAnswer && this.waitingBytes >= bulkyBytes);
  }

  /** A push's difference is computed only when it is about to be sent. From then on it can't be replaced. */
  private prepare(index: number): PreparedMessage | undefined {
    const message = this.queue[index];
    if (!(message instanceof ReplacingPush)) return message;
    const { key, value } = message;
    const since = this.known.get(key);
    this.known.delete(key);
    this.known.set(key, value);
    const [oldest] = this.known.keys();
    const forget = this.known.size > maxKnownValues ? oldest : undefined;
    if (forget !== undefined) this.known.delete(forget);
    const prepared = message.messageSince(since, forget);
    this.queue[index] = prepared;
    this.count(prepared);
    return prepared;
  }

  /**
   * Code that awaits a reply in the page resumes only after the command that delivered it. A reply is
   * therefore the last message of its batch, or newer pushes would overtake it.
   */
  private countTogether(): number {
    let bytes = 0;
    let count = 0;
    for (; count < this.queue.length; count++) {
      const isAfterAnswer = count > 0 && this.prepare(count - 1)?.isAnswer;
      const message = this.prepare(count);
      bytes += message?.length ?? 0;
      if (message?.completion || isAfterAnswer || (count > 0 && bytes >= batchBytes)) break;
    }
    return count;
  }

  private take(count: number): PreparedMessage[] {
    const taken = Array.from({ length: count }, (_, index) => this.prepare(index)).filter(
      (message) => message !== undefined,
    );
    this.queue.splice(0, count);
    for (const { length } of taken) this.waitingBytes -= length;
    return taken;
  }

  private sendTogether(messages: readonly PreparedMessage[]): void {
    const list = `[${messages.map(({ pieces }) => pieces.join("")).join(",")}]`;
    void this.run(`receive(${JSON.stringify(list)})`);
  }

  private sendAsFile(messages: readonly PreparedMessage[]): void {
    const { files, fileFolder } = this.options;
    const name = randomUUID();
    files.set(name, messages);
    this.loading.push(messages);
    this.lastFileAt = performance.now();
    void this.run(`load(${JSON.stringify(fileFolder + name)})`, (hasLoaded) => {
      this.loading.shift();
      // The page's content security policy may forbid the fetch.
      if (hasLoaded === false) this.sendTogether(messages);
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
