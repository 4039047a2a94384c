/*
 * Runs isAutoRunFile against a real temporary folder, so that links are resolved on disk. The
 * folder is built once and its path is shared through `cwd`; the cases only read it.
 */
import { mkdir, mkdtemp, realpath, symlink } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import type { Platform } from "../../../../shared/system/platform.ts";
import { placeOf } from "../place.ts";
import { withDisk } from "./disk.ts";
import { isAutoRunFile } from "./special-files.ts";

let cwd: string;

beforeAll(async () => {
  cwd = await realpath(await mkdtemp(join(tmpdir(), "special-")));
  await mkdir(join(cwd, ".git/hooks"), { recursive: true });
  // "tools/pre-commit" matches no pattern as written; only the link's target, ".git/hooks", makes
  // that case true.
  await symlink(".git/hooks", join(cwd, "tools"));
});

test.each<[path: string, platform: Platform, expected: boolean]>([
  [".git/hooks/pre-commit", "linux", true],
  ["tools/pre-commit", "linux", true],
  ["sub/.git", "linux", true],
  [".GIT/config", "darwin", true],
  [".GIT/config", "linux", false],
  ["eslint.config.mjs", "linux", true],
  ["sub/.vscode/settings.json", "linux", true],
  [".husky/pre-commit", "linux", true],
  [".gitignore", "linux", false],
  [".github/workflows/x.yml", "linux", false],
  [".vscode/extensions.json", "linux", false],
])("a change of %s makes tools run programs on %s: %s", async (path, platform, expected) => {
  // The platform comes from the case, not from the machine: ".GIT" counts on "darwin", where names
  // are lowered before matching.
  const isAutoRun = await withDisk(
    () => false,
    (disk) => isAutoRunFile(join(cwd, path), placeOf(cwd, disk, { platform })),
  );
  expect(isAutoRun).toBe(expected);
});
