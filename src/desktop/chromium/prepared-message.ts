import { setImmediate } from "node:timers/promises";
import { hasLongList, pack, packInTurns } from "./json-in-turns.ts";
import type { Packed, ToPage } from "./page-messages.ts";

/** Encoding megabytes in one step would block the main process for more than a frame. */
const charactersAtOnce = 256 * 1024;

type Unpacked<Message> = Message extends unknown
  ? { readonly [Field in keyof Message]: Message[Field] extends Packed ? unknown : Message[Field] }
  : never;

/** A message that is serialised once for all windows. */
export class PreparedMessage {
  /** Whether it is the reply to a call, which the page may be awaiting. */
  readonly isAnswer: boolean;
  /** Present while a long message is still being serialised. */
  completion: Promise<void> | undefined;
  /** Its JSON, which is not joined because it can be megabytes. */
  pieces: readonly string[] = [];
  length = 0;

  constructor(message: Unpacked<ToPage>) {
    this.isAnswer = message.kind === "answer" || message.kind === "failure";
    const name = (["value", "change"] as const).find((field) => field in message) ?? "none";
    const { [name]: content, ...rest }: Readonly<Record<string, unknown>> = message;
    if (hasLongList(content)) {
      const head = `${JSON.stringify(rest).slice(0, -1)},"${name}":`;
      this.completion = packInTurns(content).then((pieces) => {
        this.completion = undefined;
        this.complete([head, ...pieces, "}"]);
      });
    } else {
      this.complete([JSON.stringify(name in message ? { ...rest, [name]: pack(content) } : rest)]);
    }
  }

  private complete(pieces: readonly string[]): void {
    this.pieces = pieces;
    this.length = pieces.reduce((sum, piece) => sum + piece.length, 0);
  }
}

/** Returns the messages as one JSON list, without joining their texts first. */
export async function encodeList(messages: readonly PreparedMessage[]): Promise<Buffer> {
  const all = ["[", ...messages.flatMap(({ pieces }, index) => (index > 0 ? [",", ...pieces] : pieces)), "]"];
  // Room for the worst case, because counting the bytes takes longer than writing them.
  const bytes = Buffer.allocUnsafe(all.reduce((sum, piece) => sum + piece.length * 3, 0));
  let used = 0;
  let characters = 0;
  for (const piece of all) {
    for (let start = 0; start < piece.length; ) {
      if (characters >= charactersAtOnce) {
        await setImmediate();
        characters = 0;
      }
      let end = start + charactersAtOnce;
      if (/[\uD800-\uDBFF]/.test(piece.charAt(end - 1))) end++;
      const part = piece.slice(start, end);
      used += bytes.write(part, used);
      characters += part.length;
      start = end;
    }
  }
  return bytes.subarray(0, used);
}
