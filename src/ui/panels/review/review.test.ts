import { expect, test, vi } from "vitest";
import type { ReviewDiff } from "../../../shared/projects/changes.ts";
import { standInHost } from "../details/testing/stand-in-host.ts";
import { Review } from "./review.ts";

const hunk = { index: 0, header: "@@ -1 +1 @@", lines: ["-one", "+two"] };
const fileAt = (path: string) =>
  ({ path, status: "M", additions: 1, deletions: 1, binary: false, hunks: [hunk] }) as const;
const diffOf = (...paths: readonly string[]): ReviewDiff => ({
  isGitRepo: true,
  hasCommits: true,
  files: paths.map(fileAt),
  fileCount: paths.length,
});

async function openReview() {
  const stand = standInHost();
  const review = new Review(stand.host);
  review.activity.start();
  await stand.answer("getReview", diffOf("a.txt"));
  return { ...stand, review };
}

test("the list of one folder never stands under another", async () => {
  const { review, show, answer } = await openReview();
  review.askRevertAll(true);
  void review.activity.refresh();
  show("/other");
  await answer("getReview", diffOf("late.txt"));
  expect(review.store.get()).toMatchObject({ diff: undefined, asksRevertAll: false });
  await answer("getReview", diffOf("b.txt"));
  expect(review.store.get().diff).toEqual(diffOf("b.txt"));
});

test("an AI review that ends after the task has changed is dropped", async () => {
  const { review, show, answer } = await openReview();
  void review.runAiReview();
  show("/project", "next-task");
  await answer("reviewRunAgent", { ok: true, findings: [], modelId: "m", costUsd: 0, diffTruncated: false });
  expect(review.store.get()).toMatchObject({ result: undefined, isReviewing: false });
});

test("a hunk is sent as it was shown, one at a time, and its failure is told also after moving on", async () => {
  const { review, show, answer, waiting, host } = await openReview();
  void review.settle("reject", fileAt("a.txt"), hunk);
  void review.settle("accept", fileAt("a.txt"), hunk);
  const { header, lines } = hunk;
  expect(waiting()).toEqual([
    ["reviewHunk", { root: "/project", path: "a.txt", action: "reject", hunk: 0, header, lines }],
  ]);
  show("/other");
  await answer("reviewHunk", { ok: false, error: "The disk is full." });
  expect(review.activity.store.get().notice).toBeUndefined();
  expect(host.toast).toHaveBeenCalledWith("error", "The disk is full.");
});

test("a file that appeared unseen keeps everything from being reverted", async () => {
  const { review, answer, waiting } = await openReview();
  void review.settleAll("reject");
  await answer("getReview", diffOf("a.txt", "unseen.txt"));
  expect(waiting()).toEqual([["getReview", "/project"]]);
  expect(review.activity.store.get().notice?.tone).toBe("error");
});

test("a failed read keeps the last list, and its notice goes with the next good one", async () => {
  const { review, answer } = await openReview();
  vi.spyOn(console, "warn").mockImplementationOnce(() => {});
  void review.activity.refresh();
  await answer("getReview", Promise.reject(new Error("git ended")));
  expect(review.store.get().diff).toEqual(diffOf("a.txt"));
  expect(review.activity.store.get().notice?.text).toBe("Could not read changes.");
  void review.activity.refresh();
  await answer("getReview", diffOf());
  expect(review.activity.store.get().notice).toBeUndefined();
});
