import type { EventEmitter } from "node:events";
import type { Duplex } from "node:stream";

// The package's own types leave out the connection, which is all that is used of it.
declare module "@homebridge/dbus-native" {
  /** Emits "connect", "message" with a `BusMessage`, "error" and "end". */
  export function createConnection(options: {
    stream: Duplex;
    authMethods: string[];
  }): EventEmitter & { message(message: BusMessage): void };

  export interface BusMessage {
    serial: number;
    /** 1 method call, 2 reply, 3 error, 4 signal. */
    type: number;
    flags?: number;
    path?: string;
    interface?: string;
    member?: string;
    errorName?: string;
    replySerial?: number;
    destination?: string;
    sender?: string;
    signature?: string;
    body?: unknown[];
  }
}
