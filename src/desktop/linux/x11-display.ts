import { access, constants } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import type { Client, Display, Geometry, Reply, X11Event } from "x11";
import type { Unsubscribe } from "../../shared/emitter.ts";
import { errorCode } from "../../shared/errors.ts";

const atomNames = [
  "ATOM",
  "CARDINAL",
  "CLIPBOARD",
  "DELETE",
  "INCR",
  "INSERT_PROPERTY",
  "INSERT_SELECTION",
  "MULTIPLE",
  "SAVE_TARGETS",
  "TARGETS",
  "TIMESTAMP",
  "UTF8_STRING",
  "WINDOW",
  "WM_NORMAL_HINTS",
  "WM_SIZE_HINTS",
  "WM_STATE",
  "WM_TRANSIENT_FOR",
  "_CLIPBOARD_TEXT",
  "_MOTIF_WM_HINTS",
  "_NET_ACTIVE_WINDOW",
  "_NET_CURRENT_DESKTOP",
  "_NET_FRAME_EXTENTS",
  "_NET_WM_DESKTOP",
  "_NET_WM_STATE",
  "_NET_WM_STATE_ABOVE",
  "_NET_WM_STATE_HIDDEN",
  "_NET_WM_WINDOW_TYPE",
  "_NET_WM_WINDOW_TYPE_DIALOG",
  "_NET_WORKAREA",
  "text/plain;charset=utf-8",
] as const;
export type AtomName = (typeof atomNames)[number];

/** The server refused a request, often because the window has closed, or the connection has ended. */
class DisplayError extends Error {}

export function ignoreRefusal(error: unknown): undefined {
  if (!(error instanceof DisplayError)) throw error;
}

/** Such a session has an X11 display too, but that knows only its own windows. */
export const isWaylandSession = (env: NodeJS.ProcessEnv): boolean =>
  env.XDG_SESSION_TYPE === "wayland" || Boolean(env.WAYLAND_DISPLAY);

/** A connection to an X11 display. */
export class X11Display {
  readonly client: Client;
  readonly root: number;
  readonly keycodes: { readonly first: number; readonly count: number };
  private readonly atoms = new Map<string, number>();
  private readonly waiting = new Set<() => void>();
  private isClosed = false;

  private constructor(display: Display, root: number) {
    this.client = display.client;
    this.root = root;
    this.keycodes = { first: display.min_keycode, count: display.max_keycode - display.min_keycode + 1 };
    this.client.on("end", () => this.close());
  }

  /** Returns undefined when there is no such display, or it refuses the connection. */
  static async open(env: NodeJS.ProcessEnv, timeoutMs = 15_000): Promise<X11Display | undefined> {
    const name = env.DISPLAY ?? "";
    if (!/:\d{1,4}(\.\d+)?$/.test(name)) return undefined;
    const { createClient } = await import("x11");
    const options = { display: name, shm: false as const, ...(await withoutUnreadableKeys(env)) };
    const display = await new Promise<Display | undefined>((resolve) => {
      const client = createClient(options, (error, connected) => resolve(error ? undefined : connected));
      // Requests that nobody waits for may fail: their window has closed.
      client.on("error", () => resolve(undefined));
      setTimeout(resolve, timeoutMs, undefined).unref();
    });
    const root = display?.screen[0]?.root;
    if (display === undefined || root === undefined) return undefined;
    const opened = new X11Display(display, root);
    const numbers = await Promise.all(
      atomNames.map((atom) => opened.ask<number>((reply) => opened.client.InternAtom(false, atom, reply))),
    );
    for (const [index, atom] of atomNames.entries()) opened.atoms.set(atom, numbers[index] ?? 0);
    return opened;
  }

  atom(name: AtomName): number {
    return this.atoms.get(name) ?? 0;
  }

  /** Sends one request and waits for its reply. Rejects with a `DisplayError`. */
  ask<Value>(send: (reply: Reply<Value>) => void): Promise<Value> {
    return new Promise((resolve, reject) => {
      if (this.isClosed) return reject(new DisplayError("The display is gone"));
      const giveUp = () => reject(new DisplayError("The display is gone"));
      this.waiting.add(giveUp);
      send((error, value) => {
        this.waiting.delete(giveUp);
        if (error) reject(new DisplayError(error.message));
        else resolve(value);
        return true;
      });
    });
  }

  /** Runs a function that sends requests without replies, unless the connection has ended. */
  post<Result>(send: () => Result): Result | undefined {
    return this.isClosed ? undefined : send();
  }

  /** A property that is a list of numbers, filled up with zeros to the given length. */
  async readNumbers(window: number, name: AtomName, length: number): Promise<number[]> {
    const { data } = await this.ask<{ data: Buffer }>((reply) =>
      this.client.GetProperty(0, window, this.atom(name), 0, 0, length, reply),
    );
    return Array.from({ length }, (_, index) =>
      data.length >= 4 * index + 4 ? data.readUInt32LE(4 * index) : 0,
    );
  }

  readGeometry(window: number): Promise<Geometry> {
    return this.ask((reply) => this.client.GetGeometry(window, reply));
  }

  onEvent<Name extends X11Event["name"]>(
    name: Name,
    listener: (event: Extract<X11Event, { name: Name }>) => void,
  ): Unsubscribe {
    const filter = (event: X11Event) => {
      if (event.name === name) listener(event as Extract<X11Event, { name: Name }>);
    };
    this.client.on("event", filter);
    return () => this.client.off("event", filter);
  }

  close(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.client.terminate();
    for (const giveUp of this.waiting) giveUp();
    this.waiting.clear();
  }
}

/** The client crashes on an Xauthority file that it can't read, as after a change of user. */
async function withoutUnreadableKeys(env: NodeJS.ProcessEnv) {
  const path = env.XAUTHORITY || join(homedir(), ".Xauthority");
  const isSafe = await access(path, constants.R_OK).then(
    () => true,
    (error: unknown) => errorCode(error) === "ENOENT",
  );
  return isSafe ? {} : { auth: { name: "", data: "" } };
}
