import { isUtf8 } from "node:buffer";
import { join } from "node:path";

/*
 * To git a file name is a sequence of bytes. Here each byte is one character, so that no encoding loses
 * anything.
 */

/** Parses NUL-terminated names; a name may contain any other byte. */
export const toNames = (output: Buffer): string[] => output.toString("latin1").split("\0").filter(Boolean);

/** Passes output that arrives in chunks on in portions that end with a whole name. */
export function inWholeNames(take: (portion: Buffer) => void): (chunk: Buffer) => void {
  let rest = Buffer.alloc(0);
  return (chunk) => {
    const first = chunk.indexOf(0) + 1;
    const last = chunk.lastIndexOf(0) + 1;
    // Only the name that was cut is copied.
    if (first > 0) take(Buffer.concat([rest, chunk.subarray(0, first)]));
    if (last > first) take(chunk.subarray(first, last));
    rest = Buffer.concat(first > 0 ? [chunk.subarray(last)] : [rest, chunk]);
  };
}

/** For git's standard input. */
export const toInput = (names: readonly string[]): Buffer => Buffer.from(names.join("\0"), "latin1");

export const toName = (text: string): string => Buffer.from(text).toString("latin1");

export const toText = (name: string): string => Buffer.from(name, "latin1").toString();

/** Returns a Buffer only if the name is not valid text. */
export function toPath(folder: string, name: string): string | Buffer {
  const bytes = Buffer.from(name, "latin1");
  return isUtf8(bytes) ? join(folder, bytes.toString()) : Buffer.concat([Buffer.from(`${folder}/`), bytes]);
}

/** The folders above it, the top one first. */
export function foldersAbove(name: string): readonly string[] {
  const parts = name.split("/");
  return parts.slice(1).map((_, index) => parts.slice(0, index + 1).join("/"));
}
