import type { Readable, Writable } from "node:stream";
import type { ProtocolMapping } from "devtools-protocol/types/protocol-mapping.d.ts";
import type { Unsubscribe } from "../../shared/emitter.ts";
import { decodeMessage, encodeMessage, MessageSplitter } from "./devtools-format.ts";

export type CommandName = keyof ProtocolMapping.Commands;
export type EventName = keyof ProtocolMapping.Events;
type Parameters<Name extends CommandName> = ProtocolMapping.Commands[Name]["paramsType"];
type Result<Name extends CommandName> = ProtocolMapping.Commands[Name]["returnType"];
type Details<Name extends EventName> = ProtocolMapping.Events[Name] extends [infer Only] ? Only : undefined;
type Listener = (details: never) => void;

interface Waiting {
  readonly method: string;
  readonly sessionId: string | undefined;
  resolve(result: never): void;
  reject(error: Error): void;
}

/** The browser refused a command, or can't carry it out any more. */
export class DevToolsError extends Error {}

/**
 * Talks to a browser over the pipe that it was started with. Commands of one session are carried out in
 * the order in which they were sent, so most of them need not be awaited.
 */
export class DevToolsPipe {
  /** The browser-level session. */
  readonly browser = new DevToolsSession(this, undefined);
  /** Resolves when the browser has closed its end. */
  readonly closed: Promise<void>;
  private readonly toBrowser: Writable;
  private readonly sessions = new Map<string | undefined, DevToolsSession>([[undefined, this.browser]]);
  private readonly waiting = new Map<number, Waiting>();
  private lastId = 0;
  private isClosed = false;

  constructor(toBrowser: Writable, fromBrowser: Readable) {
    this.toBrowser = toBrowser;
    const splitter = new MessageSplitter();
    fromBrowser.on("data", (chunk: Buffer) => {
      for (const message of splitter.add(chunk)) this.receive(decodeMessage(message) as Message);
    });
    this.closed = new Promise((resolve) => {
      fromBrowser.on("close", () => {
        this.end();
        resolve();
      });
    });
    // Both streams emit an error when the browser exits; "close" follows in any case.
    fromBrowser.on("error", () => fromBrowser.destroy());
    toBrowser.on("error", () => fromBrowser.destroy());
  }

  session(id: string): DevToolsSession {
    const known = this.sessions.get(id);
    if (known) return known;
    const session = new DevToolsSession(this, id);
    this.sessions.set(id, session);
    return session;
  }

  send(method: string, params: unknown, sessionId: string | undefined): Promise<never> {
    if (this.isClosed) return Promise.reject(new DevToolsError(`${method}: the browser has ended`));
    const id = ++this.lastId;
    return new Promise((resolve, reject) => {
      this.waiting.set(id, { method, sessionId, resolve, reject });
      this.toBrowser.cork();
      for (const piece of encodeMessage({ id, method, params, sessionId })) this.toBrowser.write(piece);
      this.toBrowser.uncork();
    });
  }

  private receive(message: Message): void {
    if (message.id === undefined) {
      if (message.method === "Target.detachedFromTarget") {
        const { sessionId } = message.params as { sessionId: string };
        this.rejectWaiting("the page has closed", sessionId);
        this.sessions.get(sessionId)?.emit(message.method, message.params);
        this.sessions.delete(sessionId);
      } else if (message.method === "Inspector.targetCrashed") {
        this.rejectWaiting("the page has crashed", message.sessionId);
      }
      this.sessions.get(message.sessionId)?.emit(message.method, message.params);
      return;
    }
    const command = this.waiting.get(message.id);
    this.waiting.delete(message.id);
    if (message.error) {
      const { message: text, data } = message.error;
      command?.reject(new DevToolsError(`${command.method}: ${[text, data].filter(Boolean).join(" ")}`));
    } else {
      command?.resolve(message.result as never);
    }
  }

  private end(): void {
    this.isClosed = true;
    this.rejectWaiting("the browser has ended");
  }

  /** The browser never answers the pending commands of a page that is gone. Without a session: all commands. */
  private rejectWaiting(reason: string, sessionId?: string): void {
    for (const [id, command] of this.waiting) {
      if (sessionId !== undefined && command.sessionId !== sessionId) continue;
      this.waiting.delete(id);
      command.reject(new DevToolsError(`${command.method}: ${reason}`));
    }
  }
}

interface Message {
  readonly id?: number;
  readonly method: string;
  readonly params: unknown;
  readonly sessionId?: string;
  readonly result?: unknown;
  readonly error?: { readonly message: string; readonly data?: string };
}

/** The browser, or one page of it. */
export class DevToolsSession {
  private readonly pipe: DevToolsPipe;
  readonly id: string | undefined;
  private readonly listeners = new Map<string, Listener[]>();

  constructor(pipe: DevToolsPipe, id: string | undefined) {
    this.pipe = pipe;
    this.id = id;
  }

  send<Name extends CommandName>(method: Name, ...params: Parameters<Name>): Promise<Result<Name>> {
    return this.pipe.send(method, params[0] ?? {}, this.id);
  }

  /** For a command whose failure means only that the page or window has gone meanwhile. */
  post<Name extends CommandName>(method: Name, ...params: Parameters<Name>): void {
    this.send(method, ...params).catch(ignoreRefusal);
  }

  on<Name extends EventName>(event: Name, listener: (details: Details<Name>) => void): Unsubscribe {
    // The list is replaced, never changed, so a listener may unsubscribe while an event is emitted.
    const current = () => this.listeners.get(event) ?? [];
    this.listeners.set(event, [...current(), listener as Listener]);
    return () => {
      this.listeners.set(
        event,
        current().filter((other) => other !== listener),
      );
    };
  }

  emit(event: string, details: unknown): void {
    for (const listener of this.listeners.get(event) ?? []) listener(details as never);
  }
}

/** Ignores a `DevToolsError` and rethrows anything else. */
export function ignoreRefusal(error: unknown): void {
  if (!(error instanceof DevToolsError)) throw error;
}

/**
 * The protocol's types describe its JSON form, in which bytes are strings. Over the pipe they are real bytes;
 * these two functions only cast.
 */
export const sentAsBytes = (bytes: Uint8Array): string => bytes as unknown as string;
export const receivedAsBytes = (text: string): Buffer => text as unknown as Buffer;
