/*
 * Moves real files to the trash and looks at what is then on the disk: the entry under "files",
 * its record under "info" and the place it came from. Each test has two folders, which must lie on
 * different file systems, so that moves within a disk and across disks are both covered. For the
 * second disk, the tests pass a function that names the test's own folder as the top, which keeps
 * that disk's trash inside it.
 */
import { execFileSync } from "node:child_process";
import {
  chmod,
  lstat,
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  readlink,
  rm,
  symlink,
  writeFile,
} from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { topFolder, trash } from "./trash.ts";

let home: string;
let otherDisk: string;
let can: string;
beforeEach(async () => {
  home = await mkdtemp(join(tmpdir(), "trash-"));
  otherDisk = await mkdtemp("/dev/shm/trash-");
  // Only the path is set; the tests leave it to `trash` to create the folder.
  can = join(home, "data", "Trash");
});
afterEach(() => Promise.all([home, otherDisk].map((folder) => rm(folder, { recursive: true }))));

const files = (folder = can) => readdir(join(folder, "files"));
const record = async (name: string, folder = can) =>
  (await readFile(join(folder, "info", `${name}.trashinfo`), "utf8")).split("\n");

test("what is moved can be restored, and never replaces what was there", async () => {
  const file = join(home, "ä b%.txt");
  // The same name goes to the trash three times, so the entries must get different names there.
  for (const text of ["first", "second", "third"]) {
    await writeFile(file, text);
    await trash(file, can);
  }
  const names = await files();
  expect(names).toHaveLength(3);
  const texts = await Promise.all(names.map((name) => readFile(join(can, "files", name), "utf8")));
  expect(texts.sort()).toEqual(["first", "second", "third"]);
  for (const name of names) {
    const [head, path, date] = await record(name);
    // The path is percent-encoded byte by byte in UTF-8: "ä" becomes %C3%A4, the space %20 and the
    // percent sign %25, while slashes stay.
    expect([head, path]).toEqual(["[Trash Info]", `Path=${home}/%C3%A4%20b%25.txt`]);
    expect(Math.abs(Date.parse(date?.replace("DeletionDate=", "") ?? "") - Date.now())).toBeLessThan(60_000);
  }
  // The file is gone after the third move. The failed fourth one must leave no record behind, so
  // there are still three.
  await expect(trash(file, can)).rejects.toThrow("ENOENT");
  expect(await readdir(join(can, "info"))).toHaveLength(3);
});

test("a link is moved itself, and what it points to stays", async () => {
  await mkdir(join(home, "target"));
  await writeFile(join(home, "target", "precious"), "");
  await symlink(join(home, "target"), join(home, "link"));
  // With a slash at the end the system would follow the link to its folder; the link itself has to
  // be moved all the same.
  await trash(`${join(home, "link")}/`, can);
  expect(await readlink(join(can, "files", "link"))).toBe(join(home, "target"));
  expect(await readdir(join(home, "target"))).toEqual(["precious"]);
});

test("names of any length fit", async () => {
  // The name takes 120 × 2 + 8 = 248 bytes, which fits the usual limit of 255, but with
  // ".trashinfo" it would be 258. So the stored name has to be shorter, and the record keeps the
  // full one.
  const name = `${"ü".repeat(120)}.test.ts`;
  await writeFile(join(home, name), "");
  await trash(join(home, name), can);
  expect((await record((await files())[0] ?? ""))[1]).toContain(encodeURIComponent(name));
});

test("on another disk a folder goes to the trash of that disk", async () => {
  expect(await topFolder(otherDisk)).toBe("/dev/shm");
  await mkdir(join(otherDisk, "project", "src"), { recursive: true });
  await writeFile(join(otherDisk, "project", "src", "a"), "text");
  await trash(join(otherDisk, "project", "src"), can, async () => otherDisk);
  const diskCan = join(otherDisk, `.Trash-${process.getuid?.()}`);
  expect((await lstat(diskCan)).mode & 0o777).toBe(0o700);
  expect(await readFile(join(diskCan, "files", "src", "a"), "utf8")).toBe("text");
  // In the trash of another disk the path is relative to the top of that disk.
  expect((await record("src", diskCan))[1]).toBe("Path=project/src");
});

test("a trash that somebody else prepared is not trusted: the home folder's takes a copy", async () => {
  await mkdir(join(home, "trap"));
  // The place of the disk's trash is taken by a link to another folder, which must stay empty.
  await symlink(join(home, "trap"), join(otherDisk, `.Trash-${process.getuid?.()}`));
  await mkdir(join(otherDisk, "project"));
  await writeFile(join(otherDisk, "project", "run"), "text");
  await chmod(join(otherDisk, "project", "run"), 0o755);
  // The target doesn't exist, so the copy succeeds only if the link is copied as a link and not
  // followed.
  await symlink("../elsewhere", join(otherDisk, "project", "link"));
  await trash(join(otherDisk, "project"), can, async () => otherDisk);

  expect(await readdir(join(home, "trap"))).toEqual([]);
  // The project has left the disk, and the link that was there before is untouched.
  expect(await readdir(otherDisk)).toEqual([`.Trash-${process.getuid?.()}`]);
  const moved = join(can, "files", "project");
  expect((await lstat(join(moved, "run"))).mode & 0o777).toBe(0o755);
  expect(await readlink(join(moved, "link"))).toBe("../elsewhere");
});

test("an entry that can't be copied whole stays where it is", async () => {
  // A plain file in the place of the disk's trash forces a copy to the home folder's.
  await writeFile(join(otherDisk, `.Trash-${process.getuid?.()}`), "");
  await mkdir(join(otherDisk, "project"));
  await writeFile(join(otherDisk, "project", "a"), "text");
  // A named pipe is neither file, folder nor link, and makes the copy fail.
  execFileSync("mkfifo", [join(otherDisk, "project", "pipe")]);
  await expect(trash(join(otherDisk, "project"), can, async () => otherDisk)).rejects.toThrow();
  expect((await readdir(join(otherDisk, "project"))).sort()).toEqual(["a", "pipe"]);
  // The failed copy leaves neither a partial entry nor a record.
  expect([await files(), await readdir(join(can, "info"))]).toEqual([[], []]);
});
