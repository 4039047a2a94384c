import { isUtf8 } from "node:buffer";
import type { DiffHunk, ReviewFile } from "../../../shared/projects/changes.ts";

export interface FileDiff extends ReviewFile {
  readonly hunks: readonly HunkDiff[];
}

export interface HunkDiff extends DiffHunk {
  /** This change alone, one character for each byte. Missing where only the whole file can change. */
  readonly patch?: string;
}

/** So that neither the person's settings nor the repository's change what a diff looks like. */
export const diffFormat = [
  "--patch",
  "--unified=3",
  "--inter-hunk-context=0",
  "--no-color",
  "--no-ext-diff",
  "--no-renames",
  "--no-textconv",
  "--src-prefix=a/",
  "--dst-prefix=b/",
  "--submodule=short",
  "--ignore-submodules=dirty",
];

/** Above this size git reports only that a file differs. */
export const diffSettings = { "core.bigFileThreshold": "8m" };

/** Reads a patch in the form of `diffFormat`. */
export function parseDiff(output: Buffer): readonly FileDiff[] {
  // One character for each byte: nothing is lost, whatever the encoding is.
  const text = `\n${output.toString("latin1").replace(/\n$/, "")}`;
  // Every content line has a prefix character, so these can only be git's own markers.
  const [, ...files] = text.replaceAll(/\n\* Unmerged path [^\n]*/g, "").split("\ndiff --git ");
  return joinHalves(
    files.map((file) => {
      const [header, ...hunks] = file.split("\n@@ ");
      return toFileDiff(
        `diff --git ${header}\n`,
        hunks.map((hunk) => `@@ ${hunk}\n`),
      );
    }),
  );
}

/** Git shows a file that became a link as a deletion and an addition; they are joined into one change. */
function joinHalves(files: readonly FileDiff[]): readonly FileDiff[] {
  return files.flatMap((file, at) => {
    const { path, additions, deletions, hunks } = file;
    const next = files[at + 1];
    if (files[at - 1]?.path === path) return [];
    if (next?.path !== path) return [file];
    return [
      {
        ...file,
        status: "M",
        additions: additions + next.additions,
        deletions: deletions + next.deletions,
        hunks: [...hunks, ...next.hunks].map(({ header, lines }, index) => ({ index, header, lines })),
      },
    ];
  });
}

function toFileDiff(header: string, hunkTexts: readonly string[]): FileDiff {
  const isDeleted = /^deleted file mode /m.test(header);
  const isNew = /^new file mode /m.test(header);
  // A change of the file's mode is accepted with the whole file, not with one hunk.
  const patchHeader = header.replace(/^(?:old|new) mode .*\n/gm, "");
  const isWhole = isNew || /^index .* 160000$/m.test(header);
  const hunks = hunkTexts.map((text, index): HunkDiff => {
    const [first = "", ...lines] = decodeText(text).slice(0, -1).split("\n");
    const hunk = { index, header: first, lines };
    return isWhole ? hunk : { ...hunk, patch: patchHeader + text };
  });
  return {
    path: readPath(header),
    status: isDeleted ? "D" : isNew ? "A" : "M",
    additions: countLines(hunks, "+"),
    deletions: countLines(hunks, "-"),
    hunks,
    binary: /^Binary files /m.test(header),
  };
}

function countLines(hunks: readonly DiffHunk[], sign: string): number {
  let count = 0;
  for (const { lines } of hunks) for (const line of lines) if (line.startsWith(sign)) count++;
  return count;
}

/** The first line holds the same name twice: "diff --git a/NAME b/NAME". */
function readPath(header: string): string {
  const names = header.slice("diff --git ".length, header.indexOf("\n"));
  const name = names.slice((names.length + 1) / 2);
  if (!name.startsWith('"')) return decodeText(name.slice(2));
  const plain = name
    .slice(3, -1)
    .replaceAll(/\\(\d{3}|.)/g, (_, code: string) =>
      code.length === 3 ? String.fromCharCode(Number.parseInt(code, 8)) : (escapes[code] ?? code),
    );
  return decodeText(plain);
}

const escapes: Readonly<Record<string, string>> = {
  a: "\x07",
  b: "\b",
  f: "\f",
  n: "\n",
  r: "\r",
  t: "\t",
  v: "\v",
};

/** Text of unknown encoding for people to read, given as one character for each byte. */
export function decodeText(bytes: string): string {
  if (!/[\x80-\xff]/.test(bytes)) return bytes;
  const buffer = Buffer.from(bytes, "latin1");
  return isUtf8(buffer) ? buffer.toString() : bytes;
}
