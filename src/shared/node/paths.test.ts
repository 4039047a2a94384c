import { mkdir, mkdtemp, realpath, symlink } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join, relative, resolve } from "node:path";
import { expect, test } from "vitest";
import { expandHome, isInside, realPathAllowingMissing, relativeQuickly, resolveQuickly } from "./paths.ts";

test.each([
  ["/project", "/project", true],
  ["/project", "/project/src/a.ts", true],
  ["/project", "/project/..a", true],
  ["/project", "/project/src/../../a.ts", false],
  ["/project", "/projects", false],
  ["/", "/etc", true],
])("in %s lies %s: %s", (folder, path, expected) => {
  expect(isInside(folder, path)).toBe(expected);
});

test.each([
  ["/project", "/project/src/a.ts"],
  ["/project", "/project"],
  ["/project", "/projects/a.ts"],
  ["/project", "/project/src/../../a.ts"],
  ["/project/", "/project//src/"],
  ["/", "/etc"],
  ["", "/etc"],
])("the quick forms agree with Node's for %s and %s", (folder, path) => {
  expect([resolveQuickly(path), relativeQuickly(folder, path)]).toEqual([
    resolve(path),
    relative(folder, path),
  ]);
});

test("a new file below a link resolves to where it would really be written", async () => {
  const folder = await realpath(await mkdtemp(join(tmpdir(), "paths-")));
  await mkdir(join(folder, "real"));
  await symlink(join(folder, "real"), join(folder, "link"));
  const expected = join(folder, "real", "new", "a.txt");
  expect(await realPathAllowingMissing(join(folder, "link", "new", "a.txt"))).toBe(expected);
  await symlink("link/new", join(folder, "to-nothing"));
  expect(await realPathAllowingMissing(join(folder, "to-nothing", "a.txt"))).toBe(expected);
});

test.each([
  ["~", "/home/ada"],
  ["~/a", "/home/ada/a"],
  ["~ada/a", "~ada/a"],
  ["/~/a", "/~/a"],
])("%s is %s", (path, expected) => {
  expect(expandHome(path, "/home/ada")).toBe(expected);
});
