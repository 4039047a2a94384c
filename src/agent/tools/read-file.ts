/*
 * Turns one path into a text or image block, or into a problem phrased to follow the path in a
 * sentence. Folders are listed; for a regular file the first bytes decide between picture, binary
 * and text. Text then runs in chunks through a loop that counts the lines of the whole file but
 * keeps only bytes of the wanted window, which are decoded, cut to the character limit and
 * numbered last.
 */
import { type FileHandle, open, readdir, stat } from "node:fs/promises";
import { errorCode } from "../../shared/errors.ts";
import type { ToolContentBlock } from "../tool.ts";
import { firstPart } from "./cut-text.ts";

export type ReadResult =
  | ToolContentBlock
  /** Why there is nothing to read, worded so that the model can recover. */
  | { readonly type: "problem"; readonly text: string };

export interface ReadWindow {
  /**
   * Both bounds count from 1 and belong to the window; a missing `endLine` leaves the end to
   * `maxLines`.
   */
  readonly startLine?: number;
  readonly endLine?: number;
  readonly maxCharacters: number;
}

const maxLines = 2_000;
const maxEntries = 500;
/** Providers refuse larger pictures. */
const maxImageBytes = 3.75 * 1024 * 1024;
const chunkBytes = 256 * 1024;

/** A part of a text file with line numbers, a picture, or the entries of a folder. */
export async function readFileForModel(
  path: string,
  window: ReadWindow,
  signal: AbortSignal,
): Promise<ReadResult> {
  try {
    const status = await stat(path);
    if (status.isDirectory()) return { type: "text", text: await listFolder(path) };
    // Reading from a pipe or a device might never end.
    if (!status.isFile()) return problem("is neither a file nor a folder");
    const file = await open(path);
    try {
      return await readOpenFile(file, status.size, window, signal);
    } finally {
      await file.close();
    }
  } catch (error) {
    const code = errorCode(error);
    // Only a string code, as file system errors carry, becomes a problem; the rest goes on to the
    // caller.
    if (typeof code !== "string") throw error;
    return problem(reasons[code] ?? `can't be read (${code})`);
  }
}

const reasons: Readonly<Record<string, string>> = {
  ENOENT: "does not exist",
  ENOTDIR: "does not exist",
  EACCES: "may not be read by this user",
};

const problem = (text: string) => ({ type: "problem", text }) as const;

async function listFolder(path: string): Promise<string> {
  const entries = await readdir(path, { withFileTypes: true });
  // The slash is added before sorting and the cut comes after it, so of 512 entries the first 500
  // in sorted order are shown.
  const names = entries.map((entry) => (entry.isDirectory() ? `${entry.name}/` : entry.name)).sort();
  const more = names.length > maxEntries ? `\n\n[${names.length - maxEntries} more entries not shown.]` : "";
  return names.length === 0 ? "(empty folder)" : names.slice(0, maxEntries).join("\n") + more;
}

async function readOpenFile(
  file: FileHandle,
  size: number,
  window: ReadWindow,
  signal: AbortSignal,
): Promise<ReadResult> {
  const start = Buffer.alloc(8_000);
  // Reading at an explicit position leaves the file's own position at 0, which `readFile` below
  // relies on to return the whole picture.
  const { bytesRead } = await file.read(start, 0, start.length, 0);
  // Without this cut, the unused zeros of the buffer would make a short text file look binary.
  const head = start.subarray(0, bytesRead);
  const mediaType = imageType(head);
  if (mediaType) {
    if (size > maxImageBytes) return problem(`is a picture of ${inMegabytes(size)}, too large to show`);
    return { type: "image", mediaType, data: (await file.readFile()).toString("base64") };
  }
  const mark = head.toString("latin1", 0, 2);
  const encoding = mark === "\xff\xfe" ? "utf-16le" : mark === "\xfe\xff" ? "utf-16be" : undefined;
  // The byte order mark has to be checked first, since plain letters in UTF-16 contain zero bytes.
  if (!encoding && head.includes(0)) return problem(`is a binary file (${inMegabytes(size)})`);
  const result = await readLines(chunksOf(file, encoding, signal), window);
  if (!encoding || result.type !== "text") return result;
  return { type: "text", text: `${result.text}\n\n[The file is ${encoding.toUpperCase()}, not UTF-8.]` };
}

function imageType(head: Buffer): string | undefined {
  const text = head.toString("latin1", 0, 12);
  if (text.startsWith("\x89PNG")) return "image/png";
  if (text.startsWith("\xff\xd8\xff")) return "image/jpeg";
  if (text.startsWith("GIF8")) return "image/gif";
  // Four bytes of size stand between the two words, hence the 12 characters taken above.
  return text.startsWith("RIFF") && text.endsWith("WEBP") ? "image/webp" : undefined;
}

const inMegabytes = (bytes: number) =>
  bytes < 100_000 ? `${bytes} bytes` : `${(bytes / 1_000_000).toFixed(1)} MB`;

async function* chunksOf(file: FileHandle, encoding: string | undefined, signal: AbortSignal) {
  const decoder = encoding && new TextDecoder(encoding);
  for (let position = 0; ; ) {
    signal.throwIfAborted();
    // A new buffer each time, because `readLines` keeps views into earlier chunks, which reuse
    // would overwrite.
    const chunk = Buffer.alloc(chunkBytes);
    const { bytesRead } = await file.read(chunk, 0, chunkBytes, position);
    if (bytesRead === 0) return;
    position += bytesRead;
    const bytes = chunk.subarray(0, bytesRead);
    // Re-encoded as UTF-8, because `readLines` looks for the byte 10, which in UTF-16 can be half
    // of another character. With `stream`, a character split between two chunks is held back until
    // its rest arrives.
    yield decoder ? Buffer.from(decoder.decode(bytes, { stream: true })) : bytes;
  }
}

/** Goes through the file piece by piece: only the wanted lines are kept, however large it is. */
async function readLines(chunks: AsyncIterable<Buffer>, window: ReadWindow): Promise<ReadResult> {
  const first = window.startLine ?? 1;
  // Starting at 5,000, the limit ends the window at 6,999, even if `endLine` is 9,000.
  const last = Math.min(window.endLine ?? Number.POSITIVE_INFINITY, first + maxLines - 1);
  if (last < first) return problem("was not read: end_line lies before start_line");
  const kept: Buffer[] = [];
  let keptBytes = 0;
  let line = 1;
  // True at first, so that a file without any chunk counts 0 lines.
  let endsWithBreak = true;
  for await (const chunk of chunks) {
    // The part of this chunk inside the window: -1 means that the window hasn't begun, and a `to`
    // of 0 that it is over. The loop moves either bound when it meets the break concerned.
    let from = line >= first ? 0 : -1;
    let to = line > last ? 0 : chunk.length;
    for (let at = chunk.indexOf(10); at >= 0; at = chunk.indexOf(10, at + 1)) {
      line++;
      if (line === first) from = at + 1;
      if (line === last + 1) to = at;
    }
    endsWithBreak = chunk.at(-1) === 10;
    // A character has at most four bytes.
    if (from >= 0 && from < to && keptBytes <= window.maxCharacters * 4) {
      kept.push(chunk.subarray(from, to));
      keptBytes += to - from;
    }
  }
  // `line` is one ahead after a final break: "x\n" leaves it at 2, yet the file has 1 line.
  const count = endsWithBreak ? line - 1 : line;
  if (count === 0) return { type: "text", text: "(empty file)" };
  if (first > count) return problem(`has only ${count} lines`);
  const { text, note } = decode(Buffer.concat(kept));
  const { lines, cut } = fitCharacters(text.split("\n"), window.maxCharacters);
  // Kept text that ends with the file's final break splits into an extra empty line, which the
  // limit to `count` drops.
  const shownLast = Math.min(first + lines.length - 1, count);
  const numbered = lines
    .slice(0, shownLast - first + 1)
    .map((content, index) => `${first + index}\t${content.replace(/\r$/, "")}`);
  const notes = [
    cut && `[Line ${first} is too long to show whole; a command such as cut gives the rest.]`,
    (first > 1 || shownLast < count) &&
      `[Showing lines ${first}-${shownLast} of ${count}. Read further with start_line/end_line.]`,
    note,
  ].filter(Boolean);
  return { type: "text", text: [numbered.join("\n"), notes.join("\n")].filter(Boolean).join("\n\n") };
}

function decode(bytes: Buffer): { text: string; note?: string } {
  try {
    // The end may lie within a character.
    return { text: new TextDecoder("utf-8", { fatal: true }).decode(bytes, { stream: true }) };
  } catch {
    const text = new TextDecoder("windows-1252").decode(bytes);
    return { text, note: "[The file is not UTF-8; it is shown as Windows-1252.]" };
  }
}

/** As many whole lines as fit, but at least a part of the first. */
function fitCharacters(lines: readonly string[], limit: number): { lines: readonly string[]; cut: boolean } {
  const [first = ""] = lines;
  if (first.length > limit) return { lines: [firstPart(first, limit)], cut: true };
  let length = 0;
  // Each line counts with its break, but the last one shown needs none, hence `limit + 1`. With
  // lines of 999 characters and a limit of 48,000, 48 lines add up to 48,000 and fit; the 49th
  // makes 49,000. The first line fits by the check above, so `end` is never 0.
  const end = lines.findIndex((line) => {
    length += line.length + 1;
    return length > limit + 1;
  });
  return { lines: end < 0 ? lines : lines.slice(0, end), cut: false };
}
