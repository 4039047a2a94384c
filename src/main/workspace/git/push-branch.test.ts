import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { pushCurrentBranch } from "./push-branch.ts";
import { describePushError } from "./push-errors.ts";
import { repositoryStatus } from "./repository-status.ts";
import {
  plainGit,
  temporaryFolder,
  temporaryRepository,
  writeFiles,
} from "./testing/temporary-repository.ts";

async function commit(folder: string, message: string): Promise<void> {
  await plainGit(folder, "commit", "--quiet", "--allow-empty", `--message=${message}`);
}

test("a branch is pushed, gets an upstream, and is only forced on demand", async () => {
  const there = await temporaryFolder();
  await plainGit(there, "init", "--quiet", "--bare");
  const folder = await temporaryRepository();
  await expect(pushCurrentBranch(folder)).rejects.toThrow("No remote repository is configured");
  await plainGit(folder, "remote", "add", "backup", join(there, "nowhere"));
  await plainGit(folder, "remote", "add", "origin", there);
  // A tag of the same name is another thing.
  await plainGit(folder, "tag", "main");

  expect(await pushCurrentBranch(folder)).toEqual({ remote: "origin", branch: "main", setUpstream: true });
  await commit(folder, "second");
  expect(await repositoryStatus(folder)).toMatchObject({ upstream: "origin/main", ahead: 1, behind: 0 });
  expect(await pushCurrentBranch(folder, { remote: "backup" })).toMatchObject({ setUpstream: false });
  expect(await plainGit(there, "log", "--format=%s", "refs/heads/main")).toBe("second\nfirst\n");

  await plainGit(folder, "reset", "--quiet", "--hard", "HEAD~1");
  await commit(folder, "other");
  await expect(pushCurrentBranch(folder)).rejects.toMatchObject({ needsForceWithLease: true });
  await pushCurrentBranch(folder, { forceWithLease: true });
  expect(await plainGit(there, "log", "--format=%s", "refs/heads/main")).toBe("other\nfirst\n");

  const colleague = await temporaryFolder();
  await plainGit(colleague, "clone", "--quiet", there, ".");
  await commit(colleague, "third");
  await plainGit(colleague, "push", "--quiet");
  await expect(pushCurrentBranch(folder, { forceWithLease: true })).rejects.toMatchObject({
    message: expect.stringContaining("since the last check"),
    needsForceWithLease: false,
  });
});

test("a branch that was made from another one on the server is pushed under its own name", async () => {
  const there = await temporaryFolder();
  await plainGit(there, "init", "--quiet", "--bare");
  const folder = await temporaryRepository();
  await plainGit(folder, "remote", "add", "origin", there);
  await plainGit(folder, "push", "--quiet", "origin", "main");
  await plainGit(folder, "switch", "--quiet", "--create", "topic", "origin/main");
  await commit(folder, "second");
  expect(await pushCurrentBranch(folder)).toEqual({ remote: "origin", branch: "topic", setUpstream: true });
  expect(await pushCurrentBranch(folder)).toMatchObject({ setUpstream: false });
  expect(await plainGit(there, "log", "--format=%s", "main")).toBe("first\n");
  expect(await plainGit(there, "log", "--format=%s", "topic")).toBe("second\nfirst\n");
});

test.each([
  ["GH006: Protected branch update failed", "this branch is protected"],
  [
    "********\n\nThe subject names no ticket.\nSee https://me:pass@x.org/403\nfor the rules.",
    "Push failed: The subject names no ticket. See https://***@x.org/403 for the rules.",
  ],
])("when the server's hook says %j, the person reads why", async (said, text) => {
  const there = await temporaryFolder();
  await plainGit(there, "init", "--quiet", "--bare");
  const hook = join(there, "hooks/pre-receive");
  await writeFile(hook, `#!/bin/sh\ncat <<'END'\n${said}\nEND\nexit 1\n`, { mode: 0o755 });
  const folder = await temporaryRepository();
  await plainGit(folder, "remote", "add", "origin", `file://${there}`);
  await expect(pushCurrentBranch(folder)).rejects.toThrow(text);
});

test("what can't be pushed is told", async () => {
  const folder = await temporaryFolder();
  await expect(pushCurrentBranch(folder)).rejects.toThrow("This folder is not a Git repository.");
  await plainGit(folder, "init", "--quiet");
  await expect(pushCurrentBranch(folder)).rejects.toThrow("No commits to push.");
  await writeFiles(folder, { "a.txt": "1\n" });
  await commit(folder, "first");
  await plainGit(folder, "switch", "--quiet", "--detach");
  await expect(pushCurrentBranch(folder)).rejects.toThrow("detached HEAD");
});

test.each([
  [" ! [rejected] main -> main (fetch first)", "Pull remote changes first", true],
  [" ! [rejected] main -> main (stale info)", "Pull remote changes first", true],
  ["error: stale info", "since the last check", false],
  ["fatal: could not read Username for 'https://x'", "Authentication", false],
  ["The requested URL returned error: 403", "Authentication", false],
  ["git@x: Permission denied (publickey,password).", "Authentication", false],
  ["remote: error: GH006: Protected branch update failed", "protected", false],
  ["ssh: Could not resolve hostname x\nfatal: Could not resolve host: x", "Could not reach", false],
  [
    "index a401f..b4030\n\nhttps://me:pass@x.org/y\n bad ",
    "Push failed: index a401f..b4030 https://***@x.org/y bad",
    false,
  ],
  ["", "Push failed.", false],
])("%j is explained", (output, text, needsForceWithLease) => {
  const error = describePushError(output);
  expect(error.message).toContain(text);
  expect(error.needsForceWithLease).toBe(needsForceWithLease);
});
