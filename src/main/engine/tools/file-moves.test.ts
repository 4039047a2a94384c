/*
 * Runs `organizeMoves` and `createMoveUndo` on real files in temporary folders, and
 * `describeMoves` on made-up results. Most tests take a picture of the home folder with
 * `contents`, move things with `organize`, and compare the picture again after the move or after
 * undoing it. The undo id that a move returns is what links it to its later undo.
 */
import {
  chmod,
  lstat,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  readlink,
  rename,
  rm,
  symlink,
  utimes,
  writeFile,
} from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join, relative } from "node:path";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { describeMoves } from "./organize-files.ts";
import { type FileMove, type OrganizeOptions, organizeMoves } from "./organize-moves.ts";
import { createMoveUndo } from "./undo-moves.ts";

let home: string;
let undoFolder: string;
beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "moves-"));
  // The records lie outside `home`, so they never show up in `contents`. The "undo" folder itself
  // doesn't exist yet, which lets one test put a file in its place.
  undoFolder = join(await mkdtemp(join(tmpdir(), "records-")), "undo");
});

/**
 * Each file holds its own first name, so after a move its text still tells where it came from.
 */
async function write(...names: readonly string[]): Promise<void> {
  for (const name of names) {
    await mkdir(dirname(join(home, name)), { recursive: true });
    await writeFile(join(home, name), name);
  }
}

/** Every file and link below the folder, with what is in it. */
async function contents(folder = home): Promise<Record<string, string>> {
  // Folders get no entry of their own, so an empty one that is left behind goes unnoticed here.
  const found: Record<string, string> = {};
  for (const entry of await readdir(folder, { withFileTypes: true, recursive: true })) {
    const path = join(entry.parentPath, entry.name);
    if (entry.isFile()) found[relative(folder, path)] = await readFile(path, "utf8");
    if (entry.isSymbolicLink()) found[relative(folder, path)] = `-> ${await readlink(path)}`;
  }
  return found;
}

/**
 * Puts the item into a new folder right beside its old place. What is trashed from `home`
 * therefore still appears in `contents`, under another path.
 */
const trash = async (path: string) => rename(path, join(await mkdtemp(`${path}-trash-`), "it"));
/**
 * The default in `organize`, as moves within one disk should get by without a trash.
 */
const noTrash = async () => {
  throw new Error("there is no trash");
};

const organize = (moves: readonly FileMove[], options: Partial<OrganizeOptions> = {}) =>
  organizeMoves(moves, { home, undoFolder, trash: noTrash, findRefusal: async () => undefined, ...options });

// A slash at the end means "into this folder". Without it, a file still goes into a folder that
// exists, but a folder gets a free name beside it. The number goes before the last extension only,
// hence "b.tar (2).gz", and ".profile" counts as having no extension.
test.each([
  ["a file into a new folder", "a.txt", "~/new/", "new/a.txt"],
  ["a file into a folder that exists", "a.txt", "~/docs", "docs/a.txt"],
  ["a file under a new name", "a.txt", "~/x/b.txt", "x/b.txt"],
  ["a file to a taken name", "a.txt", "~/b.tar.gz", "b.tar (2).gz"],
  ["a file to a taken hidden name", "a.txt", "~/.profile", ".profile (2)"],
  ["a file to the name of a broken link", "a.txt", "~/broken", "broken (2)"],
  ["a folder beside one of that name", "pictures", "~/docs", "docs (2)/p.png"],
  ["a folder into another", "pictures", "~/docs/", "docs/pictures/p.png"],
])("%s is moved and comes back", async (_what, from, to, expected) => {
  await write("a.txt", "b.tar.gz", ".profile", "docs/d.txt", "pictures/p.png");
  await symlink("nowhere", join(home, "broken"));
  const before = await contents();
  const { undoId, moved, skipped } = await organize([{ from: `~/${from}`, to }]);
  expect([moved.length, skipped]).toEqual([1, []]);
  // The text expected at the new place, which is also the key that must be gone from the old one.
  // The folder "pictures" has just one file, so that stands for it.
  const text = from === "pictures" ? "pictures/p.png" : from;
  expect(await contents()).toEqual({ ...without(before, text), [expected]: text });

  const undo = createMoveUndo(undoFolder, { trash: noTrash });
  expect(await undo.status(undoId)).toEqual({ undone: false });
  // Two windows may ask at once.
  const answers = await Promise.all([undo.undo(undoId), undo.undo(undoId)]);
  // Both calls made at once report the one restored item; only a call after the undo has finished
  // is rejected, as checked below.
  expect(answers).toEqual([1, 1].map((restored) => ({ restored, problems: [] })));
  expect(await contents()).toEqual(before);
  expect(await undo.status(undoId)).toEqual({ undone: true });
  await expect(undo.undo(undoId)).rejects.toThrow("already undone");
});

const without = (record: Record<string, string>, name: string) =>
  Object.fromEntries(Object.entries(record).filter(([key]) => key !== name));

test("what can't be moved stays, is told, and doesn't keep the others", async () => {
  await write("a", "b", "secret", "folder/c");
  const findRefusal = async (from: string) => (from.endsWith("secret") ? "it is a secret" : undefined);
  // Of the nine moves six are skipped. Moving "a" to itself or into the folder it is already in
  // changes nothing and isn't reported. "~/b/" asks for a folder where a file lies, so the
  // system's own error code, starting with E, is the reason. The last move still succeeds.
  const result = await organize(
    [
      { from: "a", to: "~/x/" },
      { from: "~ada/a", to: "~/x/" },
      { from: "~/gone", to: "~/x/" },
      { from: "~/secret", to: "~/x/" },
      { from: "~/folder", to: "~/folder/inside" },
      { from: "~/a", to: "~/a" },
      { from: "~/a", to: "~/" },
      { from: "~/a", to: "~/b/" },
      { from: "~/b", to: "~/x/" },
    ],
    { findRefusal },
  );
  expect(result.skipped.map(({ from, reason }) => `${from}: ${reason}`)).toEqual([
    "a: give full paths (/Users/… or ~/…)",
    "~ada/a: give full paths (/Users/… or ~/…)",
    "~/gone: it is not there",
    "~/secret: it is a secret",
    "~/folder: a folder cannot go inside itself",
    expect.stringMatching(/^~\/a: E/),
  ]);
  // Only folders that were really made are listed, and "x" once, though several moves name it.
  expect(result.createdFolders).toEqual([join(home, "x")]);
  expect(Object.keys(await contents()).sort()).toEqual(["a", "folder/c", "secret", "x/b"]);
  expect(await createMoveUndo(undoFolder, { trash }).status("../undo/x")).toBeNull();
});

test("undoing tells what has changed since, and overwrites nothing", async () => {
  await write("a", "b", "c");
  const { undoId } = await organize(["a", "b", "c"].map((name) => ({ from: `~/${name}`, to: "~/x/" })));
  await rm(join(home, "x/b"));
  // Takes the old name of the file that is now in "x", so undoing has to find another.
  await write("c");
  const { restored, problems } = await createMoveUndo(undoFolder, { trash: noTrash }).undo(undoId);
  // "c" counts as restored although it came back under a new name. The problems come in the
  // reverse order of the moves.
  expect(restored).toBe(2);
  expect(problems).toEqual([
    { path: join(home, "c (2)"), reason: "its old name was taken, so it is back as c (2)" },
    { path: join(home, "x/b"), reason: "it is no longer there" },
  ]);
  expect(Object.keys(await contents()).sort()).toEqual(["a", "c", "c (2)"]);
});

test("to another disk a copy goes, and the original to the trash; if it can't, all is as before", async () => {
  // On Linux this is a file system in memory, so normally a plain rename from the temporary folder
  // can't reach it. The test needs that path to exist.
  const otherDisk = await mkdtemp("/dev/shm/moves-");
  onTestFinished(() => rm(otherDisk, { recursive: true }));
  await write("folder/a", "folder/run");
  await chmod(join(home, "folder/run"), 0o750);
  await symlink("a", join(home, "folder/link"));
  // `utimes` takes seconds: 2,000 here is the 2,000,000 ms expected of the copy.
  await utimes(join(home, "folder/a"), 1_000, 2_000);
  const before = await contents();
  const moves = [{ from: "~/folder", to: join(otherDisk, "new/") }];

  // The default trash throws, so the original can't be put away. The copy has to go again, or the
  // files would be there twice.
  const failed = await organize(moves);
  expect(failed.skipped).toMatchObject([{ reason: "there is no trash" }]);
  expect([await contents(), await contents(otherDisk)]).toEqual([before, {}]);

  const { undoId } = await organize(moves, { trash });
  expect(await contents(join(otherDisk, "new"))).toEqual(before);
  expect((await lstat(join(otherDisk, "new/folder/run"))).mode & 0o777).toBe(0o750);
  expect((await lstat(join(otherDisk, "new/folder/a"))).mtimeMs).toBe(2_000_000);
  await createMoveUndo(undoFolder, { trash }).undo(undoId);
  // Not `toEqual`, because the original that went to the trash still lies in `home` beside the
  // restored folder.
  expect(await contents()).toMatchObject(before);
});

test("moves that can't be recorded are taken back", async () => {
  await write("a", "b");
  const before = await contents();
  // A file where the undo folder should be makes writing the record fail.
  await writeFile(undoFolder, "in the way");
  const moves = organize(["a", "b"].map((name) => ({ from: `~/${name}`, to: "~/x/" })));
  await expect(moves).rejects.toThrow("All is back where it was.");
  expect(await contents()).toEqual(before);
});

test("however much there is to tell, the answer ends with what undoing needs", () => {
  // The names alone come to 90 × 200 = 18,000 characters, far over the limit, so lines must be
  // dropped. The counts at the top and the id at the bottom have to survive that.
  const name = "n".repeat(200);
  const answer = describeMoves({
    undoId: "one",
    moved: Array.from({ length: 30 }, () => ({ from: "/a", to: `/${name}`, renamed: true })),
    skipped: Array.from({ length: 60 }, () => ({ from: `/${name}`, to: "/b", reason: "it is not there" })),
    createdFolders: ["/b"],
  });
  expect(answer.length).toBeLessThan(4_000);
  const lines = answer.split("\n");
  expect(lines[0]).toBe("Moved 30 item(s), created 1 folder(s). Nothing was deleted or overwritten.");
  expect(lines.at(-1)).toBe("undo id: one");
});
