/*
 * Searches a small project on disk and compares whole answers, so the order of files and the form
 * of lines are checked as well. The folder is built once and shared by all tests. It holds ignored
 * files, a link that leads outside and a very long line, and the tests also cover broken
 * expressions, paths outside the project and too many matches.
 */
import { mkdir, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import { folderWith, toolContext } from "../testing/test-folder.ts";
import { searchCodebaseTool } from "./search-codebase.ts";

/**
 * The word "total" also stands in dist and .git, where a plain search must not find it, and in
 * .github, where it must.
 */
const files = {
  ".gitignore": "dist\n",
  ".github/build.yml": "run: total\n",
  "src/a.ts": "one\nexport const total = 1;\nthree\n",
  "src/b.css": "/* Total */\n",
  "src/call.ts": "sum(total(\n",
  "dist/a.js": "total\n",
  ".git/config": "total\n",
  Makefile: "all:\n",
  "wide.txt": `${"x".repeat(2_000)}wide\n`,
};

let root = "";
beforeAll(async () => {
  root = await folderWith(files);
  // The link leads to another folder whose file also contains "total", so a search that followed
  // it would show an extra match in the first row.
  await symlink(await folderWith({ secret: "total" }), join(root, "link"));
});

const search = (input: unknown) => searchCodebaseTool(root).execute(input, toolContext());

// The rows without queries list files by name: their lines begin with "./" and have no line
// numbers, and "*.TS" finds files ending in ".ts".
test.each<[string, unknown, string]>([
  [
    "all files but those that git ignores",
    { queries: ["total"] },
    ".github/build.yml:1:run: total\nsrc/a.ts:2:export const total = 1;\nsrc/b.css:1:/* Total */\nsrc/call.ts:1:sum(total(",
  ],
  ["what a single query asks for", { query: "one" }, "src/a.ts:1:one"],
  ["a capital letter as written", { queries: ["Total"] }, "src/b.css:1:/* Total */"],
  ["an ignored folder that is named", { queries: ["total"], path: "dist" }, "dist/a.js:1:total"],
  ["files like a glob", { queries: ["total"], glob: "*.css" }, "src/b.css:1:/* Total */"],
  [
    "lines around a match",
    { queries: ["const"], context: 1 },
    "src/a.ts-1-one\nsrc/a.ts:2:export const total = 1;\nsrc/a.ts-3-three",
  ],
  [
    "text over several lines",
    { queries: ["one\\nexport"] },
    "src/a.ts:1:one\nsrc/a.ts:2:export const total = 1;",
  ],
  ["what follows something else", { queries: ["(?<=sum.)total"] }, "src/call.ts:1:sum(total("],
  ["a query that looks like an option", { queries: ["--files"] }, "No matches."],
  ["files by name", { glob: "*.TS" }, "./src/a.ts\n./src/call.ts"],
  ["all files of a folder", { glob: "src/**" }, "./src/a.ts\n./src/b.css\n./src/call.ts"],
  [
    "all files",
    { glob: "**/*" },
    "./.github/build.yml\n./.gitignore\n./Makefile\n./src/a.ts\n./src/b.css\n./src/call.ts\n./wide.txt",
  ],
])("a search finds %s", async (_name, input, expected) => {
  expect(await search(input)).toBe(expected);
});

// As an expression "total(" lacks its closing bracket; as plain text it matches "sum(total(".
test("a broken expression is explained and searched for as it stands", async () => {
  expect(await search({ queries: ["total("] })).toBe(
    "[Not a valid regular expression (unclosed group), so it was searched for as plain text.]\n\n" +
      "src/call.ts:1:sum(total(",
  );
});

test("several queries are answered one by one, long lines are cut", async () => {
  const answer = String(await search({ queries: ["wide", "nowhere"] }));
  // The line has 2,000 times "x" before the match, so the answer shows its beginning and not the
  // matching word.
  expect(answer).toMatch(/^=== wide ===\nwide\.txt:1:x{400}.*\n\n=== nowhere ===\nNo matches\.$/);
});

test.each(["..", "link", "link/secret", "/etc", "~"])(
  "a search does not leave the project for %s",
  async (path) => {
    await expect(search({ queries: ["total"], path })).rejects.toThrow("outside the project");
    await expect(search({ glob: `${path}/**` })).rejects.toThrow("outside the project");
  },
);

test("of too many matches every file keeps some, and the answer says how many there are", async () => {
  // Added to the shared folder only here, after the rows that list all files, whose expected
  // answers do not include it.
  const folder = join(root, "many");
  await mkdir(folder);
  await writeFile(join(folder, "a.txt"), "needle\n".repeat(10_000));
  await writeFile(join(folder, "b.txt"), "needle\nneedle\n");
  const answer = String(await search({ queries: ["needle"], path: "many" }));
  expect(answer).toContain("many/b.txt:2:needle");
  // There are 10,000 and 2 matching lines. With at most 250 shown, b.txt keeps its 2 and a.txt
  // gets 248.
  expect(answer).toMatch(/\n\n\[Showing 250 of 10002 lines in 2 files\./);
});
