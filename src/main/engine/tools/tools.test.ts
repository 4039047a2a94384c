/*
 * Checks the agent's tools mostly through a whole test engine: scripted replies stand for the
 * model, and the tests look at the thread, at the requests the gateway received and at real files
 * in temporary folders. They cover which tools each mode offers, agreeing to a plan, undoing a
 * batch, handing a step to the person and stopping halfway. The folder listing is called directly,
 * without an engine.
 */
import { mkdir, mkdtemp, readdir, realpath, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import type { Reply } from "../../../../tools/gateway/reply.ts";
import type { AgentMode } from "../../../shared/settings/preferences.ts";
import type { Engine } from "../engine.ts";
import { linesOf, openTestEngine } from "../testing/open-test-engine.ts";
import { listFolderTool } from "./list-folder.ts";
import { undoFolderOf } from "./organize-files.ts";
import { createMoveUndo } from "./undo-moves.ts";

// The machine may be busy.
vi.setConfig({ testTimeout: 30_000 });
/**
 * Shorter than the test's own limit, so that a single wait that never ends fails by itself.
 */
const patient = { timeout: 20_000 };

/**
 * A scripted model reply that consists of one tool call.
 */
const call = (name: string, input: unknown): Reply => ({ toolCalls: [{ name, input }] });

/** Answers the next question to the person. */
async function answerPerson(engine: Engine, isAllowed: boolean) {
  // False keeps waitUntil polling; the first list that isn't empty ends the wait.
  const [request] = await vi.waitUntil(() => {
    const waiting = engine.approvals.list();
    return waiting.length > 0 && waiting;
  }, patient);
  if (request) engine.approvals.respond(request.approvalId, isAllowed);
  return request;
}

/**
 * Each file contains its own name, so sizes are known: "ä.txt" has 6 bytes, as ä takes two in
 * UTF-8. The real path is used because the temporary folder can lie behind a link, as on macOS.
 */
async function folderWith(...names: readonly string[]): Promise<string> {
  const folder = await realpath(await mkdtemp(join(tmpdir(), "folder-")));
  for (const name of names) await writeFile(join(folder, name), name);
  return folder;
}

test.each<[AgentMode, string]>([
  ["question", "request_user_takeover"],
  ["plan", "update_plan request_user_takeover spawn_agent"],
  ["auto", "request_user_takeover propose_plan update_plan list_folder organize_files spawn_agent"],
])("in %s mode an agent is offered %s", async (mode, expected) => {
  const { engine, gateway, settings, request, idle } = await openTestEngine({ replies: [{ text: "Hi." }] });
  // toolsFor offers spawn_agent whatever the purpose, so the preference alone keeps it out of the
  // first row.
  await settings.setPreferences({ allowSubagents: mode !== "question" });
  await idle(await engine.startThread(request({ mode })));
  const names = gateway.chats[0]?.tools?.map((tool) => tool.function.name) ?? [];
  // Only what follows the last project tool is compared. If that tool were missing, indexOf would
  // give -1 and the whole list would be compared.
  expect(names.slice(names.indexOf("fetch_web_content") + 1).join(" ")).toBe(expected);
});

// The thread goes from question to plan to auto and back to question in one session. The list
// grows with the first two changes and keeps the work tools after the last.
test("an open session gets the tools that a later mode or setting calls for", async () => {
  const { engine, gateway, settings, request, idle, send, seen } = await openTestEngine();
  await settings.setPreferences({ allowSubagents: true });
  const threadId = await engine.startThread(request({ mode: "question" }));
  const { sessionId } = await idle(threadId);
  async function offeredIn(mode: AgentMode): Promise<string> {
    // The count makes each prompt different, so the wait below can't be satisfied by an earlier
    // message.
    const prompt = `Message ${gateway.chats.length}`;
    await send(threadId, prompt, { mode });
    const thread = await seen(
      threadId,
      (state) => !state.running && linesOf(state).includes(`user ${prompt}`),
    );
    // A new session would start with a fresh list and prove nothing about the open one.
    expect(thread.sessionId).toBe(sessionId);
    const names = gateway.chats.at(-1)?.tools?.map((tool) => tool.function.name) ?? [];
    return names.slice(names.indexOf("fetch_web_content")).join(" ");
  }
  const forWork =
    "fetch_web_content request_user_takeover propose_plan update_plan list_folder organize_files";
  expect(await offeredIn("plan")).toBe("fetch_web_content update_plan request_user_takeover spawn_agent");
  expect(await offeredIn("auto")).toBe(`${forWork} spawn_agent`);
  await settings.setPreferences({ allowSubagents: false });
  // The purposes are now "question" and the earlier "work", and the wider one wins. The subagent
  // preference isn't carried over, so spawn_agent goes at once.
  expect(await offeredIn("question")).toBe(forWork);
});

test("the person agrees to a plan once, and can undo what was moved", async () => {
  const folder = await folderWith("a.txt", "b.txt");
  // Three entries for normalize: a good one, one with an unknown status and one that isn't an
  // object.
  const done = [{ title: "Sorted", status: "done" }, { title: "Checked", status: "unknown" }, "?"];
  // The slash at the end makes "texts" a folder to move into, though it doesn't exist yet.
  const moves = ["a.txt", "b.txt"].map((name) => ({ from: join(folder, name), to: join(folder, "texts/") }));
  const { engine, gateway, settings, request, idle } = await openTestEngine({
    isGuarded: true,
    replies: [
      call("propose_plan", { title: "Sort", plan: "All texts go into one folder.", steps: ["Sort"] }),
      call("organize_files", { moves }),
      call("update_plan", { steps: done }),
      { text: "Sorted." },
    ],
  });
  const threadId = await engine.startThread(request());
  // The person is asked once here. The thread then reaches its end without another answer, so the
  // moves needed no question of their own.
  expect(await answerPerson(engine, true)).toMatchObject({ toolName: "propose_plan" });
  const thread = await idle(threadId);
  expect(thread.plan).toEqual([
    { title: "Sorted", status: "done" },
    { title: "Checked", status: "pending" },
  ]);
  // The call of update_plan has no line here; its effect is the plan checked above.
  expect(linesOf(thread)).toEqual([
    "user Do it",
    "tool propose_plan done",
    "tool organize_files done",
    "assistant Sorted.",
  ]);
  // The second request carries the answer to the first tool call as its last message.
  expect(JSON.stringify(gateway.chats[1]?.messages.at(-1))).toContain("The person approved this plan.");
  expect(await readdir(folder, { recursive: true })).toEqual(["texts", "texts/a.txt", "texts/b.txt"]);

  const item = thread.items.find((each) => each.kind === "tool" && each.toolName === "organize_files");
  // The pattern is tied to the end of the text, so this also checks that the undo id comes last.
  const undoId = /undo id: ([\w-]+)$/.exec(item?.kind === "tool" ? (item.output ?? "") : "")?.[1] ?? "";
  // Made afresh from the folder, so it has nothing but the record on disk to go by. The trash can
  // be empty of effect, as moves within one disk are plain renames.
  const undo = createMoveUndo(undoFolderOf(settings.userData), { trash: async () => {} });
  expect(await undo.undo(undoId)).toEqual({ restored: 2, problems: [] });
  // The folder made for the moves stays, now empty.
  expect((await readdir(folder)).sort()).toEqual(["a.txt", "b.txt", "texts"]);
});

// The proposal has steps but no title or plan text, which normalize fills in. Its 15 steps are cut
// to 12.
test("in plan mode a proposed plan does not count as agreed to", async () => {
  const steps = Array.from({ length: 15 }, (_, index) => `Step ${index + 1}`);
  const { engine, gateway, request, idle, send, seen } = await openTestEngine({
    isGuarded: true,
    replies: [{ text: "Hi." }, call("propose_plan", { steps }), { text: "This is my plan." }],
  });
  const threadId = await engine.startThread(request());
  await idle(threadId);
  await send(threadId, "Plan it", { mode: "plan" });
  const { plan } = await seen(threadId, (state) => !state.running && state.plan.length > 0);
  expect(plan).toHaveLength(12);
  expect(plan.slice(0, 2)).toEqual([
    { title: "Step 1", status: "in_progress" },
    { title: "Step 2", status: "pending" },
  ]);
  // The first request was answered with "Hi." and the second with the proposal, so the third holds
  // the tool's answer.
  expect(JSON.stringify(gateway.chats[2]?.messages.at(-1))).toContain("has not agreed to it yet");
});

// The same question comes twice; the person agrees to the first and turns down the second.
test("an agent asks the person to do a step, and goes on with the answer", async () => {
  const question = call("request_user_takeover", { reason: "Sign in, please.", kind: "login" });
  const { engine, gateway, request, idle } = await openTestEngine({
    isGuarded: true,
    replies: [question, question, { text: "Thanks." }],
  });
  const threadId = await engine.startThread(request({ mode: "full" }));
  await answerPerson(engine, true);
  await answerPerson(engine, false);
  expect(linesOf(await idle(threadId)).slice(1, 3)).toEqual([
    "tool request_user_takeover done",
    "tool request_user_takeover denied",
  ]);
  const answers = gateway.chats.at(-1)?.messages.filter(({ role }) => role === "tool");
  // The first 24 characters are enough, as the two answers differ from the eleventh on.
  expect(answers?.map(({ content }) => String(content).slice(0, 24))).toEqual([
    "Kullanıcı devraldığı adı",
    "Kullanıcı bu adımı yapma",
  ]);
});

test("what was moved before the person pressed Stop can be undone", async () => {
  const folder = await folderWith("a.txt", "b.txt", "c.txt");
  // Lies in shared memory on Linux, so that a rename from the temporary folder crosses file
  // systems and moveEntry has to copy.
  const otherDisk = await mkdtemp("/dev/shm/stopped-");
  onTestFinished(() => rm(otherDisk, { recursive: true }));
  let isTrashing = false;
  const { engine, request, seen } = await openTestEngine({
    replies: [
      call("organize_files", {
        moves: [
          { from: join(folder, "a.txt"), to: join(folder, "texts/") },
          { from: join(folder, "b.txt"), to: `${otherDisk}/` },
          { from: join(folder, "c.txt"), to: join(folder, "texts/") },
        ],
      }),
    ],
    // Holds the second move at its last step until the thread has stopped. The copy is in place by
    // then and the trash isn't given the signal, so this move still completes; the loop ends
    // before the third.
    trash: async (path) => {
      isTrashing = true;
      await vi.waitUntil(() => engine.runningThreads().length === 0, patient);
      await rm(path);
    },
  });
  const threadId = await engine.startThread(request());
  // Stopping any earlier could abort the copy, and b.txt would then count as not moved.
  await vi.waitUntil(() => isTrashing, patient);
  await engine.stopThread(threadId);
  // The tool sets this item itself after the stop, so it may change later than the thread ends.
  const thread = await seen(threadId, (state) => linesOf(state).includes("tool organize_files done"));
  const item = thread.items.find((each) => each.kind === "tool");
  // The three lines follow each other directly: c.txt was never started, so it isn't listed as not
  // moved.
  expect(item).toMatchObject({ output: expect.stringMatching(/^Stopped.*\nMoved 2 item.*\nundo id: /) });
  expect((await readdir(folder)).sort()).toEqual(["c.txt", "texts"]);
});

test("a folder is listed with sizes and dates, as deep and as far as wanted", async () => {
  const folder = await folderWith("b.txt", ".DS_Store", "ä.txt");
  await mkdir(join(folder, "a/deep/deeper"), { recursive: true });
  await mkdir(join(folder, "Some.app/Contents"), { recursive: true });
  // Together with the 6 bytes of ä.txt this makes 2,505. So b.txt alone rounds to 2 KB and the sum
  // to 3 KB, which shows that bytes are added before rounding.
  await writeFile(join(folder, "b.txt"), "x".repeat(2_499));
  const signal = new AbortController().signal;
  const list = async (input: object) => {
    const context = { sessionId: "", toolCallId: "", signal };
    const text = String(await listFolderTool.execute({ path: folder, ...input }, context));
    // The files are made during the test, so their dates change from day to day.
    return text.replaceAll(/\d{4}-\d\d-\d\d/g, "DAY").split("\n");
  };
  // Depth 0 still shows one level below: "deep" is listed, "deeper" is not. The app counts as one
  // entry with its contents left out, and .DS_Store doesn't appear. Names are sorted without
  // regard to case, with ä next to a.
  expect(await list({ depth: 0 })).toEqual([
    `${folder} — 5 entries, 3 KB in the listed files`,
    "a/  (folder · DAY)",
    "  deep/  (folder · DAY)",
    "ä.txt  (6 B · DAY)",
    "b.txt  (2 KB · DAY)",
    "Some.app/  (folder · DAY)",
  ]);
  for (let number = 0; number < 10; number++) await writeFile(join(folder, `c${number}`), "");
  // There are 15 entries by now, and a maximum of 1 still lists 10.
  expect((await list({ max: 1 }))[0]).toContain("10 entries (more not shown)");
  await expect(list({ path: "src" })).rejects.toThrow("give a full path");
  // A full path that can't be read is reported in the text instead of rejecting, and one with a
  // drive letter counts as full too.
  for (const path of [join(folder, "none"), "C:\\none"]) {
    expect((await list({ path }))[1]).toMatch(/^\(could not read .*ENOENT/);
  }
});
