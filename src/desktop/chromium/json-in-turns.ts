import { createYielder } from "../../shared/node/pause.ts";
import { markValue } from "./message-format.ts";
import type { Packed } from "./page-messages.ts";

/** Longer lists, such as the items of a whole conversation, are serialised in portions. */
const longList = 200;
const itemsAtOnce = 20;
/** How deep in a message such a list is looked for. */
const maxDepth = 5;

export function pack(value: unknown): Packed {
  const marked = markValue(value, (bytes) => Buffer.from(bytes).toString("base64"));
  return { value: marked, isMarked: marked !== value };
}

/** Serialising such a value in one step could block the main process for more than a frame. */
export function hasLongList(value: unknown, depth = maxDepth): boolean {
  if (Array.isArray(value)) return value.length > longList;
  return (
    depth > 0 && isPlainRecord(value) && Object.values(value).some((field) => hasLongList(field, depth - 1))
  );
}

/** The JSON of the packed value, in pieces that were written in several turns of the event loop. */
export async function packInTurns(value: unknown): Promise<readonly string[]> {
  const pause = createYielder();
  const pieces: string[] = ['{"value":'];
  let isMarked = false;

  const write = (part: unknown): string => {
    const packed = pack(part);
    isMarked ||= packed.isMarked;
    return JSON.stringify(packed.value);
  };
  const add = async (part: unknown, depth: number): Promise<void> => {
    if (!hasLongList(part, depth)) {
      pieces.push(write(part));
    } else if (Array.isArray(part)) {
      pieces.push("[");
      for (let start = 0; start < part.length; start += itemsAtOnce) {
        await pause();
        const portion = write(part.slice(start, start + itemsAtOnce)).slice(1, -1);
        pieces.push(start > 0 ? `,${portion}` : portion);
      }
      pieces.push("]");
    } else {
      let separator = "{";
      for (const [name, field] of Object.entries(part as object)) {
        pieces.push(`${separator}${JSON.stringify(name)}:`);
        await add(field, depth - 1);
        separator = ",";
      }
      pieces.push("}");
    }
  };
  await add(value, maxDepth);
  return [...pieces, `,"isMarked":${isMarked}}`];
}

/** Neither bytes, nor a record that `markValue` wraps as a whole. */
function isPlainRecord(value: unknown): value is Readonly<Record<string, unknown>> {
  if (typeof value !== "object" || value === null || Object.hasOwn(value, "$")) return false;
  return Object.getPrototypeOf(value) === Object.prototype && !("toJSON" in value);
}
