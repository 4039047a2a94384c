/*
 * Runs whole turns of local agents through the engine and checks what the thread, the notices and
 * the processes look like afterwards. The prompt itself is the script: steps() turns a list of
 * updates, questions and answers into a message that the test agent carries out. Most tests start
 * a thread, wait until it is idle and compare its lines, while received() and prompts() tell what
 * reached the agent. Later tests cover stopping, the queue, the end of idle agents and the passing
 * of a conversation between models.
 */
import { expect, test } from "vitest";
import { isProcessAlive } from "../../../../shared/node/is-process-alive.ts";
import { temporaryRepository } from "../../../workspace/git/testing/temporary-repository.ts";
import { linesOf } from "../../testing/open-test-engine.ts";
import { openAgentEngine, says, steps } from "../testing/open-agent-engine.ts";

/**
 * The fields are spread last, so a test can replace the shared id "call" when it needs several
 * calls in one turn.
 */
const call = (fields: object, sessionUpdate = "tool_call") => ({
  update: { sessionUpdate, toolCallId: "call", ...fields },
});
/**
 * Answers the prompt itself, which ends the turn with the given reason.
 */
const ends = (stopReason: string) => ({ answer: { result: { stopReason } } });
const choices = (...values: string[]) => values.map((value) => ({ value, name: value }));
const modeOption = { id: "mode", currentValue: "auto", options: choices("auto", "default", "plan") };

// The key is removed, the daily limit is one cent and the task's budget is 0, yet the turn must
// run to its end.
test("what an agent says, thinks, does and plans stands in the thread, without a gateway key or a budget", async () => {
  const { start, idle, sendAndWait, settings, notices } = await openAgentEngine();
  await settings.clearKey();
  await settings.setPreferences({ dailyLimitUsd: 0.01 });
  const text = (content: string) => [{ type: "content", content: { type: "text", text: content } }];
  const threadId = await start(
    steps(
      { update: { sessionUpdate: "agent_thought_chunk", content: { type: "text", text: "Hm." } } },
      { write: "Loaded cached credentials." },
      says("[MODE_UPDATE] plan"),
      says("I will "),
      says("look."),
      call({ title: "Read it", kind: "read", status: "pending" }),
      call({ status: "completed", content: text("x".repeat(5_000)) }, "tool_call_update"),
      {
        update: {
          sessionUpdate: "plan",
          entries: [{ content: "Look", status: "completed", priority: "low" }],
        },
      },
      says("Done."),
    ),
    { budgetUsd: 0 },
  );
  const thread = await idle(threadId);
  // The first item is the person's message, so slice(1) leaves what the agent did. The tool call
  // is therefore items[3] below.
  expect(linesOf(thread).slice(1)).toEqual([
    "reasoning Hm.",
    "assistant I will look.",
    "tool Read it done",
    "assistant Done.",
  ]);
  // Of 5,000 characters 4,000 are kept, and the ellipsis marks the cut.
  expect(thread.items[3]).toMatchObject({ output: `${"x".repeat(4_000)}…` });
  expect(thread.plan).toEqual([{ title: "Look", status: "done" }]);
  expect(notices.map(({ kind }) => kind)).toEqual(["done"]);

  // This call has the id "call" again. A new turn finds that id taken in the thread and gives its
  // item a random ending; otherwise it would overwrite "Read it" from the turn before.
  const next = await sendAndWait(threadId, steps(call({ title: "Same id", status: "failed" })));
  expect(linesOf(next).filter((line) => line.startsWith("tool"))).toEqual([
    "tool Read it done",
    "tool Same id error",
  ]);
});

// The expected requests span three turns. The first sets the model "big" and the mode "plan". The
// second, in "question", sends nothing, as that mode also stands for the agent's "plan". The third
// goes back to the model the session began with and to "default", although the session began in
// another mode.
test.each([
  {
    way: "configuration options",
    session: {
      configOptions: [modeOption, { id: "model", currentValue: "small", options: choices("small", "big") }],
    },
    requests: [
      ["session/set_config_option", { configId: "model", value: "big" }],
      ["session/set_config_option", { configId: "mode", value: "plan" }],
      ["session/set_config_option", { configId: "model", value: "small" }],
      ["session/set_config_option", { configId: "mode", value: "default" }],
    ],
  },
  {
    way: "modes and models",
    session: {
      modes: { currentModeId: "yolo", availableModes: [{ id: "yolo" }, { id: "default" }, { id: "plan" }] },
      models: { currentModelId: "small", availableModels: [{ modelId: "small" }, { modelId: "big" }] },
    },
    requests: [
      ["session/set_model", { modelId: "big" }],
      ["session/set_mode", { modeId: "plan" }],
      ["session/set_model", { modelId: "small" }],
      ["session/set_mode", { modeId: "default" }],
    ],
  },
])("mode and model are set through $way, and only when they change", async ({ session, requests }) => {
  const { start, idle, sendAndWait, settings, received } = await openAgentEngine({ session });
  // Entries have the form agent=model. The one for codex must not touch this agent, and the spaces
  // around "big" are trimmed.
  await settings.setPreferences({ localAgentModels: ["codex=small", "claude= big "] });
  const threadId = await start(steps(), { mode: "plan" });
  await idle(threadId);
  await sendAndWait(threadId, steps(), { mode: "question" });
  await settings.setPreferences({ localAgentModels: [] });
  await sendAndWait(threadId, steps(), { mode: "full" });
  const settingRequests = (await received()).filter(({ method }) => method?.startsWith("session/set"));
  // Matching the list also compares its length, so a request too many fails the test, while
  // further params such as a session's id may be there.
  expect(settingRequests.map(({ method, params }) => [method, params])).toMatchObject(requests);
});

// The pending call is remembered but not shown, since its plan comes only with the question. That
// puts the plan, without its line break, above the line of the tool. A plan taken from the call
// after its item was added would no longer be shown.
test("the plan with which an agent asks to leave plan mode is its answer", async () => {
  const { start, idle } = await openAgentEngine();
  const leave = { title: "Ready?", kind: "switch_mode" };
  const ask = { toolCallId: "call", ...leave, rawInput: { plan: "1. Look\n" } };
  const threadId = await start(
    steps(says("I have a plan."), call({ ...leave, status: "pending" }), { ask }, says("Well.")),
    { mode: "plan" },
  );
  expect(linesOf(await idle(threadId)).slice(1)).toEqual([
    "assistant I have a plan.",
    "assistant 1. Look",
    "tool Ready? denied",
    "assistant Well.",
  ]);
});

// Completed edits of the plan file replace the remembered text, and the next call on another path
// brings it into the thread. So "1. Look" alone never appears, only the corrected text.
test("a plan that an agent writes into a file of its own is shown once it is complete", async () => {
  const { start, idle, sendAndWait } = await openAgentEngine();
  const path = "/home/ada/.gemini/tmp/shop/1/plans/sale.md";
  const edit = (id: string, newText: string) => [
    call({ toolCallId: id, title: id, kind: "edit", status: "in_progress", locations: [{ path }] }),
    call(
      { toolCallId: id, status: "completed", content: [{ type: "diff", path, oldText: "", newText }] },
      "tool_call_update",
    ),
  ];
  // The kind is "other" and there is no plan in the input, so the text can come from nowhere but
  // the file.
  const leave = { toolCallId: "leave", title: "Ready?", kind: "other" };
  const threadId = await start(
    steps(
      ...edit("Write", "1. Look"),
      ...edit("Correct", "1. Look\n2. Buy\n"),
      { ask: leave },
      says("Well."),
    ),
    { mode: "plan" },
  );
  expect(linesOf(await idle(threadId)).slice(1)).toEqual([
    "tool Write done",
    "tool Correct done",
    "assistant 1. Look\n2. Buy",
    "tool Ready? denied",
    "assistant Well.",
  ]);
  // Nothing follows the edit in this turn, so the end of the turn has to show the plan that is
  // still remembered.
  const next = await sendAndWait(threadId, steps(...edit("Again", "1. Buy")), { mode: "plan" });
  expect(linesOf(next).at(-1)).toBe("assistant 1. Buy");
});

// A prompt sent after the failed request would be carried out in a mode that the person did not
// choose.
test("an agent whose mode can't be set is not prompted", async () => {
  const errors = {
    "session/set_config_option": { code: -32603, message: "Internal error", data: { details: "No." } },
  };
  const { start, idle, prompts } = await openAgentEngine({
    session: { configOptions: [modeOption] },
    errors,
  });
  const thread = await idle(await start(steps()));
  // The general message is joined with the details from the error's data, which hold the actual
  // reason.
  expect(linesOf(thread).at(-1)).toBe("notice Claude Code could not run this turn: Internal error: No.");
  expect(await prompts()).toEqual([]);
});

// The rows with waitFor "ever" neither answer nor exit, so their failure has to be found in the
// output. One stray line is tolerated in the first test; here 2,000 lines of 6 characters are too
// much.
test.each([
  ["dies", { exit: "Out of memory" }, "Claude Code stopped unexpectedly. Out of memory"],
  ["garbles a message", { write: '{"jsonrpc":"2.0","id', waitFor: "ever" }, "this turn: unreadable output"],
  ["floods its output", { write: "noise\n".repeat(2_000), waitFor: "ever" }, "unreadable output: noise"],
  ["answers without a reason", { answer: { result: {} } }, "this turn: unreadable output: {}"],
  [
    "is signed out",
    { answer: { error: { code: -32000, message: "Who?" } } },
    "Who?. Sign in from Terminal: claude auth login",
  ],
])("an agent that %s gives one card, and the task goes on with what had arrived", async (_, step, text) => {
  const { start, idle, sendAndWait, prompts, notices, receivedOne } = await openAgentEngine();
  const threadId = await start(steps(says("Half"), step));
  // What arrived before the failure stays, and exactly one item follows it.
  expect(linesOf(await idle(threadId)).slice(1)).toEqual(["assistant Half", expect.stringContaining(text)]);
  expect(notices.map(({ kind }) => kind)).toEqual(["failed"]);
  // The failed agent must be gone by now, even where it would have waited for ever.
  expect(isProcessAlive((await receivedOne(() => true)).pid)).toBe(false);

  expect(linesOf(await sendAndWait(threadId, steps(says("Whole")))).at(-1)).toBe("assistant Whole");
  // The new process knows nothing of the earlier turn, so the half answer is passed on in its
  // prompt.
  expect((await prompts())[1]).toContain("Assistant: Half");
});

// The first message stands in the thread but never reached an agent. There is thus a single prompt
// in the end, which must carry the old message as well.
test("an agent that was missing learns the first message once it is there", async () => {
  const { start, idle, sendAndWait, agent, prompts } = await openAgentEngine();
  agent.isInstalled = false;
  const threadId = await start("Sort the list");
  expect(linesOf(await idle(threadId)).at(-1)).toContain("Claude Code is not installed on this computer.");
  agent.isInstalled = true;
  await sendAndWait(threadId, steps());
  expect(await prompts()).toEqual([expect.stringContaining("User: Sort the list")]);
});

// The third agent ends its turn normally, and its words alone give the limit away; the fourth
// reports the limit as an error. Both count as a warning, not as a failed turn.
test.each([
  ["refuses", [ends("refusal")], "Claude Code declined this request."],
  ["runs out of tokens", [ends("max_tokens")], "reached its own limit for this turn"],
  [
    "reports a used-up subscription",
    [says("You've reached your weekly limit")],
    "continue this task with a Tavrino model",
  ],
  [
    "fails for its quota",
    [{ answer: { error: { code: 429, message: "RESOURCE_EXHAUSTED" } } }],
    "limit is used up",
  ],
])("an agent that %s leaves a warning", async (_, list, text) => {
  const { start, idle } = await openAgentEngine();
  const { items } = await idle(await start(steps(...list)));
  expect(items.at(-1)).toMatchObject({ tone: "warn", text: expect.stringContaining(text) });
});

// Two messages are sent while the first turn waits for an answer. The first of them runs next, is
// refused and ends as cancelled; the other, although sent as "steer", must then stay in the queue,
// which is paused.
test("messages wait for the turn, and stay in the queue when the agent gives up after a refusal", async () => {
  const { engine, start, asked, send, idle, notices, prompts } = await openAgentEngine();
  const ask = { ask: { toolCallId: "call", title: "Edit", kind: "edit" } };
  const threadId = await start(steps(ask));
  const first = await asked();
  await send(threadId, steps(ask, call({ status: "failed" }, "tool_call_update"), ends("cancelled")));
  await send(threadId, steps(), { delivery: "steer" });
  engine.approvals.respond(first.approvalId, true);
  // The second question exists only after the first answer has let the next turn begin, so the
  // order of these two lines matters.
  engine.approvals.respond((await asked()).approvalId, false);

  await expect.poll(async () => (await idle(threadId)).queuePaused).toBe(true);
  const thread = await idle(threadId);
  // The agent reports the refused call as failed, but its item keeps the status "denied".
  expect(linesOf(thread).slice(-2)).toEqual(["tool Edit denied", "notice Stopped."]);
  // One message is left in the queue, and two of the three have been prompted.
  expect([thread.queue?.length, (await prompts()).length]).toEqual([1, 2]);
  expect(notices.filter(({ kind }) => kind === "done")).toHaveLength(1);
});

// The agent never answers session/new, so the stop falls between the start of its process and the
// first prompt.
test("a message that was stopped while the agent opened is never carried out", async () => {
  const { engine, start, sendAndWait, agent, receivedOne, prompts } = await openAgentEngine({
    silentAt: ["session/new"],
  });
  const threadId = await start(steps(says("First")));
  // Waiting for this request makes sure that a process exists which the stop has to end.
  const { pid } = await receivedOne(({ method }) => method === "session/new");
  await engine.stopThread(threadId);
  expect(isProcessAlive(pid)).toBe(false);
  agent.script = {};
  await sendAndWait(threadId, steps(says("Second")));
  // The prompt is the second message and nothing else: the stopped one isn't even passed on as
  // context.
  expect(await prompts()).toEqual([steps(says("Second"))]);
});

// The child ignores the polite signal and the agent ignores the cancel, so both have to be ended
// by force.
test("Stop ends an agent that doesn't listen, with all that it has started", async () => {
  const { engine, start, receivedOne } = await openAgentEngine();
  const threadId = await start(steps({ spawn: "trap '' TERM; sleep 600" }, { waitFor: "ever" }));
  const { pid, child = 0 } = await receivedOne((entry) => entry.child);
  await engine.stopThread(threadId);
  // There is no polling here: stopThread may resolve only when both processes are gone.
  expect([pid, child].map(isProcessAlive)).toEqual([false, false]);
});

// This agent does obey the cancel, but leaves its child running and still sends a text before it
// ends the turn.
test("Stop ends a command that its agent leaves running, and late words are dropped", async () => {
  const { engine, start, seen, idle, receivedOne } = await openAgentEngine();
  const command = call({ title: "sleep", kind: "execute", status: "in_progress" });
  const threadId = await start(
    steps({ spawn: "sleep 600" }, command, { waitFor: "cancel" }, says("Late"), ends("cancelled")),
  );
  // The first item is the message, so a second one means that the call is shown. Stopping earlier
  // would leave no call to mark as an error.
  await seen(threadId, ({ items }) => items.length > 1);
  await engine.stopThread(threadId);
  expect(isProcessAlive((await receivedOne((entry) => entry.child)).child ?? 0)).toBe(false);
  expect(linesOf(await idle(threadId)).slice(1)).toEqual(["tool sleep error", "notice Stopped."]);
});

// The question is still open when the task is deleted; neither it nor the process may outlive the
// task.
test("deleting a task withdraws its question and ends its agent", async () => {
  const { engine, start, asked, receivedOne } = await openAgentEngine();
  const threadId = await start(steps({ ask: { toolCallId: "call", kind: "edit" } }));
  await asked();
  await engine.deleteThreads([threadId]);
  expect(engine.approvals.list()).toEqual([]);
  expect(isProcessAlive((await receivedOne(() => true)).pid)).toBe(false);
});

// Ten tasks are opened in all: two, seven side by side and a last one. The first is used again in
// between, which makes the second the one that has rested longest.
test("of many idle agents the one that was used longest ago ends, and its task goes on with a new one", async () => {
  const { start, idle, sendAndWait, received, prompts } = await openAgentEngine();
  const open = async (answer: string) => {
    const threadId = await start(steps(says(answer)));
    await idle(threadId);
    return threadId;
  };
  const first = await open("One");
  const second = await open("Two");
  await sendAndWait(first, steps(says("Still here")));
  await Promise.all(Array.from({ length: 7 }, () => open("Another")));
  await open("The last");
  // The set keeps the order in which the processes first appeared, so index 1 is the agent of the
  // second task.
  const pids = [...new Set((await received()).map(({ pid }) => pid))];
  await expect.poll(() => pids.map(isProcessAlive)).toEqual(pids.map((_, index) => index !== 1));

  await sendAndWait(second, steps(says("Back")));
  // The new process has not seen the earlier answer and must be told of it.
  expect((await prompts()).at(-1)).toContain("Assistant: Two");
}, 180_000);

// Each change of model hands over the whole conversation so far. The message "three" goes to the
// agent that is already at work and is therefore sent bare, without the earlier turns.
test("a conversation passes from the gateway to an agent, to another one, and back", async () => {
  const { engine, gateway, request, idle, sendAndWait, prompts, received } = await openAgentEngine();
  gateway.answer({ text: "One." }, { text: "Five." });
  const threadId = await engine.startThread(request({ prompt: "Count" }));
  await idle(threadId);
  const [two, three, four] = ["Two.", "Three.", "Four."].map((text) => steps(says(text)));
  await sendAndWait(threadId, `${two}`, { modelId: "local:codex" });
  await sendAndWait(threadId, `${three}`);
  await sendAndWait(threadId, `${four}`, { modelId: "local:gemini" });
  const thread = await sendAndWait(threadId, "Go on", { modelId: "gpt-6-luna" });

  expect(await prompts()).toEqual([
    "Earlier in this task (handled by another model; for context only):\n\nUser: Count\n\nAssistant: One.\n\n" +
      `---\nContinue the task. The user's new message:\n\n${two}`,
    three,
    expect.stringContaining("Assistant: Three."),
  ]);
  expect(linesOf(thread).filter((line) => line.includes("passed to"))).toHaveLength(2);
  const answers = gateway.chats.at(-1)?.messages.filter(({ role }) => role === "assistant");
  // The gateway sees the agents' answers as if they were its own earlier ones, in the order of the
  // thread.
  expect(answers?.map(({ content }) => content)).toEqual(["One.", "Two.", "Three.", "Four."]);
  // No agent may stay alive once the conversation has moved on to another model.
  expect((await received()).filter(({ pid }) => isProcessAlive(pid))).toEqual([]);
});

test("an agent works in the task's worktree, and opens anew when the task moves back", async () => {
  const { engine, start, idle, sendAndWait, received } = await openAgentEngine();
  const projectPath = await temporaryRepository({ "a.txt": "one\n" });
  const threadId = await start(steps(), { projectPath, useWorktree: true });
  // Read before the task moves back, as the path is needed for the comparison at the end.
  const { worktree } = (await idle(threadId)).summary;
  await engine.toggleThreadWorktree(threadId);
  await sendAndWait(threadId, steps());
  const sessions = (await received()).filter(({ method }) => method === "session/new");
  // A session is opened for one folder, so the move needs a second session/new with the project's
  // path.
  expect(sessions.map(({ params }) => params)).toMatchObject([{ cwd: worktree?.path }, { cwd: projectPath }]);
});

// Here start itself rejects, unlike a missing agent, which leaves a notice in the thread.
test("an unknown agent, a folder on a server and the organisation's list of models refuse a task", async () => {
  const { start, settings } = await openAgentEngine();
  await expect(start("Hi", { modelId: "local:other" })).rejects.toThrow("not supported");
  await expect(start("Hi", { remote: { connectionId: "a", path: "/" } })).rejects.toThrow("on a server");
  const status = settings.policyStatus();
  // The list names a gateway model only, so the agent that start uses by default is refused by its
  // id.
  settings.setManagedPolicy({ ...settings.managedPolicy(), allowedModels: ["gpt-6-luna"] }, () => status);
  await expect(start("Hi")).rejects.toThrow("local:claude");
});
