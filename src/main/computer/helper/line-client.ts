import { untilAborted } from "../../../agent/until-aborted.ts";
import type { Connection, Message, RequestOptions } from "./connection.ts";

export interface HelperStarter {
  /** The signal aborts when the client is stopped. */
  open(signal: AbortSignal): Promise<Connection>;
  /** Runs before any other request. When it fails, so does the start; the connection stays. */
  greet?(send: (body: Message, timeoutMs: number) => Promise<Message>): Promise<void>;
}

/** Keeps one helper running: starts it for the first request, and again for the first one after its end. */
export class LineClient {
  private readonly starter: HelperStarter;
  private readonly stoppedText: string;
  private readonly lifetime = new AbortController();
  private current: Connection | undefined;
  private starting: Promise<Connection> | undefined;
  private nextId = 1;

  constructor(starter: HelperStarter, stoppedText: string) {
    this.starter = starter;
    this.stoppedText = stoppedText;
  }

  get isRunning(): boolean {
    return this.current?.isOpen === true;
  }

  /** The time limit counts from when the request is written. */
  async request(body: Message, options: RequestOptions): Promise<Message> {
    options.signal?.throwIfAborted();
    const connection = await untilAborted(options.signal ?? this.lifetime.signal, this.connect());
    return connection.request(this.nextId++, body, options);
  }

  preStart(): void {
    // The next request tries again, and reports the failure to its caller.
    this.connect().catch(() => {});
  }

  /** Ends the helper that is running or starting. The next request starts another. */
  async disconnect(): Promise<void> {
    await Promise.allSettled([this.starting]);
    const { current } = this;
    this.current = undefined;
    await current?.close();
  }

  /** For good: no request starts a helper afterwards. */
  stop(): Promise<void> {
    this.lifetime.abort(new Error(this.stoppedText));
    return this.disconnect();
  }

  private async connect(): Promise<Connection> {
    this.lifetime.signal.throwIfAborted();
    if (!this.starting && this.current?.isOpen) return this.current;
    this.starting ??= this.start().finally(() => (this.starting = undefined));
    return this.starting;
  }

  private async start(): Promise<Connection> {
    const { signal } = this.lifetime;
    const connection = await this.starter.open(signal);
    this.current = connection;
    await this.starter.greet?.((body, timeoutMs) =>
      connection.request(this.nextId++, body, { timeoutMs, signal }),
    );
    return connection;
  }
}
