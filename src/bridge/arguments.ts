import { isRecord } from "../shared/is-record.ts";
import type { PlainMessageKey } from "../shared/texts/message-types.ts";

/**
 * Validates one argument of a call from a page. Whatever a page sends, a handler receives the type that its
 * row in the table of operations declares. A reader either coerces a value or rejects it.
 */
export interface Reader<Received, Sent = Received> {
  (value: unknown): Received;
  /** What a page sends; it exists as a type only. */
  readonly sent?: readonly [Sent];
}

/** An invalid argument. An operation with a neutral answer returns that; others show the message. */
export class WrongArgument extends Error {
  readonly textKey: PlainMessageKey;

  constructor(textKey: PlainMessageKey = "core.main.errors.invalidRequest") {
    super(textKey);
    this.textKey = textKey;
  }
}

const reader = <Received, Sent = Received>(read: (value: unknown) => Received): Reader<Received, Sent> =>
  read;

/** A value that passes the test, or a refusal with its own text. */
export const only = <Value>(
  test: (value: unknown) => value is Value,
  textKey?: PlainMessageKey,
): Reader<Value> =>
  reader((value) => {
    if (!test(value)) throw new WrongArgument(textKey);
    return value;
  });

const isText = (value: unknown): value is string => typeof value === "string";

export const textOr = (textKey?: PlainMessageKey): Reader<string> => only(isText, textKey);
export const text = textOr();
export const yesOrNo = only((value): value is boolean => typeof value === "boolean");
export const number = only((value): value is number => typeof value === "number");
export const filledText = (textKey?: PlainMessageKey): Reader<string> =>
  only((value): value is string => isText(value) && value.trim() !== "", textKey);
export const oneOf = <const Value extends string>(
  values: readonly Value[],
  textKey?: PlainMessageKey,
): Reader<Value> => only((value): value is Value => values.some((choice) => choice === value), textKey);

/** Anything but a string becomes the empty string. */
export const anyText = reader<string>((value) => (isText(value) ? value : ""));

/** Only exactly true counts. */
export const flag = reader<boolean>((value) => value === true);
export const optionalFlag = reader<boolean, boolean | undefined>((value) => value === true);

/** The handler checks the value itself. */
export const unread = <Sent>(): Reader<unknown, Sent> => reader((value) => value);

/** Uses the fallback for a value that the inner reader rejects. */
export const orElse = <Received, Sent, const Fallback>(
  inner: Reader<Received, Sent>,
  fallback: Fallback,
): Reader<Received | Fallback, Sent> =>
  reader((value) => {
    try {
      return inner(value);
    } catch (error) {
      if (error instanceof WrongArgument) return fallback;
      throw error;
    }
  });

/** The same for what a page may leave out. */
export const optional = <Received, Sent>(
  inner: Reader<Received, Sent>,
): Reader<Received | undefined, Sent | undefined> => orElse(inner, undefined);

/** The empty string also counts as omitted. */
export const optionalText = optional(only((value): value is string => isText(value) && value !== ""));

/** The entries that the inner reader accepts; anything but a list has none. */
export const listOf = <Entry>(
  inner: Reader<Entry>,
  limit = Number.POSITIVE_INFINITY,
): Reader<readonly Entry[], readonly Entry[] | undefined> =>
  reader((value) => {
    const entries: Entry[] = [];
    for (const entry of Array.isArray(value) ? value : []) {
      if (entries.length >= limit) break;
      const read = orElse(inner, undefined)(entry);
      if (read !== undefined) entries.push(read);
    }
    return entries;
  });

/** Thread ids, without duplicates and limited to what one call can handle. */
export const idList = reader<readonly string[]>((value) => {
  const id = only((entry): entry is string => isText(entry) && entry.length > 0 && entry.length < 100);
  return [...new Set(listOf(id)(value))].slice(0, 200);
});

type Readers = Readonly<Record<string, Reader<unknown, unknown>>>;
type ReceivedBy<R> = R extends Reader<infer Received, infer _> ? Received : never;
type SentTo<R> = R extends { readonly sent?: readonly [infer Sent] } ? Sent : never;
/** The same type, expanded for display in an editor. */
type Plain<T> = T extends infer Fields ? { [Key in keyof Fields]: Fields[Key] } : never;

export type ReceivedRecord<R extends Readers> = Plain<{ readonly [Key in keyof R]: ReceivedBy<R[Key]> }>;
/** A field that may be undefined may be left out. */
export type SentRecord<R extends Readers> = Plain<
  {
    readonly [Key in keyof R as undefined extends SentTo<R[Key]> ? never : Key]: SentTo<R[Key]>;
  } & {
    readonly [Key in keyof R as undefined extends SentTo<R[Key]> ? Key : never]?: SentTo<R[Key]>;
  }
>;

/** Reads field by field, in this order. Anything but a record has no fields. */
export const record = <R extends Readers>(readers: R): Reader<ReceivedRecord<R>, SentRecord<R>> =>
  reader((value) => {
    const fields = isRecord(value) ? value : {};
    const read = Object.entries(readers).map(([key, readField]) => [key, readField(fields[key])]);
    return Object.fromEntries(read) as ReceivedRecord<R>;
  });
