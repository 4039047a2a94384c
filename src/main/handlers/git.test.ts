import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { noRepository } from "../../shared/projects/git-status.ts";
import type { ThreadSummary } from "../../shared/threads/thread.ts";
import {
  plainGit,
  temporaryFolder,
  temporaryRepository,
} from "../workspace/git/testing/temporary-repository.ts";
import { installStandInGh } from "../workspace/pull-requests/testing/stand-in-gh.ts";
import { gitHandlers } from "./git.ts";
import { pullRequestHandlers } from "./pull-requests.ts";
import { reviewHandlers } from "./review.ts";
import type { Confirm } from "./support/confirm.ts";
import { createKnownFolders } from "./support/known-folders.ts";

const gh = installStandInGh(await temporaryFolder());
const confirm = vi.fn<Confirm>();
let root: string;
/**
 * The function reads root when it is called, so the repository made for each test is the known
 * one, although this is set up only once.
 */
const knownFolders = createKnownFolders(
  () => [{ path: root }],
  () => [],
);

beforeEach(async () => {
  // Drops recorded questions and unused answers, because the tests look at the first call by its
  // index.
  confirm.mockReset();
  root = await temporaryRepository();
});

test("history is only overwritten when the person agrees", async () => {
  const { gitPush, gitStatus } = gitHandlers(knownFolders, confirm);
  const there = await temporaryFolder();
  // A bare repository has no checked out branch, so git accepts pushes to its main branch.
  await plainGit(there, "init", "--quiet", "--bare");
  await plainGit(root, "remote", "add", "origin", there);
  const push = (forceWithLease: boolean) => gitPush({ root, remote: undefined, forceWithLease });
  expect(await push(false)).toEqual({ ok: true, remote: "origin", branch: "main", setUpstream: true });
  // Amending replaces the commit that was already pushed, so the next plain push would no longer
  // be a fast-forward.
  await plainGit(root, "commit", "--quiet", "--amend", "--message=other");
  expect(await push(false)).toMatchObject({ ok: false, needsForceWithLease: true });

  // Refusing and having no window to ask in both prevent the push, each with its own text.
  for (const [answer, error] of [
    ["no", "Action cancelled."],
    ["no-window", "Could not open the approval dialog."],
  ] as const) {
    confirm.mockResolvedValueOnce(answer);
    expect(await push(true)).toMatchObject({ ok: false, error });
  }
  expect(confirm.mock.calls[0]?.[0].detail).toContain('Branch "main"');
  // The remote still has the old commit after two refused attempts.
  expect(await plainGit(there, "log", "--format=%s", "main")).toBe("first\n");
  confirm.mockResolvedValueOnce("yes");
  expect(await push(true)).toMatchObject({ ok: true });
  expect(await plainGit(there, "log", "--format=%s", "main")).toBe("other\n");
  // This folder is a repository but not a known root, so it gets the same answer as a folder
  // without one.
  expect(await gitStatus(there)).toEqual(noRepository);
});

test("a task keeps its pull request and tells of it", async () => {
  const url = "https://github.com/ada/engine/pull/7";
  const thread = { id: "t", pr: { url } } as ThreadSummary;
  const engine = { listThreads: async () => [thread], setThreadPr: vi.fn() };
  const { prStatus, prMerge } = pullRequestHandlers(engine, knownFolders, confirm);
  await gh.answer({ "pr merge": {}, "pr view": { output: JSON.stringify({ number: 7, url }) } });

  // Without a target the pull request kept with the task is used, which the recorded call shows by
  // its address.
  const { pr } = await prStatus({ root, target: undefined, threadId: "t" });
  expect(pr).toMatchObject({ number: 7 });
  expect(await gh.takeCalls()).toEqual([expect.stringContaining(`-- ${url}`)]);
  expect(engine.setThreadPr).toHaveBeenLastCalledWith("t", pr);

  const merge = () => prMerge({ root, target: 7, threadId: "t", method: "squash" });
  confirm.mockResolvedValueOnce("no");
  await expect(merge()).rejects.toThrow("Merge cancelled.");
  // The earlier call was taken above, so an empty list proves that gh didn't run after the
  // refusal.
  expect(await gh.takeCalls()).toEqual([]);
  confirm.mockResolvedValueOnce("yes");
  const merged = await merge();
  expect(confirm.mock.calls[0]?.[0].detail).toMatch(/^Target: 7\nMethod: Squash and merge \(Combines/);
  // A merge passes a third argument, the note for the task, which the plain status above doesn't.
  expect(engine.setThreadPr).toHaveBeenLastCalledWith("t", merged.pr, `Pull Request merged: #7 — ${url}`);
});

test("without git a folder is not said to be in no repository", async () => {
  const { gitStatus, gitInit } = gitHandlers(knownFolders, confirm);
  const { getReview } = reviewHandlers(knownFolders, async () => {}, { changeForPerson: vi.fn() });
  // The new repository contains no git program, so with this as the whole PATH git can't be found.
  vi.stubEnv("PATH", root);
  // Restores PATH even when an expectation fails, as later tests need git.
  onTestFinished(() => void vi.unstubAllEnvs());
  const problem = "Git is not installed on this computer. Install it, and try again.";
  // Reading answers with the problem, while gitInit below rejects with it.
  expect(await gitStatus(root)).toEqual({ ...noRepository, problem });
  expect(await getReview(1, root)).toMatchObject({ isGitRepo: false, problem });
  await expect(gitInit(root)).rejects.toThrow(problem);
});
