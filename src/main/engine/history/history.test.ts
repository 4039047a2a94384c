/*
 * Checks, on temporary Git repositories and once on a plain folder, how a task's past can be
 * changed: undoing and redoing a run, restoring files and conversation to before a message, and
 * taking back the last message. Scripted replies make the agent change files, and the tests then
 * act as the person who edits, commits or moves things meanwhile. Results are read from the disk,
 * from the thread and from the messages of the next chat. Files that would otherwise be lost are
 * expected in `bin`, and a closed gate holds a reply back so that something can happen while the
 * run still goes on.
 */
import { readdir, readFile, rename, rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { expect, test, vi } from "vitest";
import { closedGate } from "../../../../tools/gateway/gate.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import { plainGit, writeFiles } from "../../workspace/git/testing/temporary-repository.ts";
import { agentRules } from "../agent-texts.ts";
import { openRepositoryEngine, writes } from "../testing/open-repository-engine.ts";
import { linesOf, openTestEngine } from "../testing/open-test-engine.ts";

const runs = (command: string) => ({
  toolCalls: [{ name: "run_commands", input: { commands: [command] } }],
});

/**
 * Finds the first message with this text, so the prompts within a test must differ. Returns an
 * empty string when there is none, which one test uses to wait until its message has appeared.
 */
const messageId = ({ items }: ThreadState, text = "Do it") =>
  items.find((item) => item.kind === "user" && item.text === text)?.id ?? "";

test("what a run has changed is undone and done again", async () => {
  const { engine, start, folder, bin } = await openRepositoryEngine(
    { "a.txt": "one\n" },
    { replies: [writes("a.txt", "two"), writes("new.txt", "two"), { text: "Done." }] },
  );
  const thread = await start();
  const threadId = thread.summary.id;
  // A run is addressed by the user message that began it.
  const run = { threadId, itemId: messageId(thread) };
  const text = (name: string) => readFile(join(folder, name), "utf8");

  expect(await engine.undoRun(run)).toEqual({ files: 2 });
  expect(await text("a.txt")).toBe("one\n");
  // The run created `new.txt`, so undoing moves it to the bin. `a.txt` existed before and gets its
  // former text back. Both count towards the two files.
  expect(await readFile(join(bin, "new.txt"), "utf8")).toBe("two\n");
  await expect(engine.undoRun(run)).rejects.toThrow("already undone");
  expect(await engine.undoRun({ ...run, redo: true })).toEqual({ files: 2 });
  expect([await text("a.txt"), await text("new.txt")]).toEqual(["two\n", "two\n"]);
  await expect(engine.undoRun({ ...run, redo: true })).rejects.toThrow("already applied");

  await writeFiles(folder, { "a.txt": "mine\n" });
  expect(await engine.undoRun(run)).toEqual({ conflicts: ["a.txt"] });
  // One conflict holds back the whole undo: `new.txt`, which nobody else touched, also stays as it
  // is until `force` is given.
  expect([await text("a.txt"), await text("new.txt")]).toEqual(["mine\n", "two\n"]);
  expect(await engine.undoRun({ ...run, force: true })).toEqual({ files: 2 });
  expect(await text("a.txt")).toBe("one\n");
  // Exactly the three calls that changed files have left a notice. The two rejected ones and the
  // one that reported a conflict add nothing to the thread.
  expect(linesOf((await engine.getThread(threadId)) as ThreadState).slice(-3)).toEqual([
    "notice Changes in 2 files were undone.",
    "notice Changes in 2 files were reapplied.",
    "notice Changes in 2 files were undone.",
  ]);
});

test("a run from before its project was moved is undone and done again in the new place", async () => {
  const { engine, start, sendAndWait, gateway, folder } = await openRepositoryEngine(
    { "a.txt": "one\n" },
    { replies: [writes("a.txt", "two"), { text: "Done." }] },
  );
  const thread = await start();
  const run = { threadId: thread.summary.id, itemId: messageId(thread) };
  // The first entry only gives the starting point. The passes are 1: folder to moved, undo; 2:
  // moved to again, redo; 3: again to folder, undo.
  const places = [folder, `${folder}-moved`, `${folder}-again`, folder];
  for (const [index, place] of places.entries()) {
    const former = places[index - 1];
    if (!former) continue;
    await rename(former, place);
    // Before an odd pass the run is applied and can be undone; before an even one it is undone and
    // can be redone. Asking for the possible direction makes sure that the rejection below comes
    // from the missing folder, not from "already undone".
    const isDone = index % 2 === 1;
    // Until the threads are relinked, this one still points to the former path, which no longer
    // exists after the rename.
    await expect(engine.undoRun({ ...run, redo: !isDone })).rejects.toThrow("folder can't be found");
    expect(await engine.relinkProjectThreads(former, place)).toBe(true);
    expect(await engine.undoRun({ ...run, redo: index % 2 === 0 })).toEqual({ files: 1 });
    expect(await readFile(join(place, "a.txt"), "utf8")).toBe(index % 2 === 0 ? "two\n" : "one\n");
  }
  // After the third pass the project is back in its first place. Another run shows that the thread
  // can still work there after all the relinking.
  gateway.answer(writes("a.txt", "three"), { text: "Done." });
  await sendAndWait(run.threadId, "Again");
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe("three\n");
});

test("a run that changed nothing, and one whose folder was replaced, say so", async () => {
  const { engine, start, top } = await openRepositoryEngine(
    { "a.txt": "1\n" },
    { replies: [{ text: "Hi." }] },
  );
  const thread = await start();
  const run = { threadId: thread.summary.id, itemId: messageId(thread) };
  // Two refusals are told apart: a run that is on record but has changed no files, and an id for
  // which there is no record at all.
  await expect(engine.undoRun(run)).rejects.toThrow("This step changed no files.");
  await expect(engine.undoRun({ ...run, itemId: "none" })).rejects.toThrow(
    "no record of this step's changes",
  );
  await rm(top, { recursive: true });
  await expect(engine.restoreCheckpoint(run.threadId, run.itemId)).rejects.toThrow("folder can't be found");
  // A restore that fails must leave the thread exactly as it was, with no message cut off and no
  // notice added.
  expect(await engine.getThread(run.threadId)).toEqual(thread);
});

test("conversation and files go back to before a message", async () => {
  const { engine, gateway, start, sendAndWait, folder, bin } = await openRepositoryEngine(
    { "a.txt": "0\n", "b.txt": "0\n", "mine.txt": "0\n" },
    { replies: [writes("a.txt", "1"), { text: "First." }] },
  );
  const { summary } = await start();
  gateway.answer(writes("a.txt", "2"), { text: "Second." });
  await sendAndWait(summary.id, "Second");
  // The person changes `mine.txt` between two runs, so it belongs to neither of them and must
  // survive the restore.
  await writeFiles(folder, { "mine.txt": "mine\n" });
  gateway.answer(writes("b.txt", "3"), { text: "Third." });
  const thread = await sendAndWait(summary.id, "Third");
  await writeFiles(folder, { "b.txt": "mine\n" });

  expect(await engine.restoreCheckpoint(summary.id, messageId(thread, "Second"))).toBe("Second");
  const texts = ["a.txt", "b.txt", "mine.txt"].map((name) => readFile(join(folder, name), "utf8"));
  // Before "Second", `a.txt` held the first run's 1; the 2 that followed is gone. `b.txt` is back
  // at 0, because the run of "Third" is taken back as well.
  expect(await Promise.all(texts)).toEqual(["1\n", "0\n", "mine\n"]);
  // The person had written over the third run's file. Restoring doesn't ask as undoing does, but
  // it keeps that text in the bin.
  expect(await readFile(join(bin, "b.txt"), "utf8")).toBe("mine\n");
  const restored = (await engine.getThread(summary.id)) as ThreadState;
  expect(linesOf(restored)).toEqual([
    ...["user Do it", "tool run_commands done", "assistant First."],
    "notice Files and conversation were restored to before the message.",
  ]);
  // The former token count belonged to the longer conversation and no longer holds.
  expect(restored.contextTokens).toBeUndefined();

  gateway.answer({ text: "Again." });
  const again = await sendAndWait(summary.id, "Again");
  const said = gateway.chats.at(-1)?.messages.map(({ content }) => String(content));
  // The agent's own history has to be cut along with the thread, or the model would still know the
  // messages that were taken away.
  expect(said?.some((text) => text.includes("Second") || text.includes("Third"))).toBe(false);
  // The rules are in the first message, and are not repeated.
  expect(said?.filter((text) => text.includes(agentRules))).toHaveLength(1);

  // With no earlier message left, the rules are sent again.
  await engine.restoreCheckpoint(summary.id, messageId(again));
  // `messageId` without a text looks for "Do it", the very first message, so the first run's 1 is
  // taken back too.
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe("0\n");
  gateway.answer({ text: "New." });
  await sendAndWait(summary.id, "New");
  // A single message means that the session began anew, with nothing of the conversation before.
  expect(gateway.chats.at(-1)?.messages).toHaveLength(1);
  expect(String(gateway.chats.at(-1)?.messages[0]?.content)).toContain(agentRules);
});

test("the last message is taken back, also from an agent at work", async () => {
  const { engine, gateway, start, send, seen, folder } = await openRepositoryEngine(
    { "a.txt": "one\n" },
    { replies: [{ text: "Hello." }] },
  );
  const first = await start("Hi");
  const { id } = first.summary;
  // The reply falls silent after the three characters "So ", so the run is still at work when its
  // message is taken back. `a.txt` has been written by then.
  gateway.answer(writes("a.txt", "two"), { text: "So far", breakAfter: 3, breakBy: "silence" });
  await send(id, "Change it");
  const atWork = await seen(id, ({ items }) => linesOf({ items } as ThreadState).includes("assistant So "));
  await writeFiles(folder, { notes: "mine\n" });
  const itemId = messageId(atWork, "Change it");
  await expect(engine.rewindLastMessage(id, messageId(atWork, "Hi"))).rejects.toThrow(
    "Only the last message",
  );
  // The third argument is the greatest age in milliseconds that the message may have. More than 1
  // ms has passed since it was sent, while 60,000 leaves ample time.
  await expect(engine.rewindLastMessage(id, itemId, 1)).rejects.toThrow("can no longer be taken back");

  expect(await engine.rewindLastMessage(id, itemId, 60_000)).toEqual({ text: "Change it", filesKept: false });
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe("one\n");
  // The person wrote `notes` during the run. It isn't the agent's work and stays, yet `filesKept`
  // is false, because all that the run itself changed was reverted.
  expect(await readFile(join(folder, "notes"), "utf8")).toBe("mine\n");
  expect(linesOf((await engine.getThread(id)) as ThreadState)).toEqual(["user Hi", "assistant Hello."]);
});

test("after a restart, a message is taken back with the notice that the task goes on", async () => {
  const first = await openRepositoryEngine({ "a.txt": "one\n" }, { replies: [{ text: "Hello." }] });
  const { id } = (await first.start("Hi")).summary;
  await first.engine.dispose();
  const { gateway, settings } = first;
  gateway.answer({ text: "Yes." });
  // A second engine on the same user data and gateway stands for the program after a restart.
  const { engine, send, seen } = await openTestEngine({ gateway, userData: settings.userData });
  await send(id, "Go on");
  const thread = await seen(id, (state) => !state.running && linesOf(state).includes("assistant Yes."));
  expect(linesOf(thread)).toContain("notice The task continues where it left off.");
  await engine.rewindLastMessage(id, messageId(thread, "Go on"));
  // The notice was added on account of the message, so it has to go with it. Otherwise the thread
  // would speak of a continuation that is no longer there.
  expect(linesOf((await engine.getThread(id)) as ThreadState)).toEqual(["user Hi", "assistant Hello."]);
});

test("taking back a message whose run failed at once leaves the agent all that it knew", async () => {
  const { engine, gateway, start, send, seen, sendAndWait } = await openRepositoryEngine(
    { "a.txt": "one\n" },
    { replies: [writes("a.txt", "two"), { text: "Hello." }] },
  );
  const { id } = (await start("Hi")).summary;
  // The run fails with its first request, so the message has brought no answer into the agent's
  // history.
  gateway.answer({ status: 500, body: {} });
  await send(id, "Oops");
  const thread = await seen(id, (state) => !state.running && messageId(state, "Oops") !== "");
  await engine.rewindLastMessage(id, messageId(thread, "Oops"));
  gateway.answer({ text: "Yes." });
  await sendAndWait(id, "Go on");
  const roles = gateway.chats.at(-1)?.messages.map(({ role }) => role);
  // The `tool` entry is the proof that the session was kept. A history rebuilt from the thread's
  // digest has only user and assistant messages, and would have lost the tool call with its
  // result.
  expect(roles).toEqual(["user", "assistant", "tool", "assistant", "user"]);
});

test("taking back a message that joined a run tells that the run's changes stay", async () => {
  const gate = closedGate();
  // The gate keeps the first reply from ending, so the next message arrives while the run is still
  // going on.
  const { engine, request, send, seen, folder } = await openRepositoryEngine(
    { "a.txt": "one\n" },
    { replies: [{ text: "I will.", ...writes("a.txt", "two"), endsAfter: gate.opened }, { text: "Done." }] },
  );
  const id = await engine.startThread(request({ projectPath: folder }));
  await seen(id, ({ items }) => items.length > 1);
  // With `steer` the message joins the run at work instead of starting one of its own.
  await send(id, "Quick", { delivery: "steer" });
  gate.open();
  const thread = await seen(id, ({ running }) => !running);
  // "Quick" began no run, so there is nothing to revert for it. The change to `a.txt` belongs to
  // the run of "Do it", and `filesKept` says that it stays.
  expect(await engine.rewindLastMessage(id, messageId(thread, "Quick"))).toEqual({
    text: "Quick",
    filesKept: true,
  });
});

test("taking back a message that no agent has read leaves the agent's history as it is", async () => {
  let isBlocked = false;
  // While blocked, the promise never settles, which holds a run up before its first request. The
  // message is then in the thread, but no model has seen it.
  const toolsFor = async () => (isBlocked ? new Promise<never>(() => {}) : []);
  const { engine, gateway, start, send, sendAndWait } = await openRepositoryEngine(
    { "a.txt": "one\n" },
    { replies: [writes("a.txt", "two"), { text: "Hello." }], toolSources: [{ toolsFor }] },
  );
  const { id } = (await start("Hi")).summary;
  isBlocked = true;
  await send(id, "Oops", { effort: "low" });
  const thread = (await engine.getThread(id)) as ThreadState;
  expect(await engine.rewindLastMessage(id, messageId(thread, "Oops"))).toEqual({
    text: "Oops",
    filesKept: false,
  });
  isBlocked = false;
  gateway.answer({ text: "Yes." });
  await sendAndWait(id, "Go on");
  const roles = gateway.chats.at(-1)?.messages.map(({ role }) => role);
  // Five entries, as if "Oops" had never been sent: the first run's four and "Go on". A second
  // user entry before the last would mean that the message had stayed in the history.
  expect(roles).toEqual(["user", "assistant", "tool", "assistant", "user"]);
});

test("without a repository only the conversation goes back, and the next session knows what was said", async () => {
  const edit = writes("a.txt", "two");
  const { engine, gateway, request, idle, seen, send, project } = await openTestEngine({
    replies: [edit, { text: "Hello." }],
  });
  const { summary } = await idle(await engine.startThread(request()));
  gateway.answer(writes("a.txt", "three"), { text: "Changed." });
  await send(summary.id, "Again");
  const thread = await seen(
    summary.id,
    (state) => !state.running && linesOf(state).includes("assistant Changed."),
  );
  const itemId = messageId(thread, "Again");
  // Without Git there is no saved state of the files, so a restore that promises both files and
  // conversation is refused. Taking the message back still works, and reports through `filesKept`
  // that the files were left alone.
  await expect(engine.restoreCheckpoint(summary.id, itemId)).rejects.toThrow("no saved state");
  expect(await engine.rewindLastMessage(summary.id, itemId)).toEqual({ text: "Again", filesKept: true });
  // The change made by the run that was taken back is still on the disk.
  expect(await readFile(join(project, "a.txt"), "utf8")).toBe("three\n");
  expect((await engine.getThread(summary.id))?.contextTokens).toBeUndefined();

  gateway.answer({ text: "Yes." });
  await send(summary.id, "Well?");
  await seen(summary.id, (state) => linesOf(state).includes("assistant Yes."));
  // The next session starts from the digest of the thread. The tool's call and result are gone as
  // such, and only the line in brackets tells of them. The file's name comes from the run that is
  // recorded with the user message.
  expect(gateway.chats.at(-1)?.messages.slice(0, 2)).toEqual([
    { role: "user", content: "Do it" },
    {
      role: "assistant",
      content: "Hello.\n\n[Tools used: run_commands ×1]\n[Files changed: a.txt]",
    },
  ]);
});

test.each([
  ["after the run", "a.txt", false],
  ["after a run whose end was never recorded", "other.txt", true],
])(
  "taking a message back asks before it reverts what the person changed %s",
  async (_when, name, isCutOff) => {
    const files = { "a.txt": "one\n", "other.txt": "one\n" };
    const first = await openRepositoryEngine(files, { replies: [writes("a.txt", "two"), { text: "Done." }] });
    const thread = await first.start();
    const { folder, settings, gateway, bin } = first;
    await first.engine.dispose();
    // In the cut-off case the record keeps only the state before the run. Without `after` and with
    // no files listed, it looks as if the program had ended before the run did.
    const items = thread.items.map((item) =>
      isCutOff && item.kind === "user" && item.run
        ? { ...item, run: { before: item.run.before, files: [] } }
        : item,
    );
    // Saved once the first engine is closed, so that the second one reads this version.
    await settings.saveThread({ ...thread, items });
    // The second engine gets the same bin as the first, so that the person's text can be looked
    // for there.
    const trash = (path: string) => rename(path, join(bin, basename(path)));
    const { engine } = await openTestEngine({ userData: settings.userData, gateway, trash });
    await writeFiles(folder, { [name]: "mine\n" });

    const takeBack = (force: boolean) =>
      engine.rewindLastMessage(thread.summary.id, messageId(thread), undefined, force);
    // With its end unrecorded, the run might have changed any file that now differs, so even
    // `other.txt`, which it never touched, is asked about. `a.txt` differs in that case too, hence
    // `arrayContaining` and not an exact list.
    expect(await takeBack(false)).toEqual({ conflicts: expect.arrayContaining([name]) });
    expect(await readFile(join(folder, name), "utf8")).toBe("mine\n");
    expect(await takeBack(true)).toEqual({ text: "Do it", filesKept: false });
    expect(await readFile(join(folder, name), "utf8")).toBe("one\n");
    expect(await readFile(join(bin, name), "utf8")).toBe("mine\n");
  },
);

test("going back to before a run that a crash cut off leaves what was changed after the restart", async () => {
  const first = await openRepositoryEngine(
    { "a.txt": "0\n", "b.txt": "0\n" },
    { replies: [writes("a.txt", "1"), { text: "Done." }] },
  );
  const thread = await first.start();
  // `using` puts the real value back when the test ends, even if it fails.
  using nextStart = vi.spyOn(performance, "timeOrigin", "get");
  // Pretends that the program was started at this moment, after the run. What changes from here on
  // can't be the work of a run that an earlier start left unfinished.
  nextStart.mockReturnValue(Date.now());
  const { folder, settings, gateway } = first;
  await first.engine.dispose();
  const items = thread.items.map((item) =>
    item.kind === "user" && item.run ? { ...item, run: { before: item.run.before, files: [] } } : item,
  );
  await settings.saveThread({ ...thread, items });
  const { engine } = await openTestEngine({ userData: settings.userData, gateway });
  await writeFiles(folder, { "b.txt": "mine\n", "new.txt": "mine\n" });
  await engine.restoreCheckpoint(thread.summary.id, messageId(thread));
  const texts = ["a.txt", "b.txt", "new.txt"].map((name) => readFile(join(folder, name), "utf8"));
  // Only `a.txt` goes back, although the record doesn't name it. The other two were written after
  // the pretended restart and stay the person's.
  expect(await Promise.all(texts)).toEqual(["0\n", "mine\n", "mine\n"]);
});

test("a message can be pinned while files and conversation go back to before it", async () => {
  const trash = vi.fn<(path: string) => Promise<void>>();
  const { engine, start } = await openRepositoryEngine(
    { "a.txt": "0\n" },
    { replies: [writes("new.txt", "1"), { text: "Done." }], trash },
  );
  const thread = await start();
  // The run has created `new.txt`, so the restore has to trash it. Pinning from within that call
  // puts it in the middle of the restore, and the test would hang if pinning waited for the
  // restore to finish.
  trash.mockImplementation(async (path) => {
    await engine.pinMessage(thread.summary.id, messageId(thread), true);
    await rm(path);
  });
  await engine.restoreCheckpoint(thread.summary.id, messageId(thread));
  expect(trash).toHaveBeenCalledOnce();
  // The pinned message is gone all the same: saving the pin must not bring back the conversation
  // that the restore removes.
  expect((await engine.getThread(thread.summary.id))?.items).toMatchObject([{ kind: "notice" }]);
});

/** What happens while the agent thinks, after its commands have changed these files. */
test.each<[string, object, readonly string[], (folder: string) => Promise<unknown>]>([
  [
    "saves other files",
    writes("a.txt", "1"),
    ["a.txt"],
    (folder) => writeFiles(folder, { "b.txt": "mine\n", c: "" }),
  ],
  [
    "merges, and goes on with what came",
    writes("a.txt", "1"),
    ["a.txt"],
    async (folder) => {
      // The merge brings in `new` and the other text of `theirs.txt`. Neither comes from the
      // agent, so undoing must leave both.
      await plainGit(folder, "merge", "--quiet", "other");
      await writeFiles(folder, { "theirs.txt": "mine\n" });
    },
  ],
  [
    "commits",
    writes("a.txt", "1"),
    ["a.txt"],
    (folder) => plainGit(folder, "commit", "--quiet", "--all", "-m=1"),
  ],
  [
    "rests, and the agent has merged",
    runs("git merge -q other; echo 1 >> theirs.txt"),
    ["theirs.txt"],
    async () => {},
  ],
])("undo takes back only what the run did while the person %s", async (_what, work, own, meanwhile) => {
  // Holds back the last reply, so that `meanwhile` takes place after the agent's command but
  // before the end of its run.
  const gate = closedGate();
  const { engine, gateway, request, idle, folder } = await openRepositoryEngine(
    { "a.txt": "0\n", "b.txt": "0\n", "theirs.txt": "0\n" },
    { replies: [work, { text: "Done.", endsAfter: gate.opened }] },
  );
  // Git tells only in seconds when a branch was switched.
  vi.stubEnv("GIT_COMMITTER_DATE", "2020-01-01T00:00:00");
  await plainGit(folder, "checkout", "--quiet", "-b", "other");
  await writeFiles(folder, { "theirs.txt": "theirs\n", new: "theirs\n" });
  await plainGit(folder, "add", ".");
  await plainGit(folder, "commit", "--quiet", "--message=theirs");
  await plainGit(folder, "checkout", "--quiet", "main");
  // Only the preparations are dated back. Merges and commits from here on carry the real time, so
  // they can be told from the switch of branches before the run.
  vi.unstubAllEnvs();
  const threadId = await engine.startThread(request({ projectPath: folder }));
  // The second request goes out only after the command has finished, so the agent's change is on
  // the disk by now.
  await expect.poll(() => gateway.chats.length).toBe(2);
  await meanwhile(folder);
  const texts = async () => {
    const names = (await readdir(folder)).filter((name) => name !== ".git");
    return Object.fromEntries(
      await Promise.all(names.map(async (name) => [name, await readFile(join(folder, name), "utf8")])),
    );
  };
  // Taken after the person's changes and before the run ends. Apart from the run's own files,
  // undoing must reproduce it exactly.
  const before = await texts();
  gate.open();
  const thread = await idle(threadId);
  expect(thread.items[0]).toMatchObject({ run: { files: own.map((path) => ({ path })) } });
  expect(await engine.undoRun({ threadId, itemId: messageId(thread) })).toEqual({ files: own.length });
  // Where the agent itself merged, `theirs.txt` went from "0" to "theirs" by the merge, and then
  // got a line "1" appended. Undoing removes only that line: the file returns to the merged text,
  // not to "0".
  const undone = { "a.txt": "0\n", "theirs.txt": "theirs\n" };
  expect(await texts()).toEqual({
    ...before,
    ...Object.fromEntries(own.map((name) => [name, undone[name as "a.txt"]])),
  });
});

test("undoing a run that has renamed a folder leaves no copy of it", async () => {
  const { engine, start, folder } = await openRepositoryEngine(
    { "src/deep/a.txt": "0\n" },
    { replies: [runs("mv src lib"), { text: "Done." }] },
  );
  const thread = await start();
  expect(await readdir(folder)).toContain("lib");
  // A renamed file counts twice, once as gone from `src` and once as new in `lib`.
  expect(await engine.undoRun({ threadId: thread.summary.id, itemId: messageId(thread) })).toEqual({
    files: 2,
  });
  // Removing the new file isn't enough: the empty folders that held it must go as well.
  expect((await readdir(folder)).toSorted()).toEqual([".git", "src"]);
});

test("undo leaves files that the person stopped ignoring beside those of the run", async () => {
  const gate = closedGate();
  const { engine, gateway, request, idle, folder } = await openRepositoryEngine(
    { ".gitignore": "data/\n" },
    { replies: [runs("echo 1 > data/new; echo 1 > new"), { text: "Done.", endsAfter: gate.opened }] },
  );
  await writeFiles(folder, { "data/mine": "mine\n" });
  const threadId = await engine.startThread(request({ projectPath: folder }));
  await expect.poll(() => gateway.chats.length).toBe(2);
  // With the rule gone, everything in `data` suddenly looks new to Git, although the person's file
  // was there before the run.
  await writeFiles(folder, { ".gitignore": "" });
  gate.open();
  // Only `new` counts. `data/new` was ignored when the run began, so it can't be told from the
  // person's files there and stays, even though the agent wrote it.
  expect(await engine.undoRun({ threadId, itemId: messageId(await idle(threadId)) })).toEqual({ files: 1 });
  expect(await readdir(join(folder, "data"))).toEqual(["mine", "new"]);
});

test("undo asks about a file that the person has polished while the agent went on", async () => {
  const gate = closedGate();
  // This edit names its file, unlike a shell command, whose effects have to be found by comparing
  // the folder before and after.
  const edit = { name: "editor", input: { path: "a.txt", old_text: "0", new_text: "1" } };
  const { engine, gateway, request, idle, folder, bin } = await openRepositoryEngine(
    { "a.txt": "0\n", "b.txt": "0\n" },
    { replies: [{ toolCalls: [edit] }, { text: "Done.", endsAfter: gate.opened }] },
  );
  const threadId = await engine.startThread(request({ projectPath: folder }));
  await expect.poll(() => gateway.chats.length).toBe(2);
  await writeFiles(folder, { "a.txt": "mine\n", "b.txt": "mine\n" });
  gate.open();
  const undo = { threadId, itemId: messageId(await idle(threadId)) };
  // Both the agent and the person have changed `a.txt`, so undoing has to ask. `b.txt` was changed
  // by the person alone and is not even mentioned.
  expect(await engine.undoRun(undo)).toEqual({ conflicts: ["a.txt"] });
  expect(await engine.undoRun({ ...undo, force: true })).toEqual({ files: 1 });
  // Forcing the undo writes over the person's text, which therefore goes to the bin first.
  expect(await readFile(join(bin, "a.txt"), "utf8")).toBe("mine\n");
  expect(await readFile(join(folder, "b.txt"), "utf8")).toBe("mine\n");
});

test("undo takes back nothing that others did while a command of the agent ran", async () => {
  const { engine, gateway, start, request, idle, folder, bin } = await openRepositoryEngine(
    { "a.txt": "0\n", "b.txt": "0\n", "c.txt": "0\n" },
    { replies: [writes("a.txt", "1"), { text: "Done." }, writes("b.txt", "1"), { text: "Done." }] },
  );
  const first = await start();
  // A second task works in a copy of the project, so its change to `b.txt` reaches the folder only
  // when the copy is applied below.
  const copy = await idle(await engine.startThread(request({ projectPath: folder, useWorktree: true })));
  // File times may be some milliseconds behind, hence the last pause.
  const wait = `touch ${bin}/begun; until [ -e ${bin}/end ]; do sleep 0.1; done; sleep 0.1`;
  // The command reports through `begun` and then waits for `end`. Everything between the two
  // happens while it runs, when comparing the folder before and after the command would ascribe it
  // to the agent.
  gateway.answer(runs(`${wait}; echo 1 > c.txt`), { text: "Done." });
  const threadId = await engine.startThread(request({ projectPath: folder }));
  await expect.poll(() => readdir(bin)).toContain("begun");
  // Three changes by others follow: one by the person, the undoing of an earlier run, and the
  // applying of the copy. All go through the engine, which can thus tell them from the command's
  // own.
  await engine.changeForPerson(folder, () => writeFiles(folder, { notes: "mine" }));
  await engine.undoRun({ threadId: first.summary.id, itemId: messageId(first) });
  await engine.applyWorktree(copy.summary.id);
  await writeFiles(bin, { end: "" });
  expect(await engine.undoRun({ threadId, itemId: messageId(await idle(threadId)) })).toEqual({ files: 1 });
  expect(await readFile(join(folder, "notes"), "utf8")).toBe("mine");
  const texts = ["a.txt", "b.txt", "c.txt"].map((name) => readFile(join(folder, name), "utf8"));
  // `a.txt` is 0 because the first run was undone, `b.txt` is 1 from the applied copy, and `c.txt`
  // is 0 because this undo took back the one file that the command had changed.
  expect(await Promise.all(texts)).toEqual(["0\n", "1\n", "0\n"]);
});

test("undoing a run asks before it reverts what another task does in the folder meanwhile", async () => {
  const { engine, gateway, request, idle, folder, bin } = await openRepositoryEngine(
    { "a.txt": "0\n", "b.txt": "0\n" },
    { replies: [runs("touch begun; until [ -e end ]; do sleep 0.1; done; echo 1 > a.txt")] },
  );
  const threadId = await engine.startThread(request({ projectPath: folder }));
  await expect.poll(() => readdir(folder)).toContain("begun");
  // The second task writes `b.txt` and then waits for a reply that never comes, so its run is
  // still open when the first one is undone.
  gateway.answer(writes("b.txt", "1"), { waitMs: Number.POSITIVE_INFINITY });
  await engine.startThread(request({ projectPath: folder }));
  // The first task has sent one request and the second one two. The third request shows that
  // `b.txt` has been written.
  await expect.poll(() => gateway.chats.length).toBe(3);
  gateway.answer({ text: "Done." });
  await writeFiles(folder, { end: "" });
  const undo = { threadId, itemId: messageId(await idle(threadId)) };
  // What an open run has changed isn't known yet, so a file that differs may be its work. Undoing
  // asks instead of reverting it.
  expect(await engine.undoRun(undo)).toEqual({ conflicts: expect.arrayContaining(["b.txt"]) });
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe("1\n");
  // The four are `begun`, `end`, `a.txt` and `b.txt`: all that changed in the folder while the
  // first command ran, whoever did it.
  expect(await engine.undoRun({ ...undo, force: true })).toEqual({ files: 4 });
  expect(await readFile(join(bin, "b.txt"), "utf8")).toBe("1\n");
});

test.each([
  ["Do it", "0"],
  ["Third", "0"],
])("going back to before %j never brings back a run that was undone", async (text, expected) => {
  const { engine, gateway, start, sendAndWait, folder } = await openRepositoryEngine(
    { "a.txt": "0\n" },
    { replies: [writes("a.txt", "1"), { text: "First." }] },
  );
  const threadId = (await start()).summary.id;
  for (const [number, prompt] of ["Second", "Third"].entries()) {
    // `entries` counts from 0, so "Second" writes 2 and "Third" writes 3.
    gateway.answer(writes("a.txt", String(number + 2)), { text: "Done." });
    await sendAndWait(threadId, prompt);
  }
  const thread = (await engine.getThread(threadId)) as ThreadState;
  for (const undone of ["Second", "Do it"]) {
    // `force` is needed because later runs have written to the same file since.
    await engine.undoRun({ threadId, itemId: messageId(thread, undone), force: true });
  }
  await engine.restoreCheckpoint(threadId, messageId(thread, text));
  // When "Third" was sent, `a.txt` held 2, and restoring that state as it was would bring back the
  // work of "Second". As both runs before "Third" have been undone, the file has to end at 0, just
  // as when going back to the very beginning.
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe(`${expected}\n`);
});
