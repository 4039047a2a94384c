/*
 * Runs the read tool on real files that differ in line endings, encoding, length and kind, and
 * compares the answers a model would get. The folder is filled once and shared, which works
 * because the tests only read from it. Expected texts are mostly spelled out whole, so a change to
 * the wording of a note or a problem has to be made here as well.
 */
import { execFileSync } from "node:child_process";
import { join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import { folderWith, toolContext } from "../testing/test-folder.ts";
import { readFilesTool } from "./read-files.ts";

const picture = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR4nGNgYGD4DwABBAEAX+XDSwAAAABJRU5ErkJggg==",
  "base64",
);

/**
 * Set by `beforeAll`, thus still empty while the tables of cases are built; `read` uses it only
 * when a test runs.
 */
let root = "";
beforeAll(async () => {
  root = await folderWith({
    "a.txt": "one\r\ntwo ğ\nthree",
    "long.txt": Array.from({ length: 10_000 }, (_, index) => `line ${index + 1}\n`).join(""),
    "wide.txt": `${"é".repeat(60_000)}\nnext\n`,
    "many.txt": `${"x".repeat(999)}\n`.repeat(100),
    "empty.txt": "",
    "latin.txt": Buffer.from("caf\xe9\n", "latin1"),
    "wide-characters.txt": Buffer.from("\ufeffone\ntwo\n", "utf16le"),
    "data.bin": Buffer.from([1, 0, 2]),
    "picture.dat": picture,
    "src/utils.ts": "x\n",
  });
  // A pipe can't be made by writing content, so this needs a system with the `mkfifo` command.
  execFileSync("mkfifo", [join(root, "pipe")]);
});

/**
 * Takes `unknown`, so that cases can pass a single `path`, a bare string or an empty list.
 */
const read = async (input: unknown) => readFilesTool(root).execute(input, toolContext());

test.each<[string, unknown, string]>([
  ["a whole file", { paths: ["a.txt"] }, "1\tone\n2\ttwo ğ\n3\tthree"],
  [
    "some lines",
    { paths: ["a.txt"], start_line: 2, end_line: 2 },
    "2\ttwo ğ\n\n[Showing lines 2-2 of 3. Read further with start_line/end_line.]",
  ],
  ["an empty file", { path: "empty.txt" }, "(empty file)"],
  [
    "another encoding",
    { paths: ["latin.txt"] },
    "1\tcafé\n\n[The file is not UTF-8; it is shown as Windows-1252.]",
  ],
  [
    "wide characters",
    { paths: ["wide-characters.txt"] },
    "1\tone\n2\ttwo\n\n[The file is UTF-16LE, not UTF-8.]",
  ],
  ["a folder", { paths: "src" }, "utils.ts"],
  [
    "the second of two files",
    { paths: ["none", "src/utils.ts"] },
    "none does not exist.\n\n=== src/utils.ts ===\n1\tx",
  ],
])("%s can be read", async (_name, input, expected) => {
  expect(await read(input)).toBe(expected);
});

// The cases meet different limits: 2,000 lines from the start, the end of the file, 2,000 lines
// before the requested end (5,000 + 1,999 = 6,999), and 48,000 characters at 1,000 for each line
// with its break.
test.each([
  ["long.txt", { start_line: 1 }, 1, 2_000, 10_000],
  ["long.txt", { start_line: 9_990 }, 9_990, 10_000, 10_000],
  ["long.txt", { start_line: 5_000, end_line: 9_000 }, 5_000, 6_999, 10_000],
  ["many.txt", {}, 1, 48, 100],
])("of %s, read with %o, whole lines %i to %i of %i are shown", async (path, range, first, last, count) => {
  const answer = String(await read({ paths: [path], ...range }));
  // None of these files has an empty line, so the first blank line separates the text from the
  // note.
  const [text = "", note] = answer.split("\n\n");
  expect(text.startsWith(`${first}\t`)).toBe(true);
  expect(text.split("\n").length).toBe(last - first + 1);
  expect(note).toContain(`[Showing lines ${first}-${last} of ${count}.`);
});

// The line has 60,000 characters of two bytes each. Its 120,000 bytes stay below the four bytes
// allowed per character, so the cut to 48,000 happens after decoding.
test("a line that is too long is cut between two characters", async () => {
  const answer = String(await read({ paths: ["wide.txt"] }));
  expect(answer).toMatch(/^1\té{48000}\n\n\[Line 1 is too long[^\]]*\]\n\[Showing lines 1-1 of 2\./);
});

test("a picture is shown as one, whatever its name", async () => {
  // One picture makes the whole answer a list of blocks, with the text file as a block of its own.
  expect(await read({ paths: ["picture.dat", "a.txt"], end_line: 1 })).toEqual([
    { type: "text", text: "picture.dat" },
    { type: "image", mediaType: "image/png", data: picture.toString("base64") },
    { type: "text", text: expect.stringContaining("1\tone") },
  ]);
});

test.each([
  [{ paths: ["lib/Utils.js"] }, "lib/Utils.js does not exist. There is src/utils.ts."],
  [{ paths: ["data.bin"] }, "data.bin is a binary file (3 bytes)."],
  [{ paths: ["a.txt"], start_line: 4 }, "a.txt has only 3 lines."],
  [{ paths: ["a.txt"], start_line: 3, end_line: 2 }, "end_line lies before start_line"],
  [{ paths: ["pipe"] }, "pipe is neither a file nor a folder."],
  [{ paths: [] }, "Wrong input"],
])("reading %o fails with the reason", async (input, reason) => {
  // A string given to `toThrow` needs to be only a part of the message.
  await expect(read(input)).rejects.toThrow(reason);
});
