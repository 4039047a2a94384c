import type { MessageArguments } from "../../locales/en/arguments.ts";
import type { EnglishBundle } from "./catalogue.ts";

type KeysOf<Texts, Prefix extends string> = {
  [Name in keyof Texts & string]: Texts[Name] extends string
    ? `${Prefix}${Name}`
    : KeysOf<Texts[Name], `${Prefix}${Name}.`>;
}[keyof Texts & string];

/** Every key of the English catalogue. The texts under "win" and "linux" replace others there and are never asked for. */
export type MessageKey = KeysOf<Omit<EnglishBundle, "win" | "linux">, "">;

/** The keys whose texts take no arguments; a table of labels holds these. */
export type PlainMessageKey = Exclude<MessageKey, keyof MessageArguments>;

/** For a key that is put together from a value: whatever any of its texts takes. */
export type ArgumentsOf<Key extends MessageKey> = (
  Key extends keyof MessageArguments
    ? (argument: MessageArguments[Key]) => void
    : never
) extends (argument: infer Arguments) => void
  ? Arguments
  : never;
