/** How a second instance reaches the running one, over a socket or a named pipe. */
import { once } from "node:events";
import { connect, createServer, type Socket } from "node:net";
import { Emitter } from "../shared/emitter.ts";
import { errorCode } from "../shared/errors.ts";
import type { SingleInstance } from "./operating-system.ts";

/** Passes later starts of the application on to its subscribers, until it begins to quit. */
export class SecondStarts {
  isEnding = false;
  private readonly started = new Emitter<[]>();
  readonly subscribe = this.started.subscribe;

  /** Returns false when this instance is quitting. */
  readonly receive = (): boolean => {
    if (!this.isEnding) this.started.emit();
    return !this.isEnding;
  };
}

/** Returns "changed" when the lock has to be checked again. */
export function notifyRunningInstance(path: string): Promise<"told" | "ended" | "changed"> {
  return new Promise((resolve) => {
    const socket = connect(path);
    // A holder that neither replies nor exits still owns the folder.
    socket.setTimeout(10_000, () => socket.destroy(new Error("no answer")));
    socket.on("data", () => resolve("told"));
    socket.on("end", () => resolve("changed"));
    socket.on("error", (error: unknown) => {
      if (errorCode(error) === "ECONNREFUSED") resolve("ended");
      else resolve(errorCode(error) === "ENOENT" || errorCode(error) === "ECONNRESET" ? "changed" : "told");
    });
  });
}

export async function listen(path: string, onSecondStart: () => boolean): Promise<SingleInstance> {
  const waiting = new Set<Socket>();
  const server = createServer((socket) => {
    socket.on("error", () => {});
    if (onSecondStart()) {
      socket.end("told");
    } else {
      waiting.add(socket.unref());
    }
  });
  server.unref().listen(path);
  await once(server, "listening");
  return {
    dispose() {
      server.close();
      for (const socket of waiting) socket.destroy();
    },
  };
}
