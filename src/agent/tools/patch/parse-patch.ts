import { type PatchHeader, patchHeaders } from "../../../shared/threads/patch-text.ts";

export type PatchOperation =
  | { readonly kind: "add"; readonly path: string; readonly lines: readonly string[] }
  | { readonly kind: "delete"; readonly path: string }
  | {
      readonly kind: "update";
      readonly path: string;
      readonly moveTo?: string;
      readonly hunks: readonly Hunk[];
    };

/** One change to a file: the lines that are there, and what replaces them. */
export interface Hunk {
  readonly lines: readonly HunkLine[];
  /** From "@@ text" lines: lines of the file at or above the place, outermost first. */
  readonly anchors: readonly string[];
  /** From "@@ -12,3 +12,4 @@": about where the place is. */
  readonly nearLine?: number;
  readonly isAtEnd: boolean;
}

export interface HunkLine {
  readonly kind: "context" | "remove" | "add";
  readonly text: string;
  /** For context that begins with a blank: the whole line, in case that blank is indentation and no mark. */
  readonly unshortened?: string;
}

/** Errors name the line of the patch, so that the model can correct it. */
export function parsePatch(patch: string): readonly PatchOperation[] {
  const all = patch.split(/\r?\n/).map((text, index) => ({ text, number: index + 1 }));
  const isMark = ({ text }: PatchLine, mark: string) => text.trim() === `*** ${mark} Patch`;
  const begin = all.findIndex((line) => isMark(line, "Begin"));
  const end = all.findLastIndex((line, index) => index > begin && isMark(line, "End"));
  if (begin < 0) throw new Error('The patch must start with the line "*** Begin Patch".');
  if (end < 0) throw new Error('The patch has no line "*** End Patch"; it may have been cut off.');

  const sections: { header: PatchHeader; body: PatchLine[] }[] = [];
  for (const line of all.slice(begin + 1, end)) {
    // Several patches in one text count as one.
    if (isMark(line, "Begin") || isMark(line, "End")) continue;
    const header = headerIn(line);
    const current = sections.at(-1);
    if (header && header.action !== "Move") sections.push({ header, body: [] });
    else if (current) current.body.push(line);
    else if (line.text.trim())
      fail(line, 'expected "*** Add File: ", "*** Update File: " or "*** Delete File: "');
  }
  if (sections.length === 0) throw new Error("The patch names no file.");
  return sections.map(({ header, body }) => parseSection(header, withoutBlankEnd(body)));
}

interface PatchLine {
  readonly text: string;
  readonly number: number;
}

/** Parsed the same way as by the permission guard, so that no file is touched that the guard did not see. */
const headerIn = (line: PatchLine | undefined) =>
  line?.text.startsWith("*** ") ? patchHeaders(line.text)[0] : undefined;

function parseSection({ action, path }: PatchHeader, body: readonly PatchLine[]): PatchOperation {
  const [first] = body;
  if (action === "Delete") {
    if (first) fail(first, `"*** Delete File: ${path}" takes no further lines`);
    return { kind: "delete", path };
  }
  if (action === "Add") return { kind: "add", path, lines: withoutDiffHeader(body, path).map(addedLine) };
  const moveTo = headerIn(first)?.path;
  const hunks = parseHunks(withoutDiffHeader(moveTo ? body.slice(1) : body, moveTo ?? path));
  if (hunks.length === 0 && !moveTo) throw new Error(`The patch changes nothing in ${path}.`);
  return { kind: "update", path, hunks, ...(moveTo && { moveTo }) };
}

/** Models that know git repeat the file's name in its way: "--- a/f" and "+++ b/f", perhaps below "diff --git". */
function withoutDiffHeader(body: readonly PatchLine[], path: string): readonly PatchLine[] {
  const start = body.findIndex(({ text }) => !/^(?:diff --git|index|new file mode) /.test(text));
  const name = path.split(/[\\/]/).at(-1) ?? "";
  const [before, after] = [body[start]?.text, body[start + 1]?.text];
  const isHeader = before?.startsWith("--- ") && after?.startsWith("+++ ") && after.includes(name);
  if (!isHeader) return body;
  const isWholeFile = body[start + 2]?.text.startsWith("@@ -0,0 ");
  return body.slice(start + (isWholeFile ? 3 : 2));
}

function addedLine(line: PatchLine): string {
  if (line.text !== "" && !line.text.startsWith("+")) fail(line, 'each line of a new file starts with "+"');
  return line.text.slice(1);
}

function parseHunks(body: readonly PatchLine[]): readonly Hunk[] {
  const hunks: Hunk[] = [];
  let lines: HunkLine[] = [];
  let anchors: string[] = [];
  let nearLine: number | undefined;
  const finish = (isAtEnd: boolean) => {
    if (lines.length > 0) hunks.push({ lines, anchors, isAtEnd, ...(nearLine && { nearLine }) });
    lines = [];
    anchors = [];
    nearLine = undefined;
  };
  for (const line of body) {
    if (line.text.startsWith("@@")) {
      if (lines.length > 0) finish(false);
      const numbers = /^@@ -(\d+)(?:,\d+)? \+\d+(?:,\d+)? @@/.exec(line.text);
      const anchor = line.text.slice(2).replace(/@@$/, "").trim();
      if (numbers) nearLine = Number(numbers[1]);
      else if (anchor) anchors.push(anchor);
    } else if (line.text.trim() === "*** End of File") finish(true);
    else if (line.text.startsWith("*** ")) fail(line, `"${line.text.trim()}" can't stand here`);
    else if (!line.text.startsWith("\\ No newline at end")) lines.push(parseHunkLine(line.text));
  }
  finish(false);
  return hunks;
}

/** Context that lost its leading blank is still context: it is only compared, never written. */
function parseHunkLine(text: string): HunkLine {
  if (text.startsWith("+")) return { kind: "add", text: text.slice(1) };
  if (text.startsWith("-")) return { kind: "remove", text: text.slice(1) };
  return {
    kind: "context",
    ...(text.startsWith(" ") ? { text: text.slice(1), unshortened: text } : { text }),
  };
}

/** Blank lines before the next file's header only separate the two. */
function withoutBlankEnd(body: readonly PatchLine[]): readonly PatchLine[] {
  return body.slice(0, body.findLastIndex((line) => line.text !== "") + 1);
}

function fail(line: PatchLine, reason: string): never {
  throw new Error(`Line ${line.number} of the patch: ${reason}.`);
}
