/*
 * Runs the editor on real files in fresh folders and checks both its answer and what the file
 * holds afterwards. One table lists changes that succeed, another refusals that must leave the
 * file as it was, and the last tests cover new folders and calls that fill in every field.
 */
import { readFile, symlink } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith } from "../testing/test-folder.ts";
import { editorExecutor } from "./editor-executor.ts";

/**
 * The path is left out because the tests supply "a.txt"; rows of the second table may override it.
 */
type Change = Omit<Parameters<typeof editorExecutor>[0], "path">;

test.each<[string, string, Change, string, string]>([
  ["a part of a line", "one two\n", { old_text: "two", new_text: "$& 2" }, "one $& 2\n", "line 1"],
  ["several lines", "1\n2\n3\n", { old_text: "1\n2\n", new_text: "a\n" }, "a\n3\n", "line 1"],
  [
    "Windows line ends",
    "1\r\n2\r\n3\r\n",
    { old_text: "2\n3", new_text: "a\nb\nc" },
    "1\r\na\r\nb\r\nc\r\n",
    "line 2-4",
  ],
  [
    "every occurrence",
    "x\ny x\n",
    { old_text: "x", new_text: "z\nz", replace_all: true },
    "z\nz\ny z\nz\n",
    "line 1-2, 3-4",
  ],
  [
    "lines with another indentation",
    "if\n    a  \n    b\n",
    { old_text: "a\nb", new_text: "c\n  d\n" },
    "if\n    c\n      d\n",
    "line 2-3",
  ],
  [
    "lines copied with their numbers",
    "a\nb\nc\n",
    { old_text: "1\ta\n2\tb", new_text: "d" },
    "d\nc\n",
    "line 1",
  ],
  ["lines to remove", "1\n2  \n3\n", { old_text: "1\n2\n", new_text: "" }, "3\n", "line 1"],
  ["a line at the top", "1\n", { insert_line: 0, new_text: "0" }, "0\n1\n", "line 1"],
  ["lines at the end", "1", { insert_line: 1, new_text: "2\n3\n" }, "1\n2\n3", "line 2-3"],
  ["the whole file", "1\n", { new_text: "2\n", overwrite: true }, "2\n", "Replaced a.txt (1 line)"],
])("the editor changes %s", async (_name, content, change, expected, answer) => {
  const folder = await folderWith({ "a.txt": content });
  expect(await editorExecutor({ path: "a.txt", ...change }, folder)).toContain(answer);
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe(expected);
});

test.each<[string, Change & { path?: string }, string]>([
  ["several matches", { old_text: "x", new_text: "y" }, "occurs 3 times, at lines 1, 2, 2"],
  ["no match", { old_text: "last one", new_text: "y" }, "3\tlast\t← expected: last one"],
  ["nothing to change", { old_text: "x x", new_text: "x x" }, "same as the old"],
  ["a file that would be lost", { new_text: "y" }, "exists already"],
  ["a line that isn't there", { insert_line: 4, new_text: "y" }, "only 3 lines"],
  ["a missing file", { path: "b.txt", old_text: "x", new_text: "y" }, "b.txt does not exist"],
  ["a file elsewhere", { path: "outside/x", new_text: "y" }, "outside the working folder"],
  ["a folder", { path: ".", new_text: "y" }, "is a folder"],
])("the editor refuses %s and says why", async (_name, change, reason) => {
  const folder = await folderWith({ "a.txt": "x\nx x\nlast\n" });
  // The link's path looks as if it lay in the folder, but leads out of it, so comparing the text
  // of paths would not be enough.
  await symlink(tmpdir(), join(folder, "outside"));
  // No option allows outside paths here, unlike in the tools that createBuiltInTools makes
  // locally.
  await expect(editorExecutor({ path: "a.txt", ...change }, folder)).rejects.toThrow(reason);
  // A refusal must come before anything is written.
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe("x\nx x\nlast\n");
});

test("a new file is created with its folders", async () => {
  const folder = await folderWith({});
  await editorExecutor({ path: "b/c.txt", new_text: "é\n" }, folder);
  expect(await readFile(join(folder, "b/c.txt"), "utf8")).toBe("é\n");
});

// Some callers fill in fields they don't need. With overwrite set, the empty old_text and the
// insert_line of 0 have no effect, whether the file exists or not; an insertion would have kept
// "old".
test.each(["a.txt", "new.txt"])("a call with every field filled writes %s as a whole", async (path) => {
  const folder = await folderWith({ "a.txt": "old\n" });
  await editorExecutor({ path, old_text: "", insert_line: 0, overwrite: true, new_text: "new\n" }, folder);
  expect(await readFile(join(folder, path), "utf8")).toBe("new\n");
});
