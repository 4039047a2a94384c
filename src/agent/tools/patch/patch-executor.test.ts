/*
 * Tests the patch executor on real files: which imprecise patches still find their place, which
 * are refused, and what reaches the disk. Two tables cover patches to a small file, one comparing
 * the new content, the other the error message and the untouched folder. The tests after them
 * cover several files at once, undoing after a failure, links that lead outside, edits at the same
 * time and a stopped run. Files are read back afterwards, so a right message alone is not enough.
 */
import { chmod, link, readdir, readFile, readlink, stat, symlink } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith } from "../../testing/test-folder.ts";
import { patchExecutor } from "./patch-executor.ts";

const patch = (...lines: string[]) => ["*** Begin Patch", ...lines, "*** End Patch"].join("\n");
const update = (...lines: string[]) => patch("*** Update File: a.txt", ...lines);

async function patched(content: string, text: string): Promise<string> {
  const folder = await folderWith({ "a.txt": content });
  await patchExecutor({ input: text }, folder);
  return readFile(join(folder, "a.txt"), "utf8");
}

/**
 * The line with x stands at 3 and at 7, so one hunk naming it alone is ambiguous without an
 * anchor.
 */
const twoMethods = "class A\n  run\n    x\n  end\nclass B\n  run\n    x\n  end\n";

// Each row holds a name, the file before, the patch and the file after. Added lines take over the
// file's indentation. In the row with tabs, the patch writes 4 and 8 blanks where the file has one
// and two tabs, a scale of 0.25, so the added 12 blanks become three tabs. Where the patch stands
// 4 blanks too far out, added lines move in by 4, but the empty one stays empty. An outer context
// line may differ when the lines next to the change fit, as with "one CHANGED".
test.each<[string, string, string, string]>([
  [
    "a place that moved",
    "new\nnew\none\ntwo\nthree\n",
    update("@@ -1,3 +1,3 @@", " one", "-two", "+2", " three"),
    "new\nnew\none\n2\nthree\n",
  ],
  ["blanks at line ends", "one  \ntwo\t\n", update("@@", " one", "-two", "+2"), "one  \n2\n"],
  [
    "lines written further out than they stand",
    "def a\n    if x\n        one\n    end\n",
    update("@@", "-if x", "-    one", "+if y", "+", "+    two"),
    "def a\n    if y\n\n        two\n    end\n",
  ],
  [
    "blanks written where the file has tabs",
    "a {\n\tb {\n\t\tc\n\t}\n}\n",
    update("@@", "     b {", "-        c", "+        d {", "+            e", "+        }"),
    "a {\n\tb {\n\t\td {\n\t\t\te\n\t\t}\n\t}\n}\n",
  ],
  ["plain quotes for curly ones", "say “it’s” – so\n", update("@@", `-say "it's" - so`, "+no"), "no\n"],
  [
    "a neighbour that somebody changed",
    "one CHANGED\ntwo\nthree\nfour\n",
    update("@@", " one", " two", "-three", "+3", " four"),
    "one CHANGED\ntwo\n3\nfour\n",
  ],
  ["Windows line ends", "one\r\ntwo\r\n", update("@@", " one", "-two", "+2", "+3"), "one\r\n2\r\n3\r\n"],
  ["mixed line ends", "one\r\ntwo\nthree\r\n", update("@@", "-three", "+3"), "one\r\ntwo\n3\r\n"],
  ["a missing last line break", "one\ntwo", update("@@", " one", "-two", "+2", "+3"), "one\n2\n3"],
  ["lines added after such an end", "one", update("@@", " one", "+two"), "one\ntwo"],
  ["a byte order mark", "\ufeffone\ntwo\n", update("@@", "-one", "+1"), "\ufeff1\ntwo\n"],
  [
    "the first place below an anchor",
    twoMethods,
    update("@@ class B", "-    x", "+    y"),
    "class A\n  run\n    x\n  end\nclass B\n  run\n    y\n  end\n",
  ],
  [
    "an anchor repeated as context",
    twoMethods,
    update("@@ class B", " class B", "   run", "-    x", "+    y"),
    "class A\n  run\n    x\n  end\nclass B\n  run\n    y\n  end\n",
  ],
  [
    "equal places that are all changed, in order",
    twoMethods,
    update("@@", "-    x", "+    1", "@@", "-    x", "+    2"),
    "class A\n  run\n    1\n  end\nclass B\n  run\n    2\n  end\n",
  ],
  [
    "changes listed in another order than they stand",
    "one\ntwo\nthree\n",
    update("@@", "-three", "+3", "@@", "-one", "+1"),
    "1\ntwo\n3\n",
  ],
  ["the end of the file", "x\ny\nx\n", update("@@", " x", "+z", "*** End of File"), "x\ny\nx\nz\n"],
  ["a line below an anchor", "one\ntwo\n", update("@@ one", "+1.5"), "one\n1.5\ntwo\n"],
  [
    "a second patch in the same text",
    "one\ntwo\n",
    `${update("@@", "-one", "+1")}\n${update("@@", "-two", "+2")}\nEOF`,
    "1\n2\n",
  ],
  [
    "indented context without its leading blank",
    "a {\n  one\n  two\n}\n",
    update("@@", "  one", "+  1.5", "  two"),
    "a {\n  one\n  1.5\n  two\n}\n",
  ],
  [
    "git's names of the file",
    "one\n",
    update("--- a/a.txt", "+++ b/a.txt", "@@ -1 +1 @@", "-one", "+1"),
    "1\n",
  ],
  ["context without its leading blank", "one\n\ntwo\n", update("@@", "one", "", "-two", "+2"), "one\n\n2\n"],
])("a patch finds its place despite %s", async (_name, content, text, expected) => {
  // An exact comparison, so line ends, a byte order mark and a missing last break count too. Kept
  // lines come from the file: "one" in the patch leaves "one  " with its blanks.
  expect(await patched(content, text)).toBe(expected);
});

// Each row holds a name, the file, the patch and a pattern for the error. Two equal places are
// refused with both line numbers, since one hunk cannot tell which is meant. An empty line in a
// hunk counts as context, so an added blank line without its plus is sought in the file and
// missed. In the row with "too", the lines "one" and "three" both point to the same start, and the
// row between them is marked as different.
test.each<[string, string, string, RegExp]>([
  ["two equal places", twoMethods, update("@@", "-    x", "+    y"), /fits 2 places, at lines 3, 7/],
  [
    "a line that differs",
    "one\ntwo\nthree\n",
    update("@@", " one", "-too", "+2", " three"),
    /nearest place:\n1\tone\n2\ttwo\t← expected: too\n3\tthree/,
  ],
  [
    "a change that is there already",
    "one\n2\nthree\n",
    update("@@", " one", "-two", "+2"),
    /already reads.*line 1/,
  ],
  [
    "the context of another function",
    "def a():\n  return first_value\ndef b():\n  return other\n",
    update("@@", " def b():", "-  return first_value", "+  return 0"),
    /not in the file/,
  ],
  [
    "a blank line of context left out",
    "first statement\n\nsecond statement\n",
    update("@@", " first statement", "+new", " second statement"),
    /not in the file/,
  ],
  [
    "an added blank line without its plus",
    "first statement\nsecond statement\n",
    update("@@", " first statement", "+one", "", "+two", " second statement"),
    /not in the file/,
  ],
  ["an unknown anchor", "one\n", update("@@ class X", "-one", "+1"), /no line "class X"/],
  ["lines above their anchor", "one\ntwo\n", update("@@ two", "-one", "+1"), /stand at line 1.*not below/],
  ["an irregular indentation", "  one\n one\n", update("@@", "-one", "-one", "+two"), /not in the file/],
  ["two changes of one line", "one\n", update("@@", "-one", "+1", "@@", "-one", "+2"), /overlap at line 1/],
  ["a cut off patch", "one\n", "*** Begin Patch\n*** Update File: a.txt\n@@\n-one", /may have been cut off/],
  ["a new file without plus signs", "one\n", patch("*** Add File: b", "x"), /Line 3 of the patch.*"\+"/],
  ["an unknown header", "one\n", update("@@", "-one", "*** Add File:b"), /Line 5 of the patch/],
])("a patch is refused with the reason: %s", async (_name, content, text, reason) => {
  const folder = await folderWith({ "a.txt": content });
  await expect(patchExecutor(text, folder)).rejects.toThrow(reason);
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe(content);
  // The folder must hold nothing else either, such as a leftover of writing.
  expect(await readdir(folder)).toEqual(["a.txt"]);
});

test("files are added, deleted, moved and changed in one patch, names with blanks included", async () => {
  const folder = await folderWith({
    "old name.sh": "one\ntwo\n",
    "gone.bin": Buffer.from([0, 255]),
    "m.bin": Buffer.from([255]),
  });
  await chmod(join(folder, "old name.sh"), 0o755);
  // The last section changes a file that the first one adds, so sections must build on each
  // other's results. The empty line after the second move only separates two sections and gives
  // m.bin no hunk.
  const answer = await patchExecutor(
    patch(
      "*** Add File: new folder/a b.txt",
      "+first",
      "+",
      "*** Delete File: gone.bin",
      "*** Update File: old name.sh",
      "*** Move to: bin/new name.sh",
      "@@",
      "-two",
      "+2",
      "*** Update File: m.bin",
      "*** Move to: n.bin",
      "",
      "*** Update File: new folder/a b.txt",
      "@@",
      " first",
      "+second",
    ),
    folder,
  );
  expect(answer.split("\n")).toEqual([
    "Added new folder/a b.txt (2 lines)",
    "Deleted gone.bin",
    "Moved old name.sh to bin/new name.sh, now at line 2",
    "Moved m.bin to n.bin",
    "Updated new folder/a b.txt, now at line 2",
  ]);
  expect(await readFile(join(folder, "new folder/a b.txt"), "utf8")).toBe("first\nsecond\n\n");
  expect(await readFile(join(folder, "bin/new name.sh"), "utf8")).toBe("one\n2\n");
  expect((await stat(join(folder, "bin/new name.sh"))).mode & 0o777).toBe(0o755);
  // Byte 255 never occurs in UTF-8, so it survives the move only if the content is not converted
  // to text.
  expect([...(await readFile(join(folder, "n.bin")))]).toEqual([255]);
  expect((await readdir(folder)).sort()).toEqual(["bin", "n.bin", "new folder"]);
});

test("when the last file can't be changed, none is, and every problem is told", async () => {
  const folder = await folderWith({
    "a.txt": "one\n",
    "b.txt": "two\n",
    "c.txt": "x\n",
    "latin.txt": Buffer.from([0xe9, 10]),
  });
  const text = patch(
    "*** Update File: a.txt",
    "@@",
    "-one",
    "+1",
    "*** Add File: new/file.txt",
    "+x",
    "*** Add File: b.txt",
    "+x",
    "*** Update File: latin.txt",
    "@@",
    "-x",
    "*** Update File: missing.txt",
    "@@",
    "-x",
    "*** Delete File: new",
  );
  // The changes to a.txt and new/file.txt would work alone but must not happen. The `s` flag lets
  // the pattern's dots cross line breaks between the problems.
  const refused = expect(patchExecutor(text, folder)).rejects;
  await refused.toThrow(
    /b\.txt: The file exists already.*latin\.txt is not UTF-8.*missing\.txt does not exist/s,
  );
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe("one\n");

  // Only writing shows that the last one fails: its folder's name is taken by a file.
  const lateFailure = patch(
    "*** Delete File: c.txt",
    "*** Update File: b.txt",
    "*** Move to: c.txt",
    "*** Update File: a.txt",
    "@@",
    "-one",
    "+1",
    "*** Add File: d/e/f.txt",
    "+x",
    "*** Add File: d/e/f.txt/g.txt",
    "+x",
  );
  // This patch replaces c.txt by b.txt, so after the failure c.txt must hold "x" again, not "two".
  await expect(patchExecutor(lateFailure, folder)).rejects.toThrow("Nothing was changed");
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe("one\n");
  expect(await readFile(join(folder, "c.txt"), "utf8")).toBe("x\n");
  // Neither patch may leave a folder behind: "new" and "d" are both absent.
  expect((await readdir(folder)).sort()).toEqual(["a.txt", "b.txt", "c.txt", "latin.txt"]);
});

test("a file can get its own name in other letters where both mean the same file", async () => {
  const folder = await folderWith({ "readme.md": "one\n" });
  // Two hard links imitate a file system that ignores case, where both names lead to the same
  // file. The target exists already, yet the move must go through and leave only the new spelling.
  await link(join(folder, "readme.md"), join(folder, "README.md"));
  await patchExecutor(patch("*** Update File: readme.md", "*** Move to: README.md"), folder);
  expect(await readdir(folder)).toEqual(["README.md"]);
  expect(await readFile(join(folder, "README.md"), "utf8")).toBe("one\n");
});

test("nothing outside the folder is touched, unless that is allowed", async () => {
  const outside = await folderWith({ "secret.txt": "one\n" });
  const folder = await folderWith({ "a.txt": "one\n" });
  await symlink(outside, join(folder, "link"));
  await symlink(join(outside, "secret.txt"), join(folder, "file-link"));
  const change = ["@@", "-one", "+1"];
  // Three ways out: through a linked folder, through a linked file and by an absolute path.
  // Judging by the name alone would let the first two pass.
  for (const name of ["link/secret.txt", "file-link", join(outside, "secret.txt")]) {
    const text = patch(`*** Update File: ${name}`, ...change);
    await expect(patchExecutor(text, folder)).rejects.toThrow("outside the working folder");
  }
  await expect(patchExecutor(patch("*** Add File: ../x", "+x"), folder)).rejects.toThrow("outside");
  await expect(patchExecutor(patch("*** Update File: a.txt", "*** Move to: link/b"), folder)).rejects.toThrow(
    "outside",
  );

  // With permission the change goes through the link, which itself stays a link. Deleting it
  // afterwards takes away only the link, not the file it points to.
  await patchExecutor(patch("*** Update File: file-link", ...change), folder, { allowOutside: true });
  expect(await readFile(join(outside, "secret.txt"), "utf8")).toBe("1\n");
  expect(await readlink(join(folder, "file-link"))).toBe(join(outside, "secret.txt"));
  await patchExecutor(patch("*** Delete File: file-link"), folder, { allowOutside: true });
  expect(await readdir(outside)).toEqual(["secret.txt"]);
});

test("two edits of one file at the same time both count", async () => {
  const folder = await folderWith({ "a.txt": "one\ntwo\n" });
  // If both calls read the file before either wrote, the later write would bring back the line
  // that the other had replaced.
  await Promise.all([
    patchExecutor(update("@@", "-one", "+1"), folder),
    patchExecutor(update("@@", "-two", "+2"), folder),
  ]);
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe("1\n2\n");
});

test("a stopped run changes no file any more", async () => {
  const folder = await folderWith({ "a.txt": "one\n" });
  // The signal has fired before the call, so no part of the edit may reach the file.
  const edit = patchExecutor(update("@@", "-one", "+1"), folder, { abortSignal: AbortSignal.abort() });
  await expect(edit).rejects.toThrow();
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe("one\n");
});
