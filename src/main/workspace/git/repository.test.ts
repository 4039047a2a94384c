import { rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { blameLine } from "./blame-line.ts";
import { commitStaged, unstagePath } from "./commit.ts";
import { ensureRepository, initRepository } from "./first-commit.ts";
import { readFileAtHead } from "./read-file-at-head.ts";
import { repositoryStatus } from "./repository-status.ts";
import { stagedDiffForMessage } from "./staged-diff.ts";
import { switchBranch } from "./switch-branch.ts";
import {
  plainGit,
  temporaryFolder,
  temporaryRepository,
  writeFiles,
} from "./testing/temporary-repository.ts";
import { workingTreeChanges } from "./working-tree-changes.ts";

test("status and changes of a repository are told, also from a folder inside it", async () => {
  const top = await temporaryRepository({ "app/a.txt": "1\n", "app/b c.txt": "1\n", "other.txt": "1\n" });
  await plainGit(top, "branch", "feature/x");
  await plainGit(top, "config", "diff.renames", "copies");
  await plainGit(top, "mv", "app/b c.txt", "app/1\t2\tğ.txt");
  await writeFiles(top, { "app/a.txt": "1\n2\n", "app/new/d.txt": "1\n", "other.txt": "2\n" });
  await plainGit(top, "add", "other.txt");

  const renamed = [
    { path: "1\t2\tğ.txt", status: "A", additions: 1, deletions: 0 },
    { path: "b c.txt", status: "D", additions: 0, deletions: 1 },
  ];
  expect(await repositoryStatus(join(top, "app"))).toEqual({
    isGitRepo: true,
    branch: "main",
    branches: ["feature/x", "main"],
    staged: [...renamed, { path: "../other.txt", status: "M", additions: 1, deletions: 1 }],
    unstagedCount: 2,
    ahead: 0,
    behind: 0,
    hasUpstream: false,
    upstream: null,
    remotes: [],
    lastCommit: `${(await plainGit(top, "rev-parse", "--short", "HEAD")).trim()} first`,
  });
  await unstagePath(join(top, "app"), "../other.txt");
  expect((await repositoryStatus(join(top, "app")))?.staged).toEqual(renamed);
  const changes = await workingTreeChanges(join(top, "app"));
  expect(changes?.files).toEqual([
    renamed[0],
    { path: "a.txt", status: "M", additions: 1, deletions: 0 },
    renamed[1],
    { path: "new/d.txt", status: "A", additions: 0, deletions: 0 },
  ]);
  expect(changes?.diff).toContain("diff --git a/a.txt b/a.txt\n");
  expect(changes?.diff).not.toContain("other.txt");
});

test("a folder without a repository has neither status nor changes", async () => {
  const folder = await temporaryFolder();
  expect([await repositoryStatus(folder), await workingTreeChanges(folder)]).toEqual([undefined, undefined]);
});

test("staged files are committed, and nothing else", async () => {
  const folder = await temporaryFolder();
  await plainGit(folder, "init", "--quiet");
  await expect(commitStaged(folder, "x")).rejects.toThrow("No changes to commit");
  await writeFiles(folder, { "a.txt": "1\n", "b.txt": "1\n", "*.txt": "1\n" });
  await plainGit(folder, "add", ".");
  await unstagePath(folder, "*.txt");
  expect((await repositoryStatus(folder))?.staged.map(({ path }) => path)).toEqual(["a.txt", "b.txt"]);

  const message = "--amend\n\n# kept";
  const commit = await commitStaged(folder, message);
  expect(await plainGit(folder, "log", "--format=%h %B")).toBe(`${commit} ${message}\n\n`);
  await writeFiles(folder, { "a.txt": "2\n" });
  await plainGit(folder, "add", "a.txt");
  await unstagePath(folder, "a.txt");
  await expect(commitStaged(folder, "x")).rejects.toThrow(`The last commit was made just now: ${commit}`);
  await expect(unstagePath(folder, "../x")).rejects.toThrow("outside the project folder");

  await plainGit(folder, "add", "a.txt");
  // Git holds it while it works, and leaves it behind when it crashes.
  const lock = join(folder, ".git/index.lock");
  await writeFile(lock, "");
  await expect(commitStaged(folder, "x")).rejects.toThrow(/^Git is busy in this project.*index\.lock$/);
  const committing = commitStaged(folder, "After the agent");
  setTimeout(() => rm(lock), 100);
  expect(await committing).toMatch(/^[0-9a-f]+$/);
  await writeFiles(folder, { "a.txt": "3\n" });
  await plainGit(folder, "add", "a.txt");

  await plainGit(folder, "config", "user.name", "");
  await expect(commitStaged(folder, "x")).rejects.toThrow("git config --global user.name");
});

test("branches are made and switched to, unless changes would be lost", async () => {
  const folder = await temporaryRepository();
  await switchBranch(folder, " feature/x ", true);
  await writeFiles(folder, { "a.txt": "2\n" });
  await plainGit(folder, "commit", "--quiet", "--all", "--message=second");
  await writeFiles(folder, { "a.txt": "3\n" });
  await expect(switchBranch(folder, "main", false)).rejects.toThrow(
    /^error: Your local changes .* Please commit your changes or stash/,
  );
  await expect(switchBranch(folder, "--detach", false)).rejects.toThrow("Invalid branch name");
  expect((await repositoryStatus(folder))?.branch).toBe("feature/x");
  await plainGit(folder, "switch", "--quiet", "--detach");
  expect(await repositoryStatus(folder)).toMatchObject({ branch: null, branches: ["feature/x", "main"] });
});

test("the last commit's content and the author of a line are known", async () => {
  const top = await temporaryRepository({ "app/a.txt": Buffer.from("caf\xe9\n2\n", "latin1"), "b.txt": "b" });
  await writeFiles(top, { "app/a.txt": "new\n2\n" });
  const folder = join(top, "app");
  expect(await readFileAtHead(folder, "a.txt")).toBe("café\n2\n");
  expect(await readFileAtHead(folder, "b.txt")).toBe("");
  await expect(readFileAtHead(folder, "../b.txt")).rejects.toThrow("outside the project folder");

  expect(await blameLine(folder, "a.txt", 2)).toEqual({
    commit: (await plainGit(top, "rev-parse", "HEAD")).trim(),
    shortCommit: expect.stringMatching(/^[0-9a-f]{7}$/),
    uncommitted: false,
    author: "Ada Lovelace",
    authorTime: Number(await plainGit(top, "log", "--format=%at")) * 1000,
    summary: "first",
  });
  expect(await blameLine(folder, "a.txt", 1)).toMatchObject({
    uncommitted: true,
    shortCommit: "working copy",
    author: "Not committed yet",
    authorTime: null,
  });
  expect([await blameLine(folder, "a.txt", 3), await blameLine(folder, "a.txt", 0.5)]).toEqual([null, null]);
});

test("a folder gets a repository with a commit, by the application when nobody else is known", async () => {
  const folder = await temporaryFolder();
  await writeFiles(folder, { "a.txt": "1\n" });
  await plainGit(folder, "config", "--global", "--rename-section", "user", "unknown");
  try {
    await ensureRepository(folder);
    await ensureRepository(folder);
  } finally {
    await plainGit(folder, "config", "--global", "--rename-section", "unknown", "user");
  }
  expect(await plainGit(folder, "log", "--format=%an %s", "--name-only")).toBe(
    "Tavrino Initial commit\n\na.txt\n",
  );
});

test("a repository that git can't read is no new one, and the reason is told", async () => {
  const folder = await temporaryRepository();
  await writeFiles(folder, { ".git/index": "damaged" });
  expect(await repositoryStatus(folder)).toBeUndefined();
  await expect(initRepository(folder)).rejects.toThrow("index file");
});

test("a model reads what is staged, up to a limit and without private files", async () => {
  const folder = await temporaryRepository();
  expect(await stagedDiffForMessage(folder, [])).toBe("");
  await writeFiles(folder, { "a.txt": "two\n", ".env": "SECRET=1\n", "[x].key": "SECRET=2\n" });
  await plainGit(folder, "add", ".");
  const diff = await stagedDiffForMessage(folder, [".env*", "*.key"]);
  expect(diff).toMatch(/^a.txt \| 2 \+-\n 1 file changed.*\n\ndiff --git a\/a.txt b\/a.txt\n/);
  expect(diff).not.toMatch(/SECRET|env|key/);
  await writeFiles(folder, { "a.txt": "x".repeat(20_000) });
  await plainGit(folder, "add", ".");
  const long = await stagedDiffForMessage(folder, []);
  expect(long).toHaveLength(14_000 + "\n…(truncated)".length);
});
