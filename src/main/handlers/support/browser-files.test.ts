import { mkdir, mkdtemp, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { judgeBrowserFile } from "./browser-files.ts";

let home: string;

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), "home-"));
  vi.stubEnv("HOME", home);
  for (const file of ["shop/.env", "shop/.tavrinoignore", "data/worktrees/one/index.html", ".ssh/id"]) {
    await mkdir(dirname(join(home, file)), { recursive: true });
    await writeFile(join(home, file), "*.csv\n");
  }
  await symlink(join(home, ".ssh/id"), join(home, "shop/key.txt"));
  await symlink(join(home, "shop/.env"), join(home, "shop/notes.txt"));
});

afterAll(async () => {
  vi.unstubAllEnvs();
  await rm(home, { recursive: true });
});

test.each([
  ["shop/index.html", "shop", true, false],
  ["shop/.env", "shop", true, true],
  ["shop/customers.csv", "shop", true, true],
  ["shop/notes.txt", "shop", true, true],
  ["shop/key.txt", "shop", false, true],
  ["elsewhere.html", "shop", false, false],
  ["data/worktrees/one/index.html", "shop", true, false],
  ["data/worktrees/one/customers.csv", "shop", true, true],
  ["data/settings.json", ".", true, true],
  [".ssh/id", ".", true, true],
])("%s with the project %s: known %s, private %s", async (file, project, isKnown, isPrivate) => {
  const [projectPath, cwd] = [join(home, project), join(home, "data/worktrees/one")];
  const rules = {
    roots: [projectPath, cwd],
    threads: [{ projectPath, cwd }],
    ignorePatterns: [".env"],
    userData: join(home, "data"),
  };
  expect(await judgeBrowserFile(join(home, file), rules)).toEqual({ isKnown, isPrivate });
});
