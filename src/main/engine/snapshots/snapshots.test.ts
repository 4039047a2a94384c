/*
 * Takes snapshots of real temporary folders, restores them, and compares what is on disk before
 * and after. One helper opens `Snapshots` with a data folder and a trash folder of its own, and
 * wraps a piece of work in two snapshots so that it can be undone and redone. Another turns a
 * folder into a plain record, so that a single assertion covers a whole state. Restores return the
 * conflicting paths, so an empty list means that nothing stood in the way.
 */
import { chmod, lstat, mkdir, readdir, readFile, readlink, rename, rm, symlink } from "node:fs/promises";
import { basename, join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { runChild } from "../../../shared/node/run-child.ts";
import {
  plainGit,
  temporaryFolder,
  temporaryRepository,
  writeFiles,
} from "../../workspace/git/testing/temporary-repository.ts";
import { Snapshots } from "./snapshots.ts";

async function openSnapshots() {
  const [data, bin] = await Promise.all([temporaryFolder(), temporaryFolder()]);
  const ending = new AbortController();
  // Stops any git process that is still running for this test once the test is over.
  onTestFinished(() => ending.abort());
  const snapshots = new Snapshots({
    settings: { snapshotsDir: async () => data },
    signal: ending.signal,
    // Keeps only the last part of the path, so two trashed items with the same base name would
    // collide. A folder is moved as a whole, with its inner paths intact.
    trash: (path) => rename(path, join(bin, basename(path))),
  });
  /** A run of an agent, and the two ways through it. */
  async function run(folder: string, work: () => Promise<unknown>) {
    // The order matters: `work` has to run between the two snapshots, since undo and redo are the
    // same pair of ids with the direction swapped.
    const before = await snapshots.snapshot(folder, "before");
    await work();
    const after = await snapshots.snapshot(folder, "after");
    return {
      changes: await snapshots.changes(folder, before, after),
      undo: (force = false) => snapshots.restore(folder, [{ from: after, to: before }], { force }),
      redo: (force = false) => snapshots.restore(folder, [{ from: before, to: after }], { force }),
    };
  }
  return { snapshots, data, bin, run };
}

/** Everything in the folder, down to the byte. */
async function contentOf(folder: string): Promise<Record<string, string>> {
  // Folders get a trailing slash and no mode, links their target, and files their octal mode and
  // bytes in hex. Empty folders therefore count in a comparison, while folder permissions don't.
  const content: Record<string, string> = {};
  for (const entry of await readdir(folder, { recursive: true, withFileTypes: true })) {
    const path = join(entry.parentPath, entry.name);
    const name = path.slice(folder.length + 1);
    // Skips only the `.git` at the top, be it a folder or the file that a worktree has.
    // Repositories further inside stay in the record.
    if (name === ".git" || name.startsWith(".git/")) continue;
    // `lstat` looks at a link itself; `stat` would follow it and fail on one that leads nowhere.
    const mode = ((await lstat(path)).mode & 0o777).toString(8);
    if (entry.isDirectory()) content[`${name}/`] = "";
    else if (entry.isSymbolicLink()) content[name] = `-> ${await readlink(path)}`;
    else content[name] = `${mode} ${(await readFile(path)).toString("hex")}`;
  }
  return content;
}

/**
 * Names that break careless handling of git's input and output: separators, quotes, pathspec
 * magic, a leading dash, a glob, and letters that git escapes unless it is told to use NUL
 * separators.
 */
const oddNames = [
  "a b.txt",
  'say "hi".txt',
  "tab\there.txt",
  "line\nbreak",
  ":(top)x",
  "-rf",
  "ğ/ü.txt",
  "*.txt",
];

test("a run is undone and redone to the byte", async () => {
  const [folder, elsewhere] = await Promise.all([temporaryFolder(), temporaryFolder()]);
  const { run } = await openSnapshots();
  await writeFiles(elsewhere, { "private.txt": "other\n" });
  const otherContent = await contentOf(elsewhere);
  // These attributes would make git convert line endings and expand `$Id$`. The bytes only survive
  // because the store's own attributes override them.
  await writeFiles(folder, {
    ".gitattributes": "* text=auto eol=crlf\n*.id ident\n",
    "crlf.txt": "one\r\ntwo\n",
    "latin.txt": Buffer.from([0xe9, 0x0d, 0x0a]),
    "utf16.txt": Buffer.from([0xff, 0xfe, 0x61, 0x00, 0x0a, 0x00]),
    "version.id": "$Id$\n",
    "script.sh": "#!/bin/sh\n",
    "private.txt": "secret\n",
    "deleted/private.txt": "secret\n",
    "becomes-link/private.txt": "secret\n",
    "becomes-folder": "file\n",
    "becomes-file/inside.txt": "file\n",
    ...Object.fromEntries(oddNames.map((name) => [name, "old\n"])),
  });
  await chmod(join(folder, "script.sh"), 0o755);
  await chmod(join(folder, "private.txt"), 0o600);
  // This file is missing when undo starts, so its mode can't be read from disk and has to come
  // from the recorded permissions. The `private.txt` at the top is still there and keeps the mode
  // it has.
  await chmod(join(folder, "deleted/private.txt"), 0o600);
  // On undo, a link stands where this folder was, and `elsewhere` also holds a `private.txt`.
  // Looking at the path would find that other file's mode, so the recorded 0o600 has to be used.
  await chmod(join(folder, "becomes-link/private.txt"), 0o600);
  await symlink("crlf.txt", join(folder, "link"));
  // Git doesn't track empty folders; the snapshot's note lists them. The run puts a file in this
  // one, so undo has to remove the file but keep the folder.
  await mkdir(join(folder, "empty"));

  const before = await contentOf(folder);
  const { changes, undo, redo } = await run(folder, async () => {
    const changed = ["crlf.txt", "latin.txt", "utf16.txt", "version.id", "private.txt", ...oddNames];
    await writeFiles(folder, Object.fromEntries(changed.map((name) => [name, "new\n"])));
    for (const name of ["deleted", "link", "becomes-link", "becomes-folder", "becomes-file"]) {
      await rm(join(folder, name), { recursive: true });
    }
    await writeFiles(folder, {
      "becomes-folder/a/b.txt": "new\n",
      "becomes-file": "new\n",
      "empty/a": "new\n",
    });
    await symlink("latin.txt", join(folder, "link"));
    await symlink(elsewhere, join(folder, "becomes-link"));
    // Only the executable bit changes here, not the content, so the mode alone has to make this
    // file count as changed.
    await chmod(join(folder, "script.sh"), 0o644);
  });
  const after = await contentOf(folder);
  expect(changes.map(({ path }) => path)).toEqual(expect.arrayContaining(oddNames));

  expect(await undo()).toEqual([]);
  expect(await contentOf(folder)).toEqual(before);
  expect(await redo()).toEqual([]);
  expect(await contentOf(folder)).toEqual(after);
  // A restore that wrote or deleted through the `becomes-link` link would show up here.
  expect(await contentOf(elsewhere)).toEqual(otherContent);
});

test("an undone run leaves no folder behind, and removes none that was there before", async () => {
  const folder = await temporaryFolder();
  const { run } = await openSnapshots();
  await writeFiles(folder, { "old/deep/a": "", ".gitignore": "*.log\n" });
  // One empty folder that the run leaves alone, one that it fills and one that it deletes.
  for (const name of ["mine/ğ", "filled", "deleted"]) await mkdir(join(folder, name), { recursive: true });
  const first = await contentOf(folder);
  const one = await run(folder, async () => {
    await rename(join(folder, "old"), join(folder, "moved"));
    await writeFiles(folder, { "filled/a": "", "made/a": "" });
    // The line break tests the note, which is read line by line: JSON escapes it, so the list of
    // folders stays on one line.
    await mkdir(join(folder, "made/empty\nü/deep"), { recursive: true });
    await rm(join(folder, "deleted"), { recursive: true });
  });
  const second = await contentOf(folder);
  const two = await run(folder, () => writeFiles(folder, { "made/b": "" }));
  const third = await contentOf(folder);

  // Undoes the later run first and redoes the earlier one first, so that each step starts from the
  // state its snapshots expect.
  for (const [step, content] of [
    [two.undo, second],
    [one.undo, first],
    [one.redo, second],
    [two.redo, third],
  ] as const) {
    expect(await step()).toEqual([]);
    expect(await contentOf(folder)).toEqual(content);
  }
  // In another order, only the second one's file keeps the folder.
  await one.undo();
  // With `made/a` already gone, taking away `made/b` empties `made`, which is then removed as
  // well.
  await two.undo();
  expect(await contentOf(folder)).toEqual(first);
});

test("what the person has changed since is a conflict, and a forced undo leaves them a copy", async () => {
  const folder = await temporaryFolder();
  const { bin, run } = await openSnapshots();
  const names = ["edited", "same", "hidden", "under/file", "place"];
  await writeFiles(folder, Object.fromEntries(names.map((name) => [name, "old\n"])));
  const { undo } = await run(folder, async () => {
    await writeFiles(folder, { edited: "agent\n", same: "agent\n", created: "agent\n" });
    for (const name of ["hidden", "under", "place"]) await rm(join(folder, name), { recursive: true });
  });
  // Each way to get a conflict: `edited` differs from the run's result, `hidden` is an ignored
  // file in the way, `under` is a file where a folder is needed, and `place` is a folder where a
  // file is needed. `same` and `created` are as the run left them, so they are no conflicts.
  await writeFiles(folder, {
    edited: "mine\n",
    // No snapshot sees it.
    hidden: "mine\n",
    ".gitignore": "hidden\n",
    under: "mine\n",
    "place/of/mine": "mine\n",
  });
  const mine = await contentOf(folder);
  expect((await undo()).toSorted()).toEqual(["edited", "hidden", "place", "under/file"]);
  // One conflict holds back the whole undo: `same` and `created` could be restored, but aren't.
  expect(await contentOf(folder)).toEqual(mine);

  await undo(true);
  const restored = { ...Object.fromEntries(names.map((name) => [name, "old\n"])), ".gitignore": "hidden\n" };
  for (const [name, text] of Object.entries(restored)) {
    expect(await readFile(join(folder, name), "utf8")).toBe(text);
  }
  const copies = ["edited", "hidden", "under", "place/of/mine"];
  for (const name of copies) expect(await readFile(join(bin, name), "utf8")).toBe("mine\n");
  // Not a conflict, yet it is in the trash: files that a restore removes are moved there, forced
  // or not.
  expect(await readFile(join(bin, "created"), "utf8")).toBe("agent\n");
});

test("the person's repository does not notice, and those inside it are left out", async () => {
  const top = await temporaryRepository({ "app/a.txt": "one\n", "app/staged.txt": "one\n" });
  const folder = join(top, "app");
  await writeFiles(top, { "app/staged.txt": "two\n", "app/a.txt": "two\n" });
  // Gives the repository a stash, and sets both files back to "one" before new changes are made
  // and staged.
  await plainGit(top, "stash");
  await writeFiles(top, { "app/staged.txt": "three\n", "app/new.txt": "new\n" });
  await plainGit(top, "add", "app/staged.txt");
  for (const name of ["empty", "full"]) {
    await mkdir(join(folder, name));
    await plainGit(join(folder, name), "init", "--quiet");
    await writeFiles(folder, { [`${name}/inside.txt`]: "one\n" });
  }
  await plainGit(join(folder, "full"), "add", ".");
  await plainGit(join(folder, "full"), "commit", "--quiet", "--message=first");
  // Leaves out the folder entries, so only the files in `.git` are compared, with their modes and
  // bytes.
  const ownFiles = async () =>
    Object.fromEntries(
      Object.entries(await contentOf(join(top, ".git"))).filter(([name]) => !name.endsWith("/")),
    );
  const before = await ownFiles();

  const { snapshots, run } = await openSnapshots();
  const since = Date.now();
  const { changes, undo } = await run(folder, () =>
    writeFiles(folder, { "a.txt": "three\n", ".env.local": "KEY=1\n", "full/inside.txt": "two\n" }),
  );
  // Of the three files written, `.env.local` matches the store's exclude list and
  // `full/inside.txt` belongs to an inner repository, which leaves `a.txt`.
  expect(changes).toEqual([{ path: "a.txt", status: "M", additions: 1, deletions: 1 }]);
  expect(await snapshots.changedRepositories(folder, since)).toEqual(["full"]);
  expect(await undo()).toEqual([]);
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe("one\n");
  expect(await readFile(join(folder, "full/inside.txt"), "utf8")).toBe("two\n");
  expect(await ownFiles()).toEqual(before);
});

test("a git that was ended in the middle of its work doesn't end undo for good", async () => {
  const folder = await temporaryFolder();
  const { snapshots, data, run } = await openSnapshots();
  await writeFiles(folder, { a: "one\n" });
  await snapshots.snapshot(folder, "first");
  const [store = ""] = await readdir(data);
  // Empty lock files, as an interrupted git leaves them. Git refuses to write while they exist, so
  // the store has to clear them before its next turn.
  for (const name of ["index", "HEAD", "refs/heads/main"])
    await writeFiles(data, { [`${store}/${name}.lock`]: "" });
  const { undo } = await run(folder, () => writeFiles(folder, { a: "two\n" }));
  await undo();
  expect(await readFile(join(folder, "a"), "utf8")).toBe("one\n");
});

test("a pipe in the place of a file ends undo for nobody", async () => {
  const folder = await temporaryFolder();
  const { run } = await openSnapshots();
  await writeFiles(folder, { a: "one\n", b: "one\n" });
  const { undo } = await run(folder, async () => {
    await rm(join(folder, "a"));
    // Opening a pipe that nobody writes to blocks, so a snapshot or restore that tried to read it
    // would hang.
    await runChild("mkfifo", [join(folder, "a")]);
    await writeFiles(folder, { b: "two\n" });
  });
  expect(await undo()).toEqual([]);
  expect(await readFile(join(folder, "b"), "utf8")).toBe("one\n");
});

test("a copy of the project gets the files of a snapshot, and a task that moves on can undo its runs", async () => {
  const files = { "a.txt": "one\n", "gone.txt": "one\n", "dist/built.js": "one\n", "kept.local": "one\n" };
  const folder = await temporaryRepository({ ...files, ".gitattributes": "a.txt export-ignore\n" });
  const { snapshots } = await openSnapshots();
  const before = await snapshots.snapshot(folder, "before");
  // `kept.local` becomes ignored only now, so it is in the first snapshot and must not be treated
  // as deleted by the run.
  await writeFiles(folder, { "a.txt": "two\n", "new.txt": "two\n", ".gitignore": "*.local\n" });
  await rm(join(folder, "gone.txt"));
  const after = await snapshots.snapshot(folder, "after");

  const copies = await temporaryFolder();
  const [copy, next] = [join(copies, "one"), join(copies, "two")];
  for (const path of [copy, next]) await plainGit(folder, "worktree", "add", "--quiet", path);
  await writeFiles(copy, { "setup.txt": "made for the copy\n" });
  await snapshots.copyTo(folder, after, copy);
  expect(await contentOf(copy)).toEqual({
    ...(await contentOf(folder)),
    "setup.txt": expect.stringContaining("644"),
  });
  await expect(snapshots.copyTo(folder, "0".repeat(40), copy)).rejects.toThrow("could not be restored");

  // Gives `next` snapshots of its own first, so that the ones carried over have to join an
  // existing store. They arrive in two hops, by way of `copy`.
  await snapshots.snapshot(next, "of its own");
  await snapshots.carryOver(folder, copy);
  await snapshots.carryOver(copy, next);
  await snapshots.copyTo(next, after, next);
  // Both ids come from snapshots of `folder`, so this works only if they were carried over.
  expect(await snapshots.restore(next, [{ from: after, to: before }], { force: false })).toEqual([]);
  expect(await readFile(join(next, "gone.txt"), "utf8")).toBe("one\n");
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe("two\n");
});

test("a file that was only ignored before a run is no change of that run", async () => {
  const { run } = await openSnapshots();
  const folder = await temporaryFolder();
  await writeFiles(folder, { ".gitignore": "local.db\ndata/\n", "local.db": "mine", "data/a": "mine" });
  const before = await contentOf(folder);
  // Emptying `.gitignore` makes `local.db` and `data/a` visible to the second snapshot. By a plain
  // comparison they would be new files, and undo would take them away.
  const { changes, undo, redo } = await run(folder, () =>
    writeFiles(folder, { ".gitignore": "", "new.txt": "" }),
  );
  const after = await contentOf(folder);
  expect(changes.map(({ path }) => path)).toEqual([".gitignore", "new.txt"]);
  expect(await undo()).toEqual([]);
  expect(await contentOf(folder)).toEqual(before);
  expect(await redo()).toEqual([]);
  expect(await contentOf(folder)).toEqual(after);
});

test("the snapshots of a folder that is gone can be discarded, also when there are none", async () => {
  const { snapshots, data } = await openSnapshots();
  const folder = await temporaryFolder();
  await snapshots.snapshot(folder, "before");
  await rm(folder, { recursive: true });
  // The first pass deletes the store, and the second finds nothing left to delete.
  for (let time = 0; time < 2; time++) {
    await snapshots.discard(folder);
    expect(await readdir(data)).toEqual([]);
  }
});
