/*
 * Runs the engine against temporary repositories and a scripted gateway to test how threads move
 * into worktrees, apply their changes, come back and branch off. Most checks compare file contents
 * in the project (`folder`) with those in the copy (`cwd`), so the numbers written to a.txt show
 * which state has arrived where. `gateway.answer` queues the replies before the message that uses
 * them, which makes the order of these calls matter.
 */
import { access, readdir, readFile, rename, rm } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import { plainGit, writeFiles } from "../../workspace/git/testing/temporary-repository.ts";
import { openRepositoryEngine, writes } from "../testing/open-repository-engine.ts";
import { linesOf, openTestEngine } from "../testing/open-test-engine.ts";
import { worktreeSlug } from "./thread-worktrees.ts";

const read = (...path: readonly string[]) => readFile(join(...path), "utf8");
/**
 * The replies for one run: a tool call that writes a.txt, then the text that ends the run.
 */
const edit = (text: string) => [writes("a.txt", text), { text: "Done." }];

// The project is the subfolder `app` of its repository, so the thread's folder and the root of its
// worktree differ throughout this test.
test("a task moves into a copy of its project and back with its changes, and can still be undone", async () => {
  const files = { "app/a.txt": "0\n", "app/gone.txt": "0\n", "other.txt": "0\n" };
  const opened = await openRepositoryEngine(files, { subfolder: "app", replies: edit("1") });
  const { engine, gateway, settings, start, sendAndWait, folder, top } = opened;
  await settings.addProject(folder);
  // Writing to `../setup.txt` shows that the script ran in `app` within the copy, and the closing
  // `false` makes it fail, so that the notice has to quote its output.
  await settings.setProjectEnvironment(folder, "pwd > ../setup.txt; echo oh >&2; false", []);
  const { summary } = await start();
  const { id } = summary;
  // Together with the a.txt that the first run wrote, this makes two uncommitted changes, which is
  // the (2) in the notice below.
  await rm(join(folder, "gone.txt"));

  const place = await engine.toggleThreadWorktree(id);
  const moved = (await engine.getThread(id)) as ThreadState;
  const { cwd, worktree } = moved.summary;
  const branch = worktree?.branch ?? "";
  expect(place).toEqual({ mode: "worktree", branch });
  expect(branch).toMatch(/^tavrino\/do-it-[0-9a-f]{8}$/);
  expect(cwd).toBe(join(worktree?.path ?? "", "app"));
  expect(await read(worktree?.path ?? "", "setup.txt")).toBe(`${cwd}\n`);
  expect(linesOf(moved).slice(-3)).toEqual([
    `notice Task moved to a separate worktree (branch: ${branch}).`,
    "notice Uncommitted changes were copied to the new worktree (2). They also stay in the main folder.",
    "notice Setup script failed (pwd > ../setup.txt; echo oh >&2; false) — oh",
  ]);
  // A deletion has to be carried too: the new worktree starts from the commit, which still holds
  // gone.txt.
  await expect(access(join(cwd, "gone.txt"))).rejects.toThrow();

  // `../other.txt` lies outside the project folder but inside the repository, so the way back must
  // cover more than `app`.
  gateway.answer(writes("a.txt", "2"), writes("../other.txt", "2"), { text: "Done." });
  const second = await sendAndWait(id, "Second");
  expect(await read(cwd, "a.txt")).toBe("2\n");
  expect(await read(folder, "a.txt")).toBe("1\n");

  expect(await engine.toggleThreadWorktree(id)).toEqual({ mode: "local" });
  expect(await read(folder, "a.txt")).toBe("2\n");
  expect(await read(top, "other.txt")).toBe("2\n");
  await expect(access(cwd)).rejects.toThrow();
  const back = (await engine.getThread(id)) as ThreadState;
  expect(back.summary).toMatchObject({ cwd: folder, worktree: { branch, removed: true } });
  // Undone from the newest run to the oldest, so a.txt goes from 2 to 1 to 0. "Do it" ran in the
  // project and "Second" in the copy, so the history must have outlived both moves. Each undo
  // counts one file, although "Second" also wrote one outside `app`.
  for (const text of ["Second", "Do it"]) {
    const item = second.items.find((each) => each.kind === "user" && each.text === text);
    expect(await engine.undoRun({ threadId: id, itemId: item?.id ?? "" })).toEqual({ files: 1 });
  }
  expect(await read(folder, "a.txt")).toBe("0\n");

  gateway.answer({ text: "Still here." });
  await sendAndWait(id, "Third");
});

// Applying leaves the thread in its copy, so it can be repeated after each run; removing ends the
// thread's work but keeps it readable.
test("a copy is applied as often as one likes, and removed for good", async () => {
  const { engine, gateway, request, idle, sendAndWait, folder, send, bin, settings } =
    await openRepositoryEngine({ "a.txt": "0\n" }, { replies: edit("1") });
  const { summary } = await idle(
    await engine.startThread(request({ projectPath: folder, useWorktree: true })),
  );
  const { id, worktree } = summary;
  expect(await engine.countWorktreeChanges(id)).toBe(1);
  expect(await engine.applyWorktree(id)).toBe(1);
  // After the first apply a.txt is 1 on both sides. This run makes it 2 in the copy, so one file
  // counts as changed again; a further apply without a new run is refused.
  gateway.answer(...edit("2"));
  await sendAndWait(id, "Second");
  expect(await engine.applyWorktree(id)).toBe(1);
  expect(await read(folder, "a.txt")).toBe("2\n");
  await expect(engine.applyWorktree(id)).rejects.toThrow("There are no changes to apply");

  await engine.removeWorktree(id);
  // The test's trash is the folder `bin`, where the copy lies under its own last path part with
  // its files intact.
  expect(await read(bin, (worktree?.path ?? "").split("/").at(-1) ?? "", "a.txt")).toBe("2\n");
  expect(await plainGit(folder, "worktree", "list", "--porcelain")).not.toContain(worktree?.path);
  // The branch must outlive the worktree, so that commits made there can still be reached.
  expect(await plainGit(folder, "branch", "--list", worktree?.branch ?? "")).not.toBe("");
  await expect(engine.removeWorktree(id)).rejects.toThrow("no separate worktree to remove");
  await expect(engine.countWorktreeChanges(id)).rejects.toThrow("no separate worktree");
  await expect(send(id, "Hello?")).rejects.toThrow("worktree was removed");

  const { items } = (await engine.getThread(id)) as ThreadState;
  await expect(engine.undoRun({ threadId: id, itemId: items[0]?.id ?? "" })).rejects.toThrow(
    "worktree was removed",
  );
  // Removing the copy keeps the thread's snapshots on disk; they go only when the thread itself is
  // deleted.
  expect(await readdir(await settings.snapshotsDir())).toHaveLength(1);
  await engine.deleteThreads([id]);
  expect(await readdir(await settings.snapshotsDir())).toEqual([]);
});

// a.txt is 0 at first, 1 after "Do it" and 2 after "Second", so the number found in a branch tells
// from which moment it was taken.
test("a task branches off with the conversation and the files of an earlier message", async () => {
  const { engine, gateway, start, sendAndWait, folder, seen, send } = await openRepositoryEngine(
    { "a.txt": "0\n" },
    { replies: edit("1") },
  );
  const { summary } = await start();
  gateway.answer(...edit("2"));
  const source = await sendAndWait(summary.id, "Second");
  const itemOf = (text: string) =>
    source.items.find((item) => "text" in item && item.text === text)?.id ?? "";

  // Branching at a message of the person gives the state before it was sent: its text comes back
  // as the prompt, and a.txt is 1.
  const branch = await engine.branchThread(summary.id, itemOf("Second"));
  expect(branch.prompt).toBe("Second");
  const thread = (await engine.getThread(branch.threadId)) as ThreadState;
  expect(await read(thread.summary.cwd, "a.txt")).toBe("1\n");
  expect(thread.summary).toMatchObject({ title: "Branch: Do it", branchedFrom: { threadId: summary.id } });
  expect(linesOf(thread)).toEqual([
    ...["user Do it", "tool run_commands done", "assistant Done."],
    expect.stringMatching(
      /^notice Branched from “Do it” in a separate worktree \(branch: tavrino\/dal-do-it-/,
    ),
  ]);
  expect(thread.items[0]).not.toHaveProperty("run.before");

  gateway.answer({ text: "Go on." });
  await send(branch.threadId, "Other");
  await seen(branch.threadId, (state) => linesOf(state).includes("assistant Go on."));
  const said = gateway.chats.at(-1)?.messages.map(({ content }) => String(content));
  // The model gets the earlier run as plain text, with its tools and changed files summed up below
  // the answer.
  expect(said?.slice(0, 2)).toEqual([
    "Do it",
    "Done.\n\n[Tools used: run_commands ×1]\n[Files changed: a.txt]",
  ]);
  expect(await read(folder, "a.txt")).toBe("2\n");
  // Neither the branch nor its own run may change the source thread or the project's files.
  expect(await engine.getThread(summary.id)).toEqual(source);

  // Both runs ended with "Done."; `find` takes the first, so this branch holds the files as they
  // were after "Do it".
  const first = await engine.branchThread(summary.id, itemOf("Done."));
  expect(await read((await engine.getThread(first.threadId))?.summary.cwd ?? "", "a.txt")).toBe("1\n");
  await expect(engine.branchThread(summary.id, "none")).rejects.toThrow("was not found");
});

// Branching falls back to the shared folder where no worktree can be made, while moving a thread
// is refused.
test("without a repository a branch shares the folder, and no task moves", async () => {
  const { engine, request, idle, project } = await openTestEngine({ replies: [{ text: "Hi." }] });
  const { summary, items } = await idle(await engine.startThread(request()));
  const branch = await engine.branchThread(summary.id, items[1]?.id ?? "");
  const thread = (await engine.getThread(branch.threadId)) as ThreadState;
  expect(thread.summary.cwd).toBe(project);
  expect(linesOf(thread).at(-1)).toMatch("shares the project folder");

  await expect(engine.toggleThreadWorktree(summary.id)).rejects.toThrow("must be a Git repository");
  await writeFiles(project, { b: "" });
  // The refused move must leave the summary as it was, with no trace of a worktree.
  expect((await engine.getThread(summary.id))?.summary).toEqual(summary);
});

// "Özgün görev" becomes `-zg-n-g-rev` once its other letters are replaced, then loses the leading
// hyphen. A label with no usable character ends up empty and gets the fixed word.
test.each([
  ["Fix the  Login — page!", "fix-the-login-page"],
  ["Özgün görev", "zg-n-g-rev"],
  ["修复登录", "gorev"],
  ["a".repeat(30), "a".repeat(24)],
])("the branch for %s", (label, slug) => {
  expect(worktreeSlug(label)).toBe(slug);
});

test("changes are carried from every folder, and taking them back in the copy reaches the project", async () => {
  // Snapshots skip folders named "build", so make.js arrives only if the uncommitted files are
  // copied as well.
  const files = { "a.txt": "0\n", "src/build/make.js": "0\n" };
  const { engine, start, folder } = await openRepositoryEngine(files, { replies: [{ text: "Hi." }] });
  const { id } = (await start()).summary;
  await writeFiles(folder, { "a.txt": "1\n", "src/build/make.js": "1\n", "new.txt": "1\n" });
  await engine.toggleThreadWorktree(id);
  const cwd = (await engine.getThread(id))?.summary.cwd ?? "";
  expect(await read(cwd, "src/build/make.js")).toBe("1\n");

  // Puts the committed contents back over the carried changes, in the copy alone; the project
  // still holds its three changes.
  await writeFiles(cwd, files);
  await rm(join(cwd, "new.txt"));
  // They were written anew, but are what the commit holds.
  expect(await engine.countWorktreeChanges(id)).toBe(0);
  await engine.toggleThreadWorktree(id);
  // A clean status means that the reverted files and the removal of new.txt have both reached the
  // project.
  expect(await plainGit(folder, "status", "--porcelain")).toBe("");
});

// Covers two kinds of missing folder: a missing project blocks the move until it is linked again,
// a missing copy does not.
test("a task comes back from its copy after the project was moved, and after the copy was deleted", async () => {
  const { engine, gateway, start, send, sendAndWait, folder } = await openRepositoryEngine(
    { "a.txt": "0\n" },
    { replies: [{ text: "Hello." }] },
  );
  const { id } = (await start()).summary;
  await engine.toggleThreadWorktree(id);
  gateway.answer(...edit("1"));
  await sendAndWait(id, "Change it");
  const moved = `${folder}-moved`;
  await rename(folder, moved);
  await expect(engine.applyWorktree(id)).rejects.toThrow("The project folder can't be found");
  // The refusal comes before anything is moved, so the same call succeeds once the threads point
  // to the new folder.
  await expect(engine.toggleThreadWorktree(id)).rejects.toThrow("The project folder can't be found");
  await engine.relinkProjectThreads(folder, moved);
  expect(await engine.toggleThreadWorktree(id)).toEqual({ mode: "local" });
  expect(await read(moved, "a.txt")).toBe("1\n");

  await engine.toggleThreadWorktree(id);
  // Deleted behind the engine's back, so the summary still lists the worktree as present when the
  // thread is moved.
  await rm((await engine.getThread(id))?.summary.worktree?.path ?? "", { recursive: true });
  await expect(engine.applyWorktree(id)).rejects.toThrow("no separate worktree");
  await expect(send(id, "Go on")).rejects.toThrow("This task's worktree was removed.");
  expect(await engine.toggleThreadWorktree(id)).toEqual({ mode: "local" });
  expect((await engine.getThread(id))?.summary.cwd).toBe(moved);
});

test("repositories that an agent made in its copy come back with everything in them", async () => {
  const { engine, gateway, start, sendAndWait, folder } = await openRepositoryEngine(
    { "a.txt": "0\n" },
    { replies: [{ text: "Hello." }] },
  );
  const { id } = (await start()).summary;
  await engine.toggleThreadWorktree(id);
  // Makes two kinds of nested repository. The clone is committed in the copy, where Git records
  // only its commit and not its files; the other has no commits and is left uncommitted.
  const commands = [
    "git clone --quiet . clone && echo 1 > clone/a.txt",
    "git add --all && git -c user.name=Ada -c user.email=ada@example.com commit --quiet --message=clone",
    "git init --quiet empty && echo 1 > empty/a.txt",
  ];
  gateway.answer({ toolCalls: [{ name: "run_commands", input: { commands } }] }, { text: "Done." });
  await sendAndWait(id, "Clone it");
  // A folder of the same name in the project blocks the whole move, so even the clone, which is
  // not in the way, stays in the copy.
  await writeFiles(folder, { "empty/a.txt": "mine\n" });
  await expect(engine.toggleThreadWorktree(id)).rejects.toThrow("nothing was applied: empty.");
  await rm(join(folder, "empty"), { recursive: true });

  expect(await engine.toggleThreadWorktree(id)).toEqual({ mode: "local" });
  expect(await read(folder, "clone/a.txt")).toBe("1\n");
  expect(await read(folder, "empty/a.txt")).toBe("1\n");
  // The clone must still be a repository of its own, not just a folder with its files.
  await access(join(folder, "clone/.git/HEAD"));
});

test("quitting does not wait for a copy's setup script", async () => {
  const { engine, settings, start, folder } = await openRepositoryEngine(
    { "a.txt": "0\n" },
    { replies: [{ text: "Hello." }] },
  );
  const { id } = (await start()).summary;
  await settings.addProject(folder);
  const started = join(folder, "started");
  // The file marks that the script has started; the long sleep keeps it running until the engine
  // is disposed.
  await settings.setProjectEnvironment(folder, `touch '${started}'; sleep 100`, []);
  const moving = engine.toggleThreadWorktree(id);
  // Without this wait the engine could be disposed before the script runs, and the test would
  // prove nothing.
  await expect
    .poll(() =>
      access(started).then(
        () => true,
        () => false,
      ),
    )
    .toBe(true);
  await engine.dispose();
  // The move must still settle without an error after its script was cut short.
  await moving;
});
