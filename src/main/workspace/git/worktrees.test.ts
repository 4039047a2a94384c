/*
 * Checks on real repositories how the work done in a worktree comes back to its project. A shared
 * helper builds a repository with one commit and a worktree from it, and binds the apply step to
 * the commit where the worktree began. Each test that uses it edits one side or both, applies, and
 * compares git's short status and the file contents. Several apply more than once, since a later
 * call has to bring over only what is new since the earlier one.
 */
import { readFile, rm, symlink } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { recordCommonState } from "./common-state.ts";
import {
  plainGit,
  temporaryFolder,
  temporaryRepository,
  writeFiles,
} from "./testing/temporary-repository.ts";
import { applyWorktreeChanges, changedPathsSince, createWorktree, NothingToApplyError } from "./worktrees.ts";

/**
 * Twelve lines, "0" to "11", with some replaced by index: { 8: "theirs" } changes the ninth line.
 * That leaves enough lines to place two edits near each other or far apart.
 */
const numbers = (changes: Readonly<Record<number, string>> = {}) =>
  Array.from({ length: 12 }, (_, at) => `${changes[at] ?? at}\n`).join("");

/**
 * With a subfolder, the project is only a part of the repository, while the worktree still holds
 * all of it. The folder "copy" doesn't exist yet; git creates it.
 */
async function withWorktree(files: Readonly<Record<string, string | Uint8Array>>, subfolder = "") {
  const top = await temporaryRepository(files);
  const project = join(top, subfolder);
  const worktree = join(await temporaryFolder(), "copy");
  const base = await createWorktree(project, worktree, "tavrino/copy");
  return { top, project, worktree, apply: () => applyWorktreeChanges(project, worktree, base), base };
}

/**
 * Lists new files one by one, where git would otherwise show a new folder as a single entry.
 */
const status = (folder: string) => plainGit(folder, "status", "--short", "--untracked-files=all");

test("everything that a worktree changed comes back, unstaged", async () => {
  // The project is "app", so "other" lies outside it and must come back all the same. The byte
  // 0xe9 before a line break isn't valid UTF-8, so the content survives only if it is carried as
  // bytes.
  const before = { "app/a.txt": "1\n", "app/gone.txt": "1\n", "other/latin.txt": Buffer.from([0xe9, 10]) };
  const { top, worktree, apply, base } = await withWorktree(before, "app");
  await expect(apply()).rejects.toThrow(NothingToApplyError);

  await writeFiles(worktree, { "app/a.txt": "2\n" });
  // Committed work counts as well, because the comparison is with the starting commit and not with
  // the worktree's latest one.
  await plainGit(worktree, "commit", "--quiet", "--all", "--message=by the agent");
  const binary = Buffer.from([0, 1, 2, 255]);
  await writeFiles(worktree, { "other/latin.txt": Buffer.from([0xe8, 10]), "other/ğ \t.bin": binary });
  await symlink("a.txt", join(worktree, "app/link"));
  await plainGit(worktree, "rm", "--quiet", "app/gone.txt");
  // Tracked files come first, then the untracked ones.
  const changed = ["app/a.txt", "app/gone.txt", "other/latin.txt", "app/link", "other/ğ \t.bin"];
  expect(await changedPathsSince(worktree, base)).toEqual(changed);

  expect(await apply()).toBe(5);
  // The space before "M" and "D" means that nothing is staged. Git quotes the last name and writes
  // the two bytes of "ğ" in octal.
  expect(await status(top)).toBe(
    ' M app/a.txt\n D app/gone.txt\n M other/latin.txt\n?? app/link\n?? "other/\\304\\237 \\t.bin"\n',
  );
  expect(await readFile(join(top, "other/latin.txt"))).toEqual(Buffer.from([0xe8, 10]));
  expect(await readFile(join(top, "other/ğ \t.bin"))).toEqual(binary);
});

test("nothing is applied over files with changes of the person", async () => {
  const names = ["1", "2", "3", "4", "5", "6", "7"];
  const filesWith = (content: string) => Object.fromEntries(names.map((name) => [name, content]));
  const { top, worktree, apply } = await withWorktree(filesWith("old\n"));
  await writeFiles(worktree, { ...filesWith("theirs\n"), new: "theirs\n" });
  await writeFiles(top, filesWith("mine\n"));
  // Seven files are in the way: five are named, and the other two are counted as "+2".
  await expect(apply()).rejects.toThrow(
    "uncommitted changes in your project folder, so nothing was applied: 1, 2, 3, 4, 5 (+2).",
  );
  // The file "new" was in nobody's way, yet it is missing here too: one obstacle holds back
  // everything.
  expect(await status(top)).toBe(names.map((name) => ` M ${name}\n`).join(""));
  expect(await readFile(join(top, "1"), "utf8")).toBe("mine\n");
});

test("changes are merged with later commits, or refused as a whole", async () => {
  const { top, worktree, apply } = await withWorktree({ "a.txt": numbers(), "b.txt": numbers() });
  await writeFiles(worktree, { "a.txt": numbers({ 8: "theirs" }), "b.txt": numbers({ 1: "theirs" }) });
  // So near that the patch alone doesn't fit.
  await writeFiles(top, { "a.txt": numbers({ 6: "mine" }) });
  await plainGit(top, "commit", "--quiet", "--all", "--message=mine");
  expect(await apply()).toBe(2);
  expect(await status(top)).toBe(" M a.txt\n M b.txt\n");
  expect(await readFile(join(top, "a.txt"), "utf8")).toBe(numbers({ 6: "mine", 8: "theirs" }));

  await plainGit(top, "checkout", "--quiet", ".");
  await writeFiles(top, { "a.txt": numbers({ 8: "mine" }) });
  await plainGit(top, "commit", "--quiet", "--all", "--message=conflict");
  await writeFiles(worktree, { "a.txt": numbers({ 8: "theirs again" }) });
  await expect(apply()).rejects.toThrow("conflict with your project in: a.txt. Nothing was applied");
  // The change of b.txt would still fit, but it isn't applied without that of a.txt.
  expect(await status(top)).toBe("");
});

test("what the person has polished since it was applied stays, and further work joins it", async () => {
  const { top, worktree, apply } = await withWorktree({ "a.txt": numbers(), "b.txt": "1\n" });
  await writeFiles(worktree, { "a.txt": numbers({ 8: "theirs" }) });
  await apply();
  const polished = numbers({ 8: "polished" });
  await writeFiles(top, { "a.txt": polished });
  // The worktree still says "theirs" on that line, but this was applied before, so it is neither
  // new work nor a reason to overwrite the polished line.
  await expect(apply()).rejects.toThrow(NothingToApplyError);
  await writeFiles(worktree, { "b.txt": "2\n" });
  // Only b.txt counts, and the uncommitted a.txt doesn't block it.
  expect(await apply()).toBe(1);
  expect(await readFile(join(top, "a.txt"), "utf8")).toBe(polished);

  await plainGit(top, "commit", "--quiet", "--all", "--message=polished");
  await writeFiles(worktree, { "a.txt": numbers({ 1: "more", 8: "theirs" }) });
  expect(await apply()).toBe(1);
  // The worktree's file differs from the project's at both places, but only the edit at index 1
  // was made since the last time.
  expect(await readFile(join(top, "a.txt"), "utf8")).toBe(numbers({ 1: "more", 8: "polished" }));
  expect(await status(top)).toBe(" M a.txt\n");
});

test("a worktree needs a commit to start from", async () => {
  const [folder, worktree] = await Promise.all([temporaryFolder(), temporaryFolder()]);
  const create = () => createWorktree(folder, join(worktree, "copy"), "copy");
  // The same call fails for two reasons in turn: first there is no repository, then there is one
  // without a commit.
  await expect(create()).rejects.toThrow("must be a Git repository");
  await plainGit(folder, "init", "--quiet");
  await expect(create()).rejects.toThrow("at least one commit");
});

test("what both sides have already is no obstacle, and is not applied again", async () => {
  const files = { "a.txt": "1\n", "b.txt": "1\n", "gone.txt": "1\n" };
  const { top, worktree, apply } = await withWorktree(files);
  // Uncommitted changes of the project, brought into the worktree.
  for (const folder of [top, worktree]) {
    await writeFiles(folder, { "a.txt": "2\n", "b.txt": "2\n", new: "2\n" });
    await rm(join(folder, "gone.txt"));
  }
  // From here on, what both sides hold counts as shared, although neither has committed it.
  await recordCommonState(worktree);
  await expect(apply()).rejects.toThrow(NothingToApplyError);

  await writeFiles(worktree, { "a.txt": "3\n", new: "3\n" });
  // The project's a.txt and "new" are uncommitted, but they are still as recorded, so they may be
  // replaced.
  expect(await apply()).toBe(2);
  await writeFiles(worktree, { "a.txt": "4\n" });
  expect(await apply()).toBe(1);
  expect(await status(top)).toBe(" M a.txt\n M b.txt\n D gone.txt\n?? new\n");
  expect(await readFile(join(top, "a.txt"), "utf8")).toBe("4\n");

  await writeFiles(top, { "a.txt": "mine\n" });
  await writeFiles(worktree, { "a.txt": "5\n" });
  // Now the project's a.txt is no longer what was last shared, so it blocks.
  await expect(apply()).rejects.toThrow("nothing was applied: a.txt.");
  // Without the project's part, all of it comes from the worktree.
  await plainGit(top, "stash", "--include-untracked");
  // The stash puts the project back to its commit, so b.txt and the deletion, which were shared
  // until now, have to be applied too.
  expect(await apply()).toBe(4);
  expect(await status(top)).toBe(" M a.txt\n M b.txt\n D gone.txt\n?? new\n");
});

test("a worktree with a part of the files brings back what lies outside of that, and deletes nothing", async () => {
  const { top, worktree, apply } = await withWorktree({ "in/a.txt": "1\n", "out/b.txt": "1\n" });
  // This takes out/b.txt off the worktree's disk, which must not pass for a deletion. The new
  // files lie outside "in" as well.
  await plainGit(worktree, "sparse-checkout", "set", "in");
  await writeFiles(worktree, { "new/c.txt": "1\n" });
  expect(await apply()).toBe(1);
  await writeFiles(worktree, { "new/d.txt": "1\n" });
  // The count is 1 and not 2, as new/c.txt came over the first time.
  expect(await apply()).toBe(1);
  expect(await status(top)).toBe("?? new/c.txt\n?? new/d.txt\n");
});
