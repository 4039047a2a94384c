import { isUtf8 } from "node:buffer";
import { join } from "node:path";

/*
 * To git the name of a file is a row of bytes. Here it has one character for each of them, so that nothing is
 * lost, whatever its encoding is.
 */

/** From output that has a NUL after each name, because a name may hold anything else. */
export const toNames = (output: Buffer): string[] => output.toString("latin1").split("\0").filter(Boolean);

/** For git's standard input. */
export const toInput = (names: readonly string[]): Buffer => Buffer.from(names.join("\0"), "latin1");

export const toName = (text: string): string => Buffer.from(text).toString("latin1");

export const toText = (name: string): string => Buffer.from(name, "latin1").toString();

/** Only as bytes when it can't be told as text. */
export function toPath(folder: string, name: string): string | Buffer {
  const bytes = Buffer.from(name, "latin1");
  return isUtf8(bytes) ? join(folder, bytes.toString()) : Buffer.concat([Buffer.from(`${folder}/`), bytes]);
}

/** The folders above it, the top one first. */
export function foldersAbove(name: string): readonly string[] {
  const parts = name.split("/");
  return parts.slice(1).map((_, index) => parts.slice(0, index + 1).join("/"));
}
