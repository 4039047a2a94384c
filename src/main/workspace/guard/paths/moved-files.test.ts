/*
 * Tries moves on a temporary home folder with real files and a real link, since the refusal
 * depends on what lies on the disk. One table compares the reason for a refusal word for word, the
 * other asks whether an approved plan still covers a move into the working folder. Neither moves
 * anything, so the cases can share the folder.
 */
import { mkdir, mkdtemp, realpath, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import { defaultIgnorePatterns } from "../../../../shared/projects/ignore-patterns.ts";
import { findMoveRefusal, isCoveredByPlan } from "../guard.ts";

let home: string;
let cwd: string;

beforeAll(async () => {
  // The temporary folder may itself be reached through a link, so its real path is taken before
  // paths are compared.
  home = await realpath(await mkdtemp(join(tmpdir(), "moves-")));
  // The working folder lies inside the protected data folder, yet report.txt may leave it.
  cwd = join(home, "data/scratch/one");
  for (const file of [
    "data/settings.json",
    "data/scratch/one/report.txt",
    "data/scratch/one/.env",
    "data/scratch/one/secrets/a",
    ".config/gh/hosts.yml",
    "Music/a.mp3",
  ]) {
    await mkdir(dirname(join(home, file)), { recursive: true });
    await writeFile(join(home, file), "x");
  }
  await mkdir(join(home, ".ssh"));
  await symlink(join(home, ".ssh"), join(home, "Music/link"));
});

const ownData = "Tavrino's own data folder is protected";
const keys = "a protected folder (keys, passwords, system)";
const list = "it lists what the person keeps from agents";
const isPrivate = "This file is off-limits to the agent under .tavrinoignore.";

// A private file may move as long as its new path is private too: ".env" to "old/.env" passes, but
// "env.txt" would make it readable. "secrets/a" is private through its folder, so moving it out to
// "a" is refused as well.
test.each([
  ["Music/a.mp3", "Music/b.mp3", undefined],
  ["data/scratch/one/report.txt", "Music/report.txt", undefined],
  ["data/settings.json", "Music/settings.json", ownData],
  ["Music/a.mp3", "data/a.mp3", ownData],
  ["data", "Music/data", ownData],
  ["Music/a.mp3", ".ssh/authorized_keys", keys],
  ["Music/a.mp3", "Music/link/authorized_keys", keys],
  [".config", "Music/config", keys],
  ["data/scratch/one/.env", "data/scratch/one/env.txt", isPrivate],
  ["data/scratch/one/.env", "data/scratch/one/old/.env", undefined],
  ["data/scratch/one/secrets", "data/scratch/one/open", isPrivate],
  ["data/scratch/one/secrets", "data/scratch/one/old/secrets", undefined],
  ["data/scratch/one/secrets/a", "data/scratch/one/a", isPrivate],
  ["Music/a.mp3", "data/scratch/one/.tavrinoignore", list],
])("%s may go to %s: %s", async (from, to, expected) => {
  const rules = {
    cwd,
    home,
    protectedPaths: [join(home, "data")],
    orvaneIgnorePatterns: defaultIgnorePatterns,
  };
  expect(await findMoveRefusal(join(home, from), join(home, to), rules)).toBe(expected);
});

test.each([
  ["notes.txt", true],
  [".git/hooks/pre-commit", false],
  [".git/hooks/", false],
])("an approved plan covers a move to %s: %s", async (to, expected) => {
  const moves = [{ from: "~/Downloads/a", to: join(cwd, to) }];
  expect(await isCoveredByPlan("organize_files", { moves }, { cwd, home })).toBe(expected);
});
