/*
 * Speaks the D-Bus protocol over a Unix socket, on top of a library connection that encodes and
 * decodes messages. `open` tries the sockets of an address in turn and returns a `Bus` once the
 * daemon has answered Hello. From then on `send` numbers what goes out and `receive` sorts what
 * comes in: calls go to the exported objects, signals to the matching listeners, and replies to
 * the waiting call with the same serial. `close` ends all of this once, whether called directly or
 * by the end of the socket.
 */
import { connect, type Socket } from "node:net";
import type { BusMessage, createConnection } from "@homebridge/dbus-native";
import type { Unsubscribe } from "../../shared/emitter.ts";
import { socketPaths } from "./bus-address.ts";
import { BusError } from "./bus-error.ts";
import { type BusInterface, findMethod } from "./bus-objects.ts";

/**
 * A connection to a D-Bus message bus: calls, signals, and exported objects. Dictionaries are lists of pairs,
 * and a variant carries its type: `["u", 3]`.
 */
export class Bus {
  /**
   * Calls without a reply yet, by serial. An entry leaves on reply, on timeout or in `close`,
   * whichever is first.
   */
  private readonly waiting = new Map<number, (answer: BusMessage | Error) => void>();
  private readonly listeners = new Set<{ signal: SignalSource; listener: (args: unknown[]) => void }>();
  private readonly objects = new Map<string, readonly BusInterface[]>();
  private serial = 0;
  private isClosed = false;
  /**
   * Must stay above `closed`: fields are initialised in order, so below it this would overwrite
   * the resolver with the empty function.
   */
  private settleClosed = () => {};
  /** Resolves when the connection has ended, whoever ended it. */
  readonly closed = new Promise<void>((resolve) => {
    this.settleClosed = resolve;
  });

  private readonly socket: Socket;
  private readonly connection: ReturnType<typeof createConnection>;

  private constructor(socket: Socket, connection: ReturnType<typeof createConnection>) {
    this.socket = socket;
    this.connection = connection;
    connection.on("message", (message: BusMessage) => this.receive(message));
    socket.on("close", () => this.close());
  }

  /** Returns undefined when there is no bus at the address, or it refuses the connection. */
  static async open(address: string, timeoutMs = 15_000): Promise<Bus | undefined> {
    const paths = socketPaths(address);
    if (paths.length === 0) return undefined;
    const { createConnection } = await import("@homebridge/dbus-native");
    for (const path of paths) {
      const socket = connect(path);
      const connection = createConnection({ stream: socket, authMethods: ["EXTERNAL"] });
      const isConnected = await new Promise<boolean>((resolve) => {
        connection.on("connect", () => resolve(true));
        connection.on("error", () => resolve(false));
        socket.on("close", () => resolve(false));
        // Once unreferenced, the timer doesn't keep the process running; if it fires after a
        // connect, it changes nothing.
        setTimeout(resolve, timeoutMs, false).unref();
      });
      if (isConnected) {
        const bus = new Bus(socket, connection);
        try {
          // The daemon accepts no other message before Hello. It gets a timeout of its own, so one
          // address can take up to twice `timeoutMs`.
          await bus.callDaemon("Hello", { answers: "s", timeoutMs });
          return bus;
        } catch (error) {
          if (!(error instanceof BusError)) throw error;
        }
      }
      socket.destroy();
    }
    return undefined;
  }

  /**
   * Calls a method. Rejects with a `BusError` when there is no reply, or one with an unexpected signature.
   */
  async call<Answer extends readonly unknown[] = []>(call: MethodCall): Promise<Answer> {
    const { answers = "", timeoutMs = 25_000, args, takes, ...message } = call;
    const answer = await new Promise<BusMessage | Error>((resolve) => {
      if (this.isClosed) return resolve(closedError());
      const serial = this.send({ ...message, type: 1, ...body(takes, args) });
      const timer = setTimeout(() => {
        // Without its entry, a late reply is ignored by `receive`.
        this.waiting.delete(serial);
        resolve(new BusError("org.freedesktop.DBus.Error.NoReply", `${call.destination} does not answer`));
      }, timeoutMs);
      this.waiting.set(serial, (answer) => {
        clearTimeout(timer);
        resolve(answer);
      });
    });
    if (answer instanceof Error) throw answer;
    if (answer.type === 3) throw new BusError(answer.errorName ?? "", String(answer.body?.[0] ?? ""));
    // Types aren't checked beyond this, so `Answer` must agree with `answers`; left out, it
    // demands an empty reply.
    if ((answer.signature ?? "") !== answers) {
      throw new BusError(
        "org.freedesktop.DBus.Error.InvalidSignature",
        `${call.member} of ${call.destination} answers "${answer.signature}" instead of "${answers}"`,
      );
    }
    return (answer.body ?? []) as unknown as Answer;
  }

  onSignal(signal: SignalSource, listener: (args: unknown[]) => void): Unsubscribe {
    const { path, interface: name, member, arg0 } = signal;
    // For the signal Rang of test.Bell at "/bell" the rule is
    // `type='signal',path='/bell',interface='test.Bell',member='Rang'`; parts left undefined are
    // omitted and so restrict nothing.
    const rule = Object.entries({ type: "signal", path, interface: name, member, arg0 })
      .flatMap(([key, value]) => (value === undefined ? [] : [`${key}='${value}'`]))
      .join(",");
    const entry = { signal, listener };
    this.listeners.add(entry);
    this.postToDaemon("AddMatch", rule);
    return () => {
      // Deleting succeeds once, so a second unsubscribe sends nothing, and neither does one after
      // `close`.
      if (this.listeners.delete(entry)) this.postToDaemon("RemoveMatch", rule);
    };
  }

  /** Reports whether the name has an owner: at once, and on every change. */
  watchName(name: string, listener: (hasOwner: boolean) => void): Unsubscribe {
    let isKnown = false;
    // Subscribed before asking, so that no change is lost between the answer and the subscription.
    // If a change arrives first, the answer is dropped, since the listener already knows the
    // state.
    const stop = this.onSignal({ ...daemon, member: "NameOwnerChanged", arg0: name }, ([, , owner]) => {
      isKnown = true;
      listener(owner !== "");
    });
    void this.hasOwner(name).then((hasOwner) => {
      if (!isKnown) listener(hasOwner);
    });
    return stop;
  }

  /**
   * Failure counts as no owner, also on a closed bus.
   */
  async hasOwner(name: string): Promise<boolean> {
    return this.callDaemon<[boolean]>("NameHasOwner", { takes: "s", args: [name], answers: "b" }).then(
      ([hasOwner]) => hasOwner,
      () => false,
    );
  }

  /** True when the name has an owner or is activatable. */
  async canReach(name: string): Promise<boolean> {
    if (await this.hasOwner(name)) return true;
    return this.callDaemon<[string[]]>("ListActivatableNames", { answers: "as" }).then(
      ([names]) => names.includes(name),
      () => false,
    );
  }

  /** Returns false when another connection owns the name. */
  async takeName(name: string): Promise<boolean> {
    const doNotQueue = 4;
    const [result] = await this.callDaemon<[number]>("RequestName", {
      takes: "su",
      args: [name, doNotQueue],
      answers: "u",
    });
    // 1 means that this connection is now the primary owner. Because of the flag, a taken name is
    // refused instead of queued for.
    return result === 1;
  }

  /** Exports an object. */
  serve(path: string, interfaces: readonly BusInterface[]): Unsubscribe {
    this.objects.set(path, interfaces);
    return () => {
      this.objects.delete(path);
    };
  }

  emit(path: string, signal: { interface: string; member: string }, takes = "", args: unknown[] = []): void {
    if (!this.isClosed) this.send({ path, ...signal, type: 4, ...body(takes, args) });
  }

  /** Pending calls are rejected. */
  close(): void {
    if (this.isClosed) return;
    // Set first, so the socket's own `close` event finds nothing left to do and callers that react
    // to the rejections can't send again.
    this.isClosed = true;
    this.socket.destroy();
    for (const settle of this.waiting.values()) settle(closedError());
    this.waiting.clear();
    this.listeners.clear();
    this.objects.clear();
    this.settleClosed();
  }

  private callDaemon<Answer extends readonly unknown[]>(
    member: string,
    call: Omit<MethodCall, "destination" | "path" | "interface" | "member">,
  ): Promise<Answer> {
    return this.call<Answer>({ destination: daemon.interface, ...daemon, member, ...call });
  }

  private postToDaemon(member: string, text: string): void {
    if (this.isClosed) return;
    // Flag 1 asks for no reply, so nothing is put in `waiting` and a failure goes unnoticed.
    this.send({ destination: daemon.interface, ...daemon, member, type: 1, flags: 1, ...body("s", [text]) });
  }

  private send(message: Omit<BusMessage, "serial">): number {
    // Serials start at 1, as D-Bus forbids 0. That also lets `receive` use 0 for a missing reply
    // serial.
    this.serial += 1;
    this.connection.message({ ...message, serial: this.serial });
    return this.serial;
  }

  private receive(message: BusMessage): void {
    if (message.type === 1) {
      this.answer(message);
    } else if (message.type === 4) {
      for (const { signal, listener } of this.listeners) {
        if (matches(signal, message)) listener(message.body ?? []);
      }
    } else {
      const settle = this.waiting.get(message.replySerial ?? 0);
      this.waiting.delete(message.replySerial ?? 0);
      settle?.(message);
    }
  }

  private answer(call: BusMessage): void {
    const reply = { destination: call.sender, replySerial: call.serial };
    try {
      // A path that isn't served counts as an object without interfaces, so Ping and Introspect
      // are answered there too.
      const method = findMethod(this.objects.get(call.path ?? "") ?? [], call);
      const result = method.run(...(call.body ?? []));
      // The method has run, but the caller asked for no reply.
      if (((call.flags ?? 0) & 1) === 1) return;
      this.send({ ...reply, type: 2, ...body(method.answers.join(""), result) });
    } catch (error) {
      if (!(error instanceof BusError)) throw error;
      this.send({ ...reply, type: 3, errorName: error.kind, ...body("s", [error.message]) });
    }
  }
}

export interface MethodCall {
  readonly destination: string;
  readonly path: string;
  readonly interface: string;
  readonly member: string;
  /** Signatures of the arguments and of the reply, such as "sa{sv}". */
  readonly takes?: string;
  readonly args?: readonly unknown[];
  readonly answers?: string;
  readonly timeoutMs?: number;
}

export interface SignalSource {
  readonly path?: string;
  readonly interface: string;
  readonly member: string;
  /** Matches only signals with this first argument. */
  readonly arg0?: string;
}

/** Unwraps a received variant. */
export function unwrapVariant(value: unknown): unknown {
  // Received variants look different from sent ones: `["u", 3]` arrives as `[[{ type: "u" }],
  // [3]]` and becomes 3. A variant directly inside a variant is unwrapped too, one within an array
  // or struct isn't.
  const [types, [inner]] = value as [[{ type: string }], [unknown]];
  return types[0].type === "v" ? unwrapVariant(inner) : inner;
}

const daemon = { path: "/org/freedesktop/DBus", interface: "org.freedesktop.DBus" };

const closedError = () => new BusError("org.freedesktop.DBus.Error.Disconnected", "The message bus is gone");

/**
 * Without a signature both fields are left out, and arguments are dropped.
 */
const body = (signature = "", args: readonly unknown[] = []) =>
  signature === "" ? {} : { signature, body: [...args] };

/**
 * The daemon delivers what the rules of this connection ask for together, so each listener needs
 * its own check.
 */
function matches(signal: SignalSource, message: BusMessage): boolean {
  return (
    signal.member === message.member &&
    signal.interface === message.interface &&
    (signal.path === undefined || signal.path === message.path) &&
    (signal.arg0 === undefined || signal.arg0 === message.body?.[0])
  );
}
