import { symlink } from "node:fs/promises";
import { join } from "node:path";
import { beforeEach, expect, test } from "vitest";
import { plainGit, temporaryFolder, temporaryRepository } from "../git/testing/temporary-repository.ts";
import { createPullRequest } from "./create-pull-request.ts";
import { mergePullRequest } from "./merge-pull-request.ts";
import { pullRequestComments } from "./pull-request-comments.ts";
import { pullRequestStatus } from "./pull-request-status.ts";
import { installStandInGh } from "./testing/stand-in-gh.ts";

const gh = installStandInGh(await temporaryFolder());
const url = "https://github.com/ada/engine/pull/7";
const viewed = JSON.stringify({ number: 7, url, title: " Notes ", state: "OPEN", isDraft: true });
const signedIn = { "--version": {}, "auth status": {} };

beforeEach(async () => {
  await gh.takeCalls();
});

async function repositoryWithRemote() {
  const there = await temporaryFolder();
  await plainGit(there, "init", "--quiet", "--bare");
  const folder = await temporaryRepository();
  await plainGit(folder, "remote", "add", "origin", there);
  return { there, folder };
}

test("a pull request is told with the state of its checks", async () => {
  const statusCheckRollup = [
    { __typename: "CheckRun", status: "COMPLETED", conclusion: "SUCCESS" },
    { __typename: "CheckRun", status: "QUEUED", conclusion: "" },
    { __typename: "StatusContext", state: "FAILURE" },
    { state: "" },
    "?",
  ];
  const answer = { number: 7, url, title: "", state: "merged", headRefName: "notes", statusCheckRollup };
  await gh.answer({ "pr view": { output: JSON.stringify(answer) } });
  expect(await pullRequestStatus(await temporaryRepository())).toEqual({
    availability: { available: true },
    pr: {
      number: 7,
      url,
      title: "PR #7",
      state: "MERGED",
      isDraft: false,
      headRefName: "notes",
      checks: { pass: 1, fail: 1, pending: 1, total: 3 },
      updatedAt: expect.any(Number),
    },
  });
});

test.each([
  [42, "42"],
  [" 0042 ", "42"],
  [`${url}/`, url],
  ["https://GitHub.com/ada/engine/pull/7", url],
  ["https://github.com/ada/engine/pull/007", "https://github.com/ada/engine/pull/007"],
  [0, undefined],
  [1.5, undefined],
  ["--web", undefined],
  [`${url}?x=1`, undefined],
  ["https://github.com/ada/engine/pulls/7", undefined],
  ["https://github.com/ada/engine/pull/0", undefined],
])("%j names a pull request: %s", async (target, name) => {
  await gh.answer({ "pr view": { output: viewed } });
  const { availability } = await pullRequestStatus(await temporaryRepository(), target);
  expect(availability.available).toBe(name !== undefined);
  const calls = await gh.takeCalls();
  expect(calls.map((call) => call.split(" -- ")[1])).toEqual(name ? [name] : []);
});

test.each([
  ['no pull requests found for branch "x"', true, undefined],
  ["To get started with GitHub CLI, please run:  gh auth login", false, "not_authenticated"],
  [
    "none of the git remotes configured for this repository point to a known GitHub host. To tell gh about a new GitHub host, please use `gh auth login`",
    false,
    "not_github",
  ],
  ["no git remotes found", false, "not_github"],
  ["one\n\ntwo\nthree\nhttps://me:secret@github.com is odd", false, "error"],
])("when gh says %j, the person reads why", async (error, available, reason) => {
  await gh.answer({ "pr view": { error }, ...signedIn });
  const { availability, pr } = await pullRequestStatus(await temporaryRepository());
  expect(pr).toBeNull();
  expect(availability).toMatchObject({ available, ...(reason && { reason }) });
  expect(JSON.stringify(availability)).not.toContain("secret");
});

test("being offline is not taken for being signed out", async () => {
  const error = "error connecting to api.github.com\ncheck your internet connection";
  await gh.answer({ "": { error } });
  expect((await pullRequestStatus(await temporaryRepository())).availability).toEqual({
    available: false,
    reason: "error",
    message: "error connecting to api.github.com check your internet connection",
  });
});

test("without gh the person learns how to get it", async () => {
  const { folder } = await repositoryWithRemote();
  const onlyGit = await temporaryFolder();
  const [program = ""] = (await plainGit(folder, "-c", "alias.where=!command -v git", "where")).split("\n");
  await symlink(program, join(onlyGit, "git"));
  const { PATH } = process.env;
  process.env.PATH = onlyGit;
  try {
    const commandHint = "brew install gh && gh auth login";
    const { availability } = await pullRequestStatus(folder);
    expect(availability).toMatchObject({ reason: "missing_gh", commandHint });
    const created = createPullRequest(folder, { title: "x", body: "", draft: false });
    await expect(created).rejects.toThrow(`Pull Request features: ${commandHint}`);
  } finally {
    process.env.PATH = PATH;
  }
  expect((await pullRequestStatus(await temporaryFolder())).availability).toMatchObject({
    reason: "not_github",
    message: "This folder is not a Git repository.",
  });
});

test("a branch is pushed under its own name before its pull request is created", async () => {
  const { there, folder } = await repositoryWithRemote();
  await plainGit(folder, "push", "--quiet", "origin", "main");
  // Git makes the start the upstream.
  await plainGit(folder, "switch", "--quiet", "--create", "notes", "origin/main");
  await plainGit(folder, "commit", "--quiet", "--allow-empty", "--message=second");
  await gh.answer({
    ...signedIn,
    "pr create": { output: `Warning: 1 uncommitted change\n${url}\n` },
    [`pr view --json number,title,url,state,isDraft,headRefName,baseRefName,mergeable,statusCheckRollup -- ${url}`]:
      { output: viewed },
  });
  const request = { title: " --draft ", body: "Why", draft: true, base: " main " };
  expect(await createPullRequest(folder, request)).toMatchObject({
    number: 7,
    title: "Notes",
    isDraft: true,
  });
  expect(await gh.takeCalls()).toContain(
    "pr create --title --draft --body Why --head notes --draft --base main",
  );
  const log = (branch: string) => plainGit(there, "log", "--format=%s", branch);
  expect([await log("notes"), await log("main")]).toEqual(["second\nfirst\n", "first\n"]);

  // It was created, even if nothing more can be learned about it.
  await gh.answer({ ...signedIn, "pr create": { output: url }, "pr view": { error: "no" } });
  expect(await createPullRequest(folder, request)).toEqual({
    number: 7,
    url,
    title: "--draft",
    state: "OPEN",
    isDraft: true,
    headRefName: "notes",
    baseRefName: "main",
    updatedAt: expect.any(Number),
  });
});

test("a pull request is merged as chosen, or the person reads why not", async () => {
  const folder = await temporaryRepository();
  await gh.answer({ "pr merge": {}, "pr view": { output: viewed } });
  expect(await mergePullRequest(folder, 7, "rebase")).toMatchObject({ number: 7 });
  expect((await gh.takeCalls())[0]).toBe("pr merge --rebase -- 7");
  await gh.answer({ "pr merge": { error: "X Pull request #7 is not mergeable" } });
  await expect(mergePullRequest(folder, 7, "squash")).rejects.toThrow("#7 is not mergeable");
  await expect(mergePullRequest(folder, "--admin", "squash")).rejects.toThrow("Enter a Pull Request number");
});

test("comments are listed from all pages, as they were written", async () => {
  const lineComment = (id: number, body: string) => ({ id, body, path: "a.ts", original_line: 3 });
  const pages = [
    [lineComment(1, 'use x[0][1] or "y"] [z'), lineComment(2, "  ")],
    [],
    [{ ...lineComment(3, "and \\"), line: 4, user: { login: "ada" }, created_at: "2024" }],
  ];
  const conversation = {
    url,
    reviews: [{ id: "R", body: "Good", state: "APPROVED", author: { login: "bob" } }, null],
    comments: [{ id: "C", body: "Thanks", url }],
  };
  await gh.answer({
    "pr view": { output: JSON.stringify(conversation) },
    "api --paginate repos/ada/engine/pulls/7/comments?per_page=100": {
      output: pages.map((page) => JSON.stringify(page)).join("\n"),
    },
  });
  expect(await pullRequestComments(await temporaryRepository(), 7)).toEqual([
    { id: "inline-1", author: "reviewer", body: 'use x[0][1] or "y"] [z', path: "a.ts", line: 3 },
    { id: "inline-3", author: "ada", body: "and \\", path: "a.ts", line: 4, createdAt: "2024" },
    { id: "review-R", author: "bob", body: "Good", state: "APPROVED" },
    { id: "comment-C", author: "commenter", body: "Thanks", url },
  ]);
});
