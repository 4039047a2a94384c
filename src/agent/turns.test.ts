/*
 * Runs whole turns against a gateway with prepared replies and checks them from outside: by the
 * messages that the gateway received, by the events that listeners heard and by how the turn
 * settled. Each test queues one reply per expected request, starts a runtime with small tools and
 * then compares. The cases cover the order of tool calls, refusals and hooks, messages that arrive
 * during or right after a turn, and histories that are too long for the model.
 */
import { setTimeout as delay } from "node:timers/promises";
import { expect, test } from "vitest";
import { refusals } from "../../tools/gateway/refusals.ts";
import type { CompactHistory } from "./agent.ts";
import {
  call,
  contentsOf,
  kindsOf,
  openGateway,
  openRuntime,
  signpost,
  tool,
} from "./testing/open-runtime.ts";

// The order in `steps` is the proof. The first two reads are asked about together and then run
// together; each write is asked about and run before the next call begins; the last read waits for
// the writes although it allows company.
test("calls that allow it wait and run side by side, the others one after another", async () => {
  const { gateway, connection } = await openGateway(call("read", "read", "write", "write", "read"), {
    text: "Done.",
  });
  const steps: string[] = [];
  // Holds back the first approval until the second has been asked for. If the calls were asked
  // about one after another, the first would wait for ever and the test would time out.
  const bothAsked = signpost();
  const runtime = await openRuntime({
    requestToolApproval: async ({ toolName }) => {
      steps.push(`${toolName}?`);
      // Exactly the second question opens the gate. It stays open, so the later approvals pass
      // through without waiting.
      if (steps.length === 2) bothAsked.reach();
      await bothAsked.reached;
      return { approved: true };
    },
  });
  let count = 0;
  const run = (name: string) => async () => {
    // The number is taken at the start of a run, before any delay, so it tells the order of
    // starting, not of ending.
    const number = ++count;
    steps.push(name);
    // The first call ends last.
    if (number === 1) await delay(20);
    return `${number}`;
  };
  // Only the reading tool is marked as parallel; the writing one relies on the default, which is
  // to run alone.
  const tools = [tool("read", run("read"), "parallel"), tool("write", run("write"))];
  await (await runtime.start({ connection, tools, prompt: "Go" })).turn;
  expect(steps.join(" ")).toBe("read? read? read read write? write write? write read? read");
  // The first two messages are the prompt and the model's calls. The rest are the results, which
  // must be in the order of the calls even though the first one finished after the second.
  expect(contentsOf(gateway)?.slice(2)).toEqual(["1", "2", "3", "4", "5"]);
});

// One reply makes three calls that end differently: one is refused, one throws and one succeeds.
// The turn must go on after all three, with a text for each that the model can read.
test("the model reads refusals and failures, and what hooks add to a result", async () => {
  const { gateway, connection } = await openGateway(call("push", "fail", "read"), { text: "Done." });
  const runtime = await openRuntime({
    requestToolApproval: async ({ toolName }) =>
      toolName === "push" ? { approved: false, reason: "The person said no." } : { approved: true },
  });
  // The refused tool must never start. If it did, its own message would take the place of the
  // reason for the refusal.
  const tools = [
    tool("push", () => Promise.reject(new Error("must not run"))),
    tool("fail", () => Promise.reject(new Error("disk full"))),
    tool("read", async () => "secret line"),
  ];
  const hooks = {
    // This hook throws before a tool runs, yet "fail" and "read" still give their usual results: a
    // broken hook doesn't block the call.
    beforeTool: () => {
      throw new Error("a broken hook");
    },
    // For a failure the hook returns nothing and the error stays as it is. For a success its
    // output replaces "secret line", so the original text must reach neither the model nor the
    // listeners.
    afterTool: (_call: unknown, { isError }: { isError: boolean }) =>
      isError ? undefined : { output: "line", context: "A rule for this file." },
  };
  await (await runtime.start({ connection, tools, hooks, prompt: "Go" })).turn;
  const results = contentsOf(gateway)?.slice(2);
  // A refusal is passed on in its own words, while a thrown error gets the prefix "Error: ". The
  // context from the hook follows the output after an empty line.
  expect(results).toEqual(["The person said no.", "Error: disk full", "line\n\nA rule for this file."]);
  const ends = runtime.events.filter((event) => event.type === "content_end" && event.contentType === "tool");
  // Listeners get the bare error without the prefix, and the output without the context, which is
  // meant for the model.
  expect(ends).toMatchObject([{ error: "The person said no." }, { error: "disk full" }, { output: "line" }]);
});

// Two messages are steered in: "Hurry" while the tool runs, and "In blue" when the text "Done."
// has just ended. The second one comes when the turn would otherwise be over, so it must cause a
// third request.
test("a steering message joins the turn, also in its last step, and is refused after it", async () => {
  const { gateway, connection } = await openGateway(
    call("work"),
    { text: "Done." },
    { text: "Now in blue." },
  );
  const runtime = await openRuntime();
  // `sessionId` is declared further down. That works because this function is called only once the
  // turn is running; a call before `start` has answered would throw.
  const steer = (prompt: string) => runtime.send({ sessionId, prompt, delivery: "steer" });
  let isFirst = true;
  // The last reply also ends with a text. Without `isFirst`, the listener would steer once more
  // after "Now in blue.".
  runtime.subscribe(() => {
    if (!isFirst || kindsOf(runtime.events).at(-1) !== "text content_end") return;
    isFirst = false;
    void steer("In blue");
  });
  // The tool returns what `send` answers, so the result of the call is the word "steered", which
  // turns up among the messages below.
  const tools = [tool("work", () => steer("Hurry"))];
  const { sessionId, turn } = await runtime.start({ connection, tools, prompt: "Go" });
  expect(await turn).toBe("done");
  // These are the messages of the last request. The null stands for the model's tool call, which
  // has no text, and "Hurry" comes after the tool's result, not between the call and its result.
  // "Now in blue." is missing because it answers this request.
  expect(contentsOf(gateway)).toEqual(["Go", null, "steered", "Hurry", "Done.", "In blue"]);
  // Once the turn has ended, there is nothing left to steer, and the sender learns this from the
  // answer instead of an error.
  expect(await steer("Too late")).toBe("missed");
});

// The listener sends from within the "done" event itself, so the session must already be free for
// a new turn when that event goes out.
test("a listener may send the next message as soon as it hears of the end", async () => {
  const { gateway, connection } = await openGateway({ text: "One." }, { text: "Two." });
  const runtime = await openRuntime();
  const { reached, reach } = signpost();
  let isFirst = true;
  runtime.subscribe(({ payload: { sessionId } }) => {
    // The second turn ends with "done" too. Without `isFirst`, each end would start yet another
    // turn.
    if (!isFirst || runtime.events.at(-1)?.type !== "done") return;
    isFirst = false;
    void runtime.send({ sessionId, prompt: "2" }).then(reach);
  });
  await runtime.start({ connection, tools: [], prompt: "1" });
  await reached;
  // The second request contains "One.", so the first answer was already part of the history when
  // the listener sent its message.
  expect(contentsOf(gateway)).toEqual(["1", "One.", "2"]);
});

const { contextExceeded } = refusals;
const fine = { text: "Fine." };
/**
 * Replaces the whole history by one short message, which is the case where another try makes
 * sense.
 */
const shorten: CompactHistory = () => ({ messages: [{ role: "user", content: "Summary" }] });
/**
 * Returns a copy: equal in content but not the same object. The runtime therefore can't tell by
 * identity alone that nothing was gained.
 */
const keep: CompactHistory = ({ messages }) => ({ messages: structuredClone(messages) });
// The columns after the name are the way to compact, the gateway's replies, the number of requests
// expected and whether the turn succeeds. In the last row a good reply is still waiting as the
// third, but it must not be fetched.
test.each([
  ["a shorter history gets another try", shorten, [contextExceeded, fine], 2, true],
  ["a history that stays the same gets none", keep, [contextExceeded, fine], 1, false],
  ["a second refusal is the end", shorten, [contextExceeded, contextExceeded, fine], 2, false],
])("when the gateway finds a request too long, %s", async (_name, compact, replies, requests, succeeds) => {
  const { gateway, connection } = await openGateway(...replies);
  const runtime = await openRuntime();
  const modes: string[] = [];
  const { turn } = await runtime.start({
    connection,
    tools: [],
    // Notes why compaction was asked for before doing it, so that the test can see both the reason
    // and the number of attempts.
    compact: (request) => {
      modes.push(request.mode);
      return compact(request);
    },
    prompt: "A long story",
  });
  if (succeeds) await turn;
  else await expect(turn).rejects.toThrow("longer than the model's context");
  expect(gateway.chats).toHaveLength(requests);
  // One entry in each case, even where the gateway refuses twice: a turn gets one recovery, not a
  // loop of them.
  expect(modes).toEqual(["overflow_recovery"]);
});

// Three tool calls and a final text make four requests, and the history is over the limit before
// each of them. Since the first attempt gave nothing, the other requests must go out without
// asking again.
test("a history that can't be made smaller is not compacted again before each request", async () => {
  const { connection } = await openGateway(call("work"), call("work"), call("work"), fine);
  const runtime = await openRuntime();
  let count = 0;
  // A context of 50 tokens against a prompt of 4,000 characters puts the very first request over
  // the limit.
  const { turn } = await runtime.start({
    connection: { ...connection, contextTokens: 50 },
    tools: [tool("work", async () => "ok")],
    compact: ({ budget }) => {
      // Compaction may be asked for only when the request has reached the trigger, not merely as a
      // precaution.
      expect(budget.request.inputTokens).toBeGreaterThanOrEqual(budget.request.triggerTokens);
      count++;
      return undefined;
    },
    prompt: "x".repeat(4_000),
  });
  await turn;
  expect(count).toBe(1);
});
