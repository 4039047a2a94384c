import { existsSync } from "node:fs";
import { appendFile, chmod, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect } from "vitest";
import { runChild } from "../../../../shared/node/run-child.ts";
import { defaultPreferences } from "../../../../shared/settings/preferences.ts";
import { listFiles } from "../../files/list-files.ts";
import { blameLine } from "../blame-line.ts";
import { commitStaged } from "../commit.ts";
import { hasDangerousGitConfig } from "../known-repositories.ts";
import { loadReview } from "../load-review.ts";
import { pushCurrentBranch } from "../push-branch.ts";
import { readFileAtHead } from "../read-file-at-head.ts";
import { repositoryStatus } from "../repository-status.ts";
import { runGit, runGitChecked, runNetworkGit } from "../run-git.ts";
import { stageOrRevertAll, stageOrRevertHunk } from "../settle-review.ts";
import { stagedDiffForMessage } from "../staged-diff.ts";
import { switchBranch } from "../switch-branch.ts";
import { workingTreeChanges } from "../working-tree-changes.ts";
import { applyWorktreeChanges, createWorktree } from "../worktrees.ts";
import { plainGit, temporaryFolder, temporaryRepository, writeFiles } from "./temporary-repository.ts";

/*
 * Repositories that try to start a program. For each, a test first shows that plain git would run it; then
 * it runs every operation of the application there, and the program must not have run.
 */

export interface Hostile {
  readonly folder: string;
  /** The hostile program, which creates a marker file. */
  readonly evil: string;
  /** Adds to the repository's configuration as it stands in the file. */
  configure(text: string): Promise<void>;
  git(...args: readonly string[]): Promise<string>;
  write(files: Readonly<Record<string, string>>): Promise<void>;
}

export interface HostileCase {
  readonly name: string;
  readonly prepare: (repository: Hostile) => Promise<unknown>;
  /** With this, plain git runs the program. */
  readonly trigger: readonly string[];
}

/** Two files with changes that git has not looked at yet, and another branch. */
async function makeHostile(prepare: HostileCase["prepare"]): Promise<Hostile> {
  const folder = await temporaryRepository({ "a.txt": "one\n", "b.txt": "one\n" });
  const evil = join(await temporaryFolder(), "evil");
  await writeFile(evil, '#!/bin/sh\ntouch "$0.ran"\n', { mode: 0o755 });
  const hostile: Hostile = {
    folder,
    evil,
    configure: (text) => appendFile(join(folder, ".git/config"), text),
    git: (...args) => plainGit(folder, ...args),
    async write(files) {
      await writeFiles(folder, files);
      for (const name of Object.keys(files).filter((name) => name.includes("hooks/"))) {
        await chmod(join(folder, name), 0o755);
      }
    },
  };
  await hostile.git("branch", "other");
  await hostile.write({ "a.txt": "two\n" });
  await prepare(hostile);
  await rm(`${evil}.ran`, { force: true });
  return hostile;
}

const trash = (path: string) => rename(path, `${path}.trash`);
/** Everything that the application does, in an order in which each finds something to do. */
const operations: Readonly<Record<string, (folder: string) => Promise<unknown>>> = {
  look: (folder) =>
    Promise.allSettled([
      repositoryStatus(folder),
      workingTreeChanges(folder),
      loadReview(folder),
      readFileAtHead(folder, "a.txt"),
      blameLine(folder, "a.txt", 1),
      listFiles(folder, defaultPreferences),
    ]),
  "keep a copy elsewhere": async (folder) => {
    const options = { gitDir: `${folder}.kept` };
    await runGitChecked(folder, ["init", "--quiet"], options);
    await runGitChecked(folder, ["add", "--all"], options);
    await runGitChecked(folder, ["commit", "--quiet", "--message=x"], options);
    await runGitChecked(folder, ["status", "--ignore-submodules=all"], options);
  },
  merge: (folder) => runGit(folder, ["merge", "main"]),
  "accept a change": async (folder) => {
    const file = (await loadReview(folder))?.files.find(({ path }) => path === "a.txt");
    const hunk = file?.hunks[0] ?? "all";
    await stageOrRevertHunk(folder, { path: "a.txt", hunk, action: "accept", trash });
  },
  "accept all": (folder) => stageOrRevertAll(folder, { action: "accept", trash }),
  "suggest a message": (folder) => stagedDiffForMessage(folder, []),
  commit: (folder) => commitStaged(folder, "x"),
  "commit without a message": (folder) => runGit(folder, ["commit", "--allow-empty"]),
  "work in a copy": async (folder) => {
    await createWorktree(folder, `${folder}.copy`, "copy");
    await writeFiles(`${folder}.copy`, { "a.txt": "three\n" });
    await applyWorktreeChanges(folder, `${folder}.copy`, "HEAD");
  },
  "reject all": (folder) => stageOrRevertAll(folder, { action: "reject", trash }),
  "switch branch": (folder) => switchBranch(folder, "other", false),
  fetch: (folder) => runNetworkGit(folder, ["fetch", "origin"]),
  push: (folder) => pushCurrentBranch(folder),
};

/** For one case: it starts hundreds of processes, and several cases run at once. */
export const hostilePatience = 300_000;

export async function expectNothingRuns({ prepare, trigger }: HostileCase): Promise<void> {
  const hostile = await makeHostile(prepare);
  const { folder, evil } = hostile;
  const hasRun = () => existsSync(`${evil}.ran`);
  const copy = `${folder}.plain`;
  await runChild("cp", ["-R", folder, copy]);
  await runChild("git", trigger, { cwd: copy, timeoutMs: 10_000 });
  expect(hasRun(), "plain git runs the program").toBe(true);
  await rm(`${evil}.ran`);

  // Agents may run these commands without asking.
  if (["status", "diff"].includes(trigger[0] ?? "")) expect(await hasDangerousGitConfig(folder)).toBe(true);
  for (const [name, operate] of Object.entries(operations)) {
    // Much of this fails in such a repository.
    await operate(folder).catch(() => {});
    expect(hasRun(), name).toBe(false);
  }
}
