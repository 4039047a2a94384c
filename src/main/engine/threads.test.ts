/*
 * Follows tasks through their life in a real engine: renaming, archiving, deletion and return,
 * quitting, a crash, a moved or missing project folder. Several tests open a second engine on the
 * data folder of the first to see what really reached the disk. What the model was told is read
 * from the gateway's latest request, since a restored thread may look right while its agent has
 * forgotten the conversation. Where two things must overlap, the tests start the second from a
 * callback of the first.
 */
import { mkdir, readdir, rename, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { Gateway } from "../../../tools/gateway/gateway.ts";
import type { LocalAgentThreads } from "./engine-parts.ts";
import { linesOf, openTestEngine } from "./testing/open-test-engine.ts";
import { titleFromPrompt } from "./threads/create-thread.ts";

/** The first lines of what the latest request told the model. */
const saidIn = ({ chats }: Gateway) =>
  chats.at(-1)?.messages.map(({ content }) => String(content).split("\n")[0]);

test("renaming, pinning and archiving leave a task in its place of the list", async () => {
  const { engine, request, idle } = await openTestEngine();
  const older = await engine.startThread(request());
  await idle(older);
  const newer = await engine.startThread(request());
  await idle(newer);
  // The older task is the one changed, as a change that counted as activity would move it to the
  // front of the list.
  await engine.updateThreads([older], {
    title: `  My\n  task ${"x".repeat(200)}`,
    pinned: true,
    archived: true,
  });
  // A title of white space only is refused, and the earlier title stays, as the match below shows.
  await expect(engine.updateThreads([older], { title: " \n" })).rejects.toThrow("The title can't be empty.");
  const threads = await engine.listThreads();
  expect(threads.map(({ id }) => id)).toEqual([newer, older]);
  expect(threads[1]).toMatchObject({ renamed: true, pinned: true, archived: true });
  // White space is folded to single spaces and the title ends at 120 characters: "My task " takes
  // 8, which leaves 112 of the 200 x.
  expect(threads[1]?.title).toMatch(/^My task x{112}$/);
});

test("a title is never cut in the middle of a character", () => {
  // The line has 67 UTF-16 units, so it is cut. The emoji takes units 57 and 58, and a plain cut
  // after 57 would leave half of it, so it is dropped whole.
  expect(titleFromPrompt(`${"x".repeat(56)}😀 and more`)).toBe(`${"x".repeat(56)}…`);
});

test("a deleted task stops and goes to the trash with all that was said in it, and can come back", async () => {
  const trashed: string[] = [];
  const { engine, request, settings, outcomes, gateway, seen, send } = await openTestEngine({
    replies: [{ text: "Hello." }, { waitMs: Number.POSITIVE_INFINITY }],
    // Renaming instead of removing lets the test bring the files back later.
    async trash(path) {
      trashed.push(path);
      await rename(path, `${path}.trashed`);
    },
  });
  const threadId = await engine.startThread(request());
  await seen(threadId, ({ running }) => !running);
  // Waiting for the request begins before the message is sent, so it can't be missed. The reply
  // never comes, which keeps the task running when it is deleted.
  await Promise.all([gateway.nextRequest(), send(threadId, "Wait")]);
  expect(await engine.deleteThreads([threadId])).toBe(1);
  expect(outcomes).toMatchObject([{ outcome: "done" }, { outcome: "stopped" }]);
  const { userData } = settings;
  const record = join(userData, "threads", `${threadId}.json`);
  // The record and the folder with the agent's sessions go separately, and both are needed for a
  // full return.
  expect(trashed).toEqual([record, join(userData, "engine/sessions", threadId)]);
  expect(await engine.listThreads()).toEqual([]);
  // Closing the engine must not write the record of the deleted task again.
  await engine.dispose();
  await expect(stat(record)).rejects.toThrow("ENOENT");

  for (const path of trashed) await rename(`${path}.trashed`, path);
  const later = await openTestEngine({ userData, gateway, replies: [{ text: "Here I am." }] });
  const restored = await later.engine.getThread(threadId);
  // The first two lines are the finished exchange; the stopped run shows up as a notice.
  expect(restored && linesOf(restored).slice(2)).toEqual(["user Wait", "notice Stopped."]);
  await later.send(threadId, "Are you there?");
  await later.idle(threadId);
  // The restored session still holds the earlier messages, including the one whose run was
  // stopped.
  expect(saidIn(gateway)).toEqual(["Do it", "Hello.", "Wait", "Are you there?"]);
});

test("a task that begins just as the application quits is on the disk", async () => {
  const { engine, request, gateway, settings } = await openTestEngine({ replies: [{ text: "Hello." }] });
  const threadId = await engine.startThread(request());
  // There is no wait for the run here, so it is up to dispose to get the new thread onto the disk.
  await engine.dispose();
  const later = await openTestEngine({ userData: settings.userData, gateway });
  expect((await later.engine.getThread(threadId))?.items[0]).toMatchObject({ text: "Do it" });
});

test("a message that comes while its task is being deleted starts no agent", async () => {
  const { engine, gateway, request, idle, send } = await openTestEngine({
    replies: [{ text: "Hello." }],
    // The trash is called in the middle of the deletion, which is the moment this message has to
    // arrive at. By then the task already counts as gone.
    trash: () => expect(send(threadId, "Go on")).rejects.toThrow("Task not found."),
  });
  const threadId: string = await engine.startThread(request());
  await idle(threadId);
  expect(await engine.deleteThreads([threadId])).toBe(1);
  expect(engine.runningThreads()).toEqual([]);
  // The one request belongs to the first run; the refused message caused none.
  expect(gateway.chats).toHaveLength(1);
});

test("a task that a crash cut off is at rest, and its queue waits for the person", async () => {
  const first = await openTestEngine({
    replies: [{ text: "Now", toolCalls: [{ name: "run_commands", input: { commands: ["sleep 60"] } }] }],
  });
  const { gateway, settings } = first;
  const threadId = await first.engine.startThread(first.request());
  // Queued while the first run is still busy with its sleep, so it is waiting when the crash
  // comes.
  await first.send(threadId, "Later", { delivery: "queue" });
  const running = await first.seen(threadId, (state) => linesOf(state).includes("tool run_commands running"));
  // A crash is imitated by writing the running state into a fresh data folder. The first engine is
  // still open and would go on to write a proper end into its own.
  const userData = `${settings.userData}-of-a-crash`;
  await mkdir(join(userData, "threads"), { recursive: true });
  await writeFile(join(userData, "threads", `${threadId}.json`), JSON.stringify(running));
  // Earlier versions could leave a step open in a task that had ended.
  const old = { ...running, summary: { ...running.summary, id: "old" }, finishedAt: 5 };
  await writeFile(join(userData, "threads/old.json"), JSON.stringify(old));

  const { engine } = await openTestEngine({ userData, gateway });
  const thread = await engine.getThread(threadId);
  // The queued message is kept but not sent, because the queue is paused.
  expect(thread).toMatchObject({ running: false, queuePaused: true, queue: [{ prompt: "Later" }] });
  expect(thread && linesOf(thread)).toEqual([
    "user Do it",
    "assistant Now",
    "tool run_commands error",
    "notice The app was closed.",
  ]);
  // The cut-off task had no end yet and gets one on loading.
  expect(thread?.finishedAt).toBeDefined();
  const ended = await engine.getThread("old");
  expect(ended && linesOf(ended)).toEqual(["user Do it", "assistant Now", "tool run_commands error"]);
  // A task that had already ended keeps its own time and gets no notice, though its open step is
  // closed too.
  expect(ended?.finishedAt).toBe(5);
});

test("a task keeps only the sessions that something leads back to", async () => {
  const first = await openTestEngine({ replies: [{ text: "Hello." }, { text: "Bye." }] });
  const { gateway, settings } = first;
  const threadId = await first.engine.startThread(first.request());
  await first.idle(threadId);
  // Going on with another model starts a new session, after which nothing needs the first.
  await first.send(threadId, "Leave", { modelId: "claude-opus-5" });
  await first.seen(threadId, (state) => linesOf(state).includes("assistant Bye."));
  const folder = join(settings.userData, "engine/sessions", threadId);
  // Polled, because the old folder may still be there when the answer is already shown.
  await expect.poll(() => readdir(folder)).toHaveLength(1);

  // What the thread shows is enough to go on when even that one is gone.
  await first.engine.dispose();
  // Removed only after the engine is closed, so that nothing writes into the folder again.
  await rm(folder, { recursive: true });
  const later = await openTestEngine({ userData: settings.userData, gateway, replies: [{ text: "Yes." }] });
  await later.send(threadId, "Still there?");
  await later.idle(threadId);
  // Without any session, the conversation is rebuilt from the items of the thread.
  expect(saidIn(gateway)).toEqual(["Do it", "Hello.", "Leave", "Bye.", "Still there?"]);
});

test("a task of a project that was moved works in the new folder, also on a message sent meanwhile", async () => {
  let isMoving = false;
  const noAgents: LocalAgentThreads = {
    takeTurn: () => Promise.reject(new Error("There is no such agent.")),
    async cancel() {},
    async applyMode() {},
    // Called when the task leaves the old folder.
    async close({ id }) {
      // Closing also happens outside the move, and then nothing is sent. The flag is cleared
      // before sending, so one move sends one message.
      if (!isMoving) return;
      isMoving = false;
      await send(id, "Read it");
    },
  };
  const { engine, gateway, project, request, idle, seen, send } = await openTestEngine({
    replies: [{ text: "One." }],
    overrides: { localAgents: noAgents },
  });
  const threadId = await engine.startThread(request());
  await idle(threadId);
  await rename(project, `${project}-moved`);
  // Queued before the move, because the message sent from within it uses both replies.
  gateway.answer({ toolCalls: [{ name: "read_files", input: { paths: ["a.txt"] } }] }, { text: "Two." });
  isMoving = true;
  expect(await engine.relinkProjectThreads(project, `${project}-moved`)).toBe(true);

  const thread = await seen(threadId, (state) => !state.running && linesOf(state).includes("assistant Two."));
  // The file exists only in the moved folder now, so a finished read proves that the agent works
  // there.
  expect(linesOf(thread)).toContain("tool read_files done");
  expect(gateway.chats.at(-1)?.messages[0]?.content).toMatch("Do it");
});

test("no agent is started in a folder that is gone", async () => {
  const { engine, gateway, request, idle, send } = await openTestEngine();
  const threadId = await engine.startThread(request());
  await idle(threadId);
  // Each request of this engine names the same project folder, so this is the one the task uses.
  const { projectPath } = request();
  await rename(projectPath, `${projectPath}-moved`);
  const error = `The project folder can't be found: ${projectPath}.`;
  await expect(engine.startThread(request())).rejects.toThrow(error);
  await expect(send(threadId, "Go on")).rejects.toThrow(error);
  // Both refusals come before any agent starts, which leaves the request of the first run alone.
  expect(gateway.chats).toHaveLength(1);
});

test("old tasks are archived, unless they are pinned", async () => {
  const { engine, request, idle } = await openTestEngine();
  const ids = [await engine.startThread(request()), await engine.startThread(request())];
  await Promise.all(ids.map(idle));
  await engine.updateThreads(ids.slice(1), { pinned: true });
  // Zero archives nothing, whatever the age of the tasks.
  expect(await engine.autoArchive(0)).toBe(0);
  // The tiny limit makes tasks old almost at once; polling covers the moment until then. The count
  // is 1 because the pinned task is left out.
  await expect.poll(() => engine.autoArchive(1e-9)).toBe(1);
  const archived = (await engine.listThreads()).filter((thread) => thread.archived);
  expect(archived.map(({ id }) => id)).toEqual(ids.slice(0, 1));
});
