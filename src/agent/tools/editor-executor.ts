/*
 * Turns one `editor` call into a change of one file and a sentence about it. An input without
 * old_text and without a meaningful insert_line writes the whole file; otherwise the file is read,
 * changed by `replaceText` or `insertLines`, and written back. Everything runs in the callback of
 * `editFiles`, which touches the disk only after the callback has succeeded, so an error thrown
 * here leaves the file as it was.
 */
import { z } from "zod";
import { countOf, describeRanges } from "./describe-changes.ts";
import { type EditOptions, editFiles } from "./file-edits.ts";
import { type PlacedHunk, placeHunks } from "./patch/place-hunks.ts";
import { applyHunks, type ChangedText, dominantLineEnding, splitLines } from "./patch/text-lines.ts";

/**
 * The schema lets fields through that exclude each other; `editorExecutor` decides which of them
 * count.
 */
export const editorInput = z.object({
  path: z.string().min(1).describe("The file, relative to the working folder or absolute."),
  old_text: z
    .string()
    .optional()
    .describe("The text to replace, exactly as it stands in the file. It must occur only once."),
  new_text: z.string().describe("The text that takes its place, is inserted, or makes up the new file."),
  insert_line: z
    .int()
    .min(0)
    .optional()
    .describe("In place of old_text: insert new_text after this line; 0 is the top of the file."),
  replace_all: z.boolean().optional().describe("Replace every occurrence of old_text."),
  overwrite: z
    .boolean()
    .optional()
    .describe("Without old_text and insert_line: replace a file that exists already."),
});

export type EditorInput = z.infer<typeof editorInput>;

/** Carries out one `editor` call on a file below a folder, and returns a description of what was done. */
export function editorExecutor(input: EditorInput, cwd: string, options: EditOptions = {}): Promise<string> {
  const { path, new_text: newText } = input;
  return editFiles(cwd, options, async (edits) => {
    const isThere = await edits.exists(path);
    // Models fill every field: with overwrite, or for a new file, an insert_line of 0 is only its empty value.
    const isWholeFile =
      input.insert_line === undefined || (input.insert_line === 0 && (input.overwrite || !isThere));
    if (!input.old_text && isWholeFile) {
      if (isThere && !input.overwrite) {
        throw new Error(`${path} exists already. Give old_text to change a part of it, or set overwrite.`);
      }
      await edits.write(path, newText);
      return `${isThere ? "Replaced" : "Created"} ${path} (${countOf(splitLines(newText).length, "line")})`;
    }
    // Only an insert_line above 0, or none of the cases before, gets here: with overwrite set, 0
    // was already taken as a whole-file write.
    if (!input.old_text && input.overwrite)
      throw new Error("Give either insert_line or overwrite, not both.");
    const text = await edits.read(path);
    // old_text wins over insert_line when both are filled, and an empty old_text counts as absent.
    const changed = input.old_text
      ? replaceText(text, input.old_text, newText, input.replace_all ?? false)
      : insertLines(text, newText, input.insert_line ?? 0);
    if (changed.text === text) throw new Error("The new text is the same as the old one.");
    await edits.write(path, changed.text);
    return `Updated ${path}${describeRanges(changed.ranges)}`;
  });
}

/**
 * Tries the loosest match last: the exact text, the text with the file's line endings, the text
 * without copied line numbers, and at last whole lines through `replaceLines`. Each recursion has
 * a shorter old_text, so it ends.
 */
function replaceText(text: string, oldText: string, newText: string, all: boolean): ChangedText {
  const ending = dominantLineEnding(splitLines(text));
  const inFile = (part: string) => part.replace(/\r?\n/g, ending);
  const sought = text.includes(oldText) ? oldText : inFile(oldText);
  // One more part than there are occurrences, so a single part means that nothing matched.
  const parts = text.split(sought);
  if (parts.length === 1) {
    const unnumbered = withoutLineNumbers(oldText);
    return unnumbered === oldText
      ? replaceLines(text, oldText, newText)
      : replaceText(text, unnumbered, withoutLineNumbers(newText), all);
  }

  // Line numbers count from 1. For "x\ny\nx\n" and the sought "x\n", the parts are "", "y\n" and
  // "", which gives the starts 1 and 3.
  const starts: number[] = [];
  let line = 1;
  for (const part of parts.slice(0, -1)) {
    line += breaksIn(part);
    starts.push(line);
    line += breaksIn(sought);
  }
  if (starts.length > 1 && !all) {
    const shown = starts.slice(0, 20).join(", ") + (starts.length > 20 ? ", …" : "");
    throw new Error(
      `old_text occurs ${starts.length} times, at lines ${shown}. ` +
        "Add lines around the right one, or set replace_all.",
    );
  }
  const replacement = inFile(newText);
  // A final line break opens no further line: "p\nq\n" has height 1 and so covers two lines.
  const height = breaksIn(replacement.replace(/\n$/, ""));
  const growth = breaksIn(replacement) - breaksIn(sought);
  // Starts refer to the old text, so each is moved by what the replacements before it added. With
  // starts 1 and 3, "x\n" replaced by "p\nq\n" grows by 1, and the ranges become 1–2 and 4–5.
  const ranges = starts.map((start, index) => {
    const first = start + index * growth;
    return [first, first + height] as const;
  });
  // Joining inserts the replacement literally, whereas `String.replace` would interpret a "$&" in
  // it.
  return { text: parts.join(replacement), ranges };
}

/** Models sometimes copy the line numbers that precede the lines they have read. */
const withoutLineNumbers = (text: string) =>
  text.split("\n").every((line) => line === "" || /^\d+\t/.test(line)) ? text.replace(/^\d+\t/gm, "") : text;

const breaksIn = (text: string) => text.split("\n").length - 1;

/** Matches whole lines even if trailing whitespace or indentation differ. */
function replaceLines(text: string, oldText: string, newText: string): ChangedText {
  const lines = splitLines(text).map((line) => line.text);
  const removed = linesOf(oldText).map((line) => ({ kind: "remove", text: line }) as const);
  const hunk = { lines: [...removed, ...addedLines(newText)], anchors: [], isAtEnd: false };
  return applyHunks(text, placeHunks(lines, [hunk]));
}

function insertLines(text: string, newText: string, after: number): ChangedText {
  const count = splitLines(text).length;
  if (after > count) throw new Error(`The file has only ${countOf(count, "line")}.`);
  // Nothing is removed, and the identity `indent` keeps the new lines as given. An `after` equal
  // to the line count appends at the end.
  const place: PlacedHunk = { start: after, lines: addedLines(newText), indent: (line) => line };
  return applyHunks(text, [place]);
}

const addedLines = (text: string) => linesOf(text).map((line) => ({ kind: "add", text: line }) as const);

const linesOf = (text: string) => splitLines(text).map((line) => line.text);
