import type { PublicSettings } from "../shared/settings/public-settings.ts";
import { type Reader, type ReceivedRecord, record, type SentRecord, unread } from "./arguments.ts";
import type { IpcResult } from "./ipc-result.ts";

/** One function that pages can call: its channel, how its arguments are read, and the form of its result. */
export interface OperationRow {
  readonly channel: string;
  readonly takes: {
    readonly readers: readonly Reader<unknown, unknown>[];
    /** The handler receives the id of the calling window first. */
    readonly isWindowNamed?: boolean;
  };
  readonly answers: {
    /**
     * "value": the handler's return value. "settings": the same, but the current settings if the arguments
     * are rejected. "result": an `IpcResult`. "none": a one-way message.
     */
    readonly form: "value" | "settings" | "result" | "none";
    /** Returned without calling the handler if the arguments are rejected. */
    readonly neutral?: readonly [unknown];
  };
}

/** The same row with its types. A page sends `Sent`, of which the handler receives `Received`. */
export interface Operation<Sent extends Arguments, Received extends Arguments, Handled, Answered>
  extends OperationRow {
  readonly takes: Takes<Sent, Received>;
  readonly answers: Answers<Handled, Answered>;
}

type Arguments = readonly unknown[];

export type Takes<Sent extends Arguments, Received extends Arguments = Sent> = OperationRow["takes"] & {
  readonly types?: (sent: Sent) => Received;
};

export type Answers<Handled, Answered = Handled> = OperationRow["answers"] & {
  readonly types?: (handled: Handled) => Answered;
};

export const call = <Sent extends Arguments, Received extends Arguments, Handled, Answered>(
  channel: string,
  takes: Takes<Sent, Received>,
  answers: Answers<Handled, Answered>,
): Operation<Sent, Received, Handled, Answered> => ({ channel, takes, answers });

export const nothing: Takes<[]> = { readers: [] };

/** Arguments in order. The type names them, so that a call explains itself. */
export const takes = <Args extends Arguments>(
  ...readers: { readonly [Index in keyof Args]-?: Reader<Args[Index], unknown> }
): Takes<Args> => ({ readers });

export const takesRecord = <R extends Readonly<Record<string, Reader<unknown, unknown>>>>(
  readers: R,
): Takes<[request: SentRecord<R>], [request: ReceivedRecord<R>]> => ({ readers: [record(readers)] });

/** One argument that a service of the main process checks as a whole. */
export const takesUnread = <Sent>(): Takes<[value: Sent], [value: unknown]> => ({ readers: [unread()] });

export const withWindow = <Sent extends Arguments, Received extends Arguments>(
  inner: Takes<Sent, Received>,
): Takes<Sent, [windowId: number, ...Received]> => ({ readers: inner.readers, isWindowNamed: true });

export const value = <Value>(...neutral: [] | [neutral: Value]): Answers<Value> => ({
  form: "value",
  ...(neutral.length === 1 && { neutral }),
});

export const settings: Answers<PublicSettings> = { form: "settings" };

export const result = <Fields = unknown>(): Answers<Fields, IpcResult<Readonly<Fields>>> => ({
  form: "result",
});

export const noAnswer: Answers<void, never> = { form: "none", neutral: [undefined] };
