/*
 * Tests listing, reading and writing of project files against real folders, git repositories,
 * links and pipes. Each test builds its own temporary project and checks results, error messages
 * or what is left on disk. The global timer is replaced in one test only, and restored when that
 * test finishes. Some checks depend on rights: ownership is compared only for an administrator,
 * and the full disk test is skipped if nothing can be mounted.
 */
import { chmod, chown, lstat, mkdir, readdir, readFile, stat, symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { readingLimits, runChild } from "../../../shared/node/run-child.ts";
import { defaultPreferences } from "../../../shared/settings/preferences.ts";
import { repositoryStatus } from "../git/repository-status.ts";
import { isWorkTree } from "../git/run-git.ts";
import { temporaryFolder, temporaryRepository, writeFiles } from "../git/testing/temporary-repository.ts";
import { listFiles } from "./list-files.ts";
import { listFolder } from "./list-folder.ts";
import { readProjectFile } from "./read-file.ts";
import { writeProjectFile } from "./write-file.ts";

const prefs = defaultPreferences;

test("a folder lists its folders first and marks what agents don't see", async () => {
  const project = await temporaryFolder();
  await writeFiles(project, {
    "node_modules/a.js": "",
    ".DS_Store": "",
    "notes/old/a.md": "",
    "notes/b.md": "",
    "notes/.env": "",
    "Zebra.md": "",
    "secrets/key.txt": "",
    "ant.md": "",
  });
  const list = async (folder: string) =>
    (await listFolder(project, folder, prefs)).map(
      ({ path, dir, agentIgnored }) => `${path}${dir ? "/" : ""}${agentIgnored ? " (private)" : ""}`,
    );
  // node_modules and .DS_Store are missing because their names are hidden, while private entries
  // stay and are marked. The collator puts ant.md before Zebra.md; comparing character codes would
  // put the capital first.
  expect(await list("")).toEqual(["notes/", "secrets/ (private)", "ant.md", "Zebra.md"]);
  expect(await list("notes")).toEqual(["notes/old/", "notes/.env (private)", "notes/b.md"]);
  await expect(list("gone")).rejects.toThrow("Not found: gone");
  // Reading a file as a folder fails with ENOTDIR, which shares its message with ENOENT.
  await expect(list("ant.md")).rejects.toThrow("Not found: ant.md");
});

test("the files of a repository are those that git takes and that are there", async () => {
  // The names cover what git's plain output would quote or split: a line break and a letter
  // outside ASCII. Of the names matching the negated pattern, .env.example is expected in the list
  // and .env is not.
  const project = await temporaryRepository({
    ".gitignore": "*.log\n",
    ".tavrinoignore": "!.env*",
    ".env.example": "",
    "a b\n.txt": "",
    "ğ.txt": "",
    "gone.txt": "",
    "packages/app/a.ts": "",
    "packages/app/vendor/b.ts": "",
  });
  // Git's index still names a tracked file after it is deleted from the disk, so listFiles
  // subtracts what --deleted reports.
  await runChild("rm", [join(project, "gone.txt")]);
  await writeFiles(project, { "x.log": "", "new.txt": "", ".env": "", "packages/app/c.ts": "" });
  expect((await listFiles(project, prefs)).toSorted()).toEqual([
    ".env.example",
    ".gitignore",
    ".tavrinoignore",
    "a b\n.txt",
    "new.txt",
    "packages/app/a.ts",
    "packages/app/c.ts",
    "packages/app/vendor/b.ts",
    "ğ.txt",
  ]);
  const chosen = { ...prefs, excludedFolders: ["/vendor/", "c.*"] };
  expect(await listFiles(join(project, "packages/app"), chosen)).toEqual(["a.ts"]);
  expect((await listFolder(project, "packages/app", chosen)).map(({ name }) => name)).toEqual(["a.ts"]);
  expect(await listFiles(project, prefs, 2)).toHaveLength(2);
});

test("a pipe in the place of an ignore file holds up neither the file list nor the git panel for ever", async () => {
  const project = await temporaryRepository({ "a.txt": "" });
  // Other calls have to look at the repository first, and that is not what is ended here.
  expect(await isWorkTree(project)).toBe(true);
  // Opening a named pipe for reading blocks until something opens it for writing, so git hangs on
  // this ignore file.
  await runChild("mkfifo", [join(project, ".gitignore")]);
  // Kept before the spy is installed, because the replacement calls it and would otherwise call
  // itself.
  const realTimeout = globalThis.setTimeout;
  const timeout = vi.spyOn(globalThis, "setTimeout");
  onTestFinished(() => timeout.mockRestore());
  // Only timers with exactly the reading limit's delay fire at once. Others keep their delay, so
  // the hanging git calls end without a real wait.
  timeout.mockImplementation(((work: () => void, delay?: number) =>
    realTimeout(work, delay === readingLimits.timeoutMs ? 0 : delay)) as typeof setTimeout);
  // Without a usable list from git, listFiles walks the folder, where the pipe is an entry like
  // any other. The status has no such fallback and rejects.
  expect((await listFiles(project, prefs)).toSorted()).toEqual([".gitignore", "a.txt"]);
  await expect(repositoryStatus(project)).rejects.toThrow("took too long");
});

test("without git's help, folders are gone through one by one", async () => {
  const files = { "a/b/c.txt": "", "dist/d.txt": "", "secrets/e.txt": "", "f.txt": "" };
  const project = await temporaryFolder();
  await writeFiles(project, files);
  // dist is dropped as a hidden name and secrets as a private folder.
  expect((await listFiles(project, prefs)).toSorted()).toEqual(["a/b/c.txt", "f.txt"]);

  // The surrounding repository ignores this project.
  const home = await temporaryRepository({ ".gitignore": "*\n!.gitignore\n" });
  await writeFiles(join(home, "notes"), files);
  // Git succeeds here but lists nothing, and an empty list leads to the walk just as a failed one
  // does.
  expect((await listFiles(join(home, "notes"), prefs)).toSorted()).toEqual(["a/b/c.txt", "f.txt"]);
  await expect(listFiles(join(home, "gone"), prefs)).rejects.toThrow("Not found");
});

const png = Buffer.from("89504e470d0a1a0a00000000", "hex");

// The cases follow the order of checks in readProjectFile. One byte above the 1 MB limit is
// already too large, and its content is not read. The lone byte for "é" in Latin-1 is invalid
// UTF-8, so that file counts as binary. Decoding drops the byte order mark but keeps the line
// ending. Image types go by the extension in lower case, and an SVG has both text and a data URL.
test.each<[name: string, bytes: Buffer, expected: object]>([
  ["a.txt", Buffer.from("\ufeffğ\r\n"), { content: "ğ\r\n", binary: false, tooLarge: false }],
  ["a.bin", Buffer.from("a\0b"), { content: "", binary: true }],
  ["latin1.txt", Buffer.from("caf\xe9", "latin1"), { content: "", binary: true }],
  ["large.txt", Buffer.alloc(1024 * 1024 + 1, "a"), { content: "", binary: false, tooLarge: true }],
  ["a.PNG", png, { binary: true, dataUrl: `data:image/png;base64,${png.toString("base64")}` }],
  ["a.svg", Buffer.from("<svg/>"), { content: "<svg/>", dataUrl: "data:image/svg+xml;base64,PHN2Zy8+" }],
])("%s is read as what it is", async (name, bytes, expected) => {
  const project = await temporaryFolder();
  await writeFile(join(project, name), bytes);
  expect(await readProjectFile(project, name, { editorLargeFileMB: 1 })).toMatchObject({
    path: name,
    ...expected,
  });
});

test("a pipe is not waited for", async () => {
  const project = await temporaryFolder();
  await runChild("mkfifo", [join(project, "pipe")]);
  expect(await readProjectFile(project, "pipe", prefs)).toMatchObject({ binary: true, content: "" });
  await expect(writeProjectFile(project, "pipe", "x")).rejects.toThrow("This is not a file: pipe");
});

test("nothing outside the project is listed, read or written, whatever leads there", async () => {
  const outside = await temporaryFolder();
  await writeFiles(outside, { "a.txt": "outside" });
  const project = await temporaryFolder();
  await symlink(outside, join(project, "link"));
  await symlink(join(outside, "a.txt"), join(project, "file-link"));
  const refused = "This path is outside the project folder.";
  // The last path begins with the project's own path as a string, so comparing prefixes without a
  // separator would let it in. "link/new/b.txt" doesn't exist, yet the link above it already leads
  // out.
  for (const path of [
    "../a.txt",
    "/etc/hostname",
    "link/a.txt",
    "link/new/b.txt",
    "file-link",
    `${project}x`,
  ]) {
    await expect(readProjectFile(project, path, prefs), path).rejects.toThrow(refused);
    await expect(writeProjectFile(project, path, "x"), path).rejects.toThrow(refused);
  }
  await expect(listFolder(project, "link", prefs)).rejects.toThrow(refused);
  expect(await readFile(join(outside, "a.txt"), "utf8")).toBe("outside");
  // A refused write must not have created the folder "new" behind the link either.
  expect(await readdir(outside)).toEqual(["a.txt"]);
});

test("a file whose name can't be read is not mistaken for a new one", async () => {
  const project = await temporaryFolder();
  // The path is built from bytes because a string can't hold a lone 0xe9. The listing returns the
  // name with a replacement character, which no longer leads to the file.
  await writeFile(Buffer.concat([Buffer.from(`${project}/caf`), Buffer.from([0xe9])]), "old");
  const [name = ""] = await listFiles(project, prefs);
  const refused = "The name of this file is not valid UTF-8";
  await expect(readProjectFile(project, name, prefs)).rejects.toThrow(refused);
  await expect(writeProjectFile(project, name, "new")).rejects.toThrow(refused);
  expect(await readdir(project)).toHaveLength(1);
  await expect(readProjectFile(project, "a\0", prefs)).rejects.toThrow("Not found: a");
});

test("a saved file keeps its mode, its owner and the links to it", async () => {
  const project = await temporaryFolder();
  await writeFiles(project, { "real/run.sh": "old" });
  const file = join(project, "real/run.sh");
  await chmod(file, 0o4755);
  await symlink("real/run.sh", join(project, "run"));
  const isAdministrator = process.getuid?.() === 0;
  if (isAdministrator) await chown(file, 1234, 1235);
  // Changing the owner can clear the set-user-ID bit, so the mode is set again before the save.
  await chmod(file, 0o4755);

  const modified = await writeProjectFile(project, "run", "new");
  const status = await stat(file);
  expect([status.mode & 0o7777, status.mtimeMs]).toEqual([0o4755, modified]);
  if (isAdministrator) expect([status.uid, status.gid]).toEqual([1234, 1235]);
  expect((await lstat(join(project, "run"))).isSymbolicLink()).toBe(true);
  expect(await readFile(file, "utf8")).toBe("new");
  // Nothing else may remain beside the file after saving.
  expect(await readdir(join(project, "real"))).toEqual(["run.sh"]);
});

test("a new file gets its folders, and any name that the disk allows", async () => {
  const project = await temporaryFolder();
  // "ş" takes two bytes in UTF-8, so the last part has 125 * 2 + 4 = 254 bytes, one below the
  // usual limit of 255. A longer name derived from it would hardly fit.
  const name = `new/folder/${"ş".repeat(125)}.txt`;
  await writeProjectFile(project, name, "text");
  expect((await stat(join(project, name))).mode & 0o777).toBe(0o644);
  await expect(writeProjectFile(project, "new/folder", "x")).rejects.toThrow("This is not a file");
});

// In the third case a and b match from the start and d from the end. x takes the place of c and
// gets its "\n". y replaces nothing and gets the usual ending; both kinds occur twice, and the tie
// goes to "\r\n", which came first. In the last case the new text mixes endings itself and is left
// alone.
test.each([
  ["a\r\nb\r\n", "a\nc\nb\n", "a\r\nc\r\nb\r\n"],
  ["\ufeffa\r\n", "b\r\n", "\ufeffb\r\n"],
  // An editor has made all endings alike.
  ["a\r\nb\nc\nd\r\n", "a\nb\nx\ny\nd\n", "a\r\nb\nx\ny\r\nd\r\n"],
  ["a\r\nb\nc\n", "a\r\nc\r\n", "a\r\nc\n"],
  ["progress\rdone\nb\n", "progress\ndone\nb\nc\n", "progress\rdone\nb\nc\n"],
  ["a\r\nb\r\n", "a", "a"],
  ["a\n", "a\r\nb\n", "a\r\nb\n"],
])("%j with the text %j becomes %j", async (old, text, expected) => {
  const project = await temporaryFolder();
  await writeFiles(project, { "a.txt": old });
  await writeProjectFile(project, "a.txt", text);
  expect(await readFile(join(project, "a.txt"), "utf8")).toBe(expected);
});

test("on a full disk the old file stays, and nothing else", async ({ skip }) => {
  const project = await temporaryFolder();
  const disk = join(project, "disk");
  await mkdir(disk);
  // The disk holds 65,536 bytes, less than the 100,000 written below. A mount that can't be
  // started counts as a refused one.
  const mounted = await runChild("mount", ["-t", "tmpfs", "-o", "size=64k", "tmpfs", disk]).catch(
    () => undefined,
  );
  skip(mounted?.code !== 0, "only an administrator can make a small disk");
  try {
    await writeFiles(disk, { "a.txt": "old" });
    await expect(writeProjectFile(project, "disk/a.txt", "x".repeat(100_000))).rejects.toThrow(
      "The disk is full, so nothing was saved: disk/a.txt",
    );
    expect(await readdir(disk)).toEqual(["a.txt"]);
    expect(await readFile(join(disk, "a.txt"), "utf8")).toBe("old");
  } finally {
    // Runs after a failed check too, because a folder can't be removed while a disk is mounted on
    // it.
    await runChild("umount", [disk]);
  }
});
