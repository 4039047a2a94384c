import { mkdir, mkdtemp, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { attachablePaths } from "./attachable-paths.ts";
import { createKnownFolders } from "./known-folders.ts";
import { requireOpenableFolder } from "./openable-folder.ts";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "folders-"));
});
afterEach(() => rm(folder, { recursive: true }));

test("files are reachable in projects, live worktrees and folders of single tasks", async () => {
  const project = join(folder, "project");
  await mkdir(project);
  await symlink(project, join(folder, "link"));
  const worktree = { path: "/worktrees/a", branch: "a", base: "0" };
  const threads = [
    { projectPath: project, worktree, cwd: "/worktrees/a/app" },
    { projectPath: project, worktree: { ...worktree, path: "/worktrees/gone", removed: true }, cwd: project },
    { projectPath: "/scratch/a", noFolder: true, cwd: "/scratch/a" },
  ];
  const remote = { path: "ssh://1/srv", remote: { connectionId: "1", path: "/srv" } };
  const folders = createKnownFolders(
    () => [{ path: project }, remote],
    () => threads,
  );

  for (const path of [project, "/worktrees/a", "/worktrees/a/app", "/scratch/a"]) {
    await expect(folders.requireKnownRoot(path)).resolves.toBe(path);
  }
  await expect(folders.requireKnownRoot(remote.path)).rejects.toThrow("available for a folder on a server");
  for (const path of [folder, "/worktrees/gone", ""]) {
    await expect(folders.requireKnownRoot(path)).rejects.toThrow("not a project added");
  }
  const inside = [join(project, "a.txt"), join(folder, "link"), `${project}/../other`, "a.txt"];
  expect(await Promise.all(inside.map(folders.isInsideKnownRoot))).toEqual([true, true, false, false]);
});

test("only plain files outside of private folders can be attached", async () => {
  const userData = join(folder, "data");
  await mkdir(userData);
  const files = ["a.txt", "secret.key", "data/settings.json", "b.txt", "c.txt"].map((name) =>
    join(folder, name),
  );
  await Promise.all(files.map((file) => writeFile(file, "")));
  await symlink(join(folder, "a.txt"), join(folder, "link.txt"));
  const offered = ["a.txt", folder, join(folder, "link.txt"), join(folder, "missing.txt"), ...files];
  const rules = { userData, isSensitive: (path: string) => path.endsWith(".key") };
  expect(await attachablePaths(offered, 2, rules)).toEqual([join(folder, "a.txt"), join(folder, "b.txt")]);
});

test("a link and an application in a folder's shape are not opened", async () => {
  await mkdir(join(folder, "skills"));
  await mkdir(join(folder, "Tool.App"));
  await symlink(join(folder, "skills"), join(folder, "link"));
  await expect(requireOpenableFolder(join(folder, "skills"))).resolves.toBeUndefined();
  for (const name of ["Tool.App", "link"]) {
    await expect(requireOpenableFolder(join(folder, name))).rejects.toThrow("not a plain folder");
  }
});
