/*
 * Drives whole sessions through a runtime and a scripted gateway, then checks what the gateway was
 * sent and what the session's JSONL file holds. Some tests change or delete that file behind the
 * runtime's back, others open a second runtime on the same data folder, so that only the file can
 * carry the conversation over. Turns are awaited before the file is touched, except where a call
 * hangs on purpose.
 */
import { appendFile, readFile, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { type HistoryMessage, textOf } from "./history.ts";
import { call, contentsOf, never, openGateway, openRuntime, signpost, tool } from "./testing/open-runtime.ts";

const logOf = (dataFolder: string, sessionId: string) => join(dataFolder, "sessions", `${sessionId}.jsonl`);

test("after a crash in the middle of a tool call the conversation goes on", async () => {
  const { gateway, connection } = await openGateway(call("work", "work"), { text: "I see." });
  const { reached, reach } = signpost();
  // The model asks for two calls in one answer. The first takes "finished" from this list; the
  // second finds it empty, signals that it was reached and never settles, so one call has a result
  // and the other none.
  const results = ["finished"];
  const work = tool("work", async () => {
    const result = results.shift();
    if (result) return result;
    reach();
    return never();
  });
  const crashed = await openRuntime();
  const { sessionId } = await crashed.start({ connection, tools: [work], prompt: "Go" });
  await reached;
  const log = logOf(crashed.dataFolder, sessionId);
  // Half an entry without its newline, as a crash in the middle of a write leaves it.
  // completeLines yields only what ends in a newline, so this never reaches JSON.parse.
  await appendFile(log, '{"kind":"message","message":{"role":"us');
  expect((await stat(log)).mode & 0o777).toBe(0o600);
  expect(await readFile(log, "utf8")).not.toContain(connection.apiKey);

  const next = await openRuntime({ dataFolder: crashed.dataFolder });
  const initialMessages = await next.readLiveMessages(sessionId);
  const { turn } = await next.start({ connection, tools: [work], initialMessages, prompt: "What happened?" });
  expect(await turn).toBe("done");
  const interrupted = expect.stringContaining("interrupted");
  // The log has no result for the second call, so repairToolCalls adds one with the text of
  // interruptedCall. It has to stand before the new prompt.
  expect(contentsOf(gateway)).toEqual(["Go", null, "finished", interrupted, "What happened?"]);
  expect(await next.readLiveMessages("../sessions/x")).toBeUndefined();
});

test("a step of a long conversation writes only what is new", async () => {
  const initialMessages = Array.from({ length: 3_000 }, (_, index): HistoryMessage => {
    return { role: index % 2 ? "assistant" : "user", content: `${index} ${"word ".repeat(200)}` };
  });
  const { connection } = await openGateway({ text: "One." }, { text: "Two." });
  const runtime = await openRuntime();
  const { sessionId, turn } = await runtime.start({ connection, tools: [], initialMessages, prompt: "1" });
  await turn;
  const log = logOf(runtime.dataFolder, sessionId);
  const before = await readFile(log);
  expect(before.length).toBeGreaterThan(3_000_000);
  await runtime.send({ sessionId, prompt: "2" });
  const after = await readFile(log);
  // Equal leading bytes show that the 3 MB of earlier entries were neither rewritten nor moved.
  expect(after.subarray(0, before.length).equals(before)).toBe(true);
  expect(after.length - before.length).toBeLessThan(500);
});

test("a session is restored to before a run, also when its history was compacted since", async () => {
  const { gateway, connection } = await openGateway({ text: "One." }, { text: "Two." }, { text: "Three." });
  const runtime = await openRuntime();
  let isLarge = false;
  const agent = {
    connection: { ...connection, contextTokens: 10 },
    tools: [],
    compact: () => (isLarge ? { messages: [{ role: "user", content: "Summary" } as const] } : undefined),
  };
  const { sessionId, turn } = await runtime.start({ ...agent, prompt: "1" });
  await turn;
  await runtime.send({ sessionId, prompt: "2", checkpoint: "snapshot-2" });
  isLarge = true;
  await runtime.send({ sessionId, prompt: "3" });
  expect(contentsOf(gateway)).toEqual(["Summary"]);

  // The entry of run 2 stands in the log before the compacted entry of run 3. readHistoryLog
  // returns as soon as it meets the run it is asked for, while it still holds "1" and "One.".
  const restored = await runtime.restore({ ...agent, sessionId, runCount: 2 });
  expect(restored.checkpoint).toBe("snapshot-2");
  isLarge = false;
  await runtime.send({ sessionId: restored.sessionId, prompt: "Something else" });
  expect(contentsOf(gateway)).toEqual(["1", "One.", "Something else"]);
  await expect(runtime.restore({ ...agent, sessionId, runCount: 9 })).rejects.toThrow("no run 9");
});

test("of many sessions only the latest keep their history in memory; an earlier one reads it again", async () => {
  const { gateway, connection } = await openGateway();
  const runtime = await openRuntime();
  const sessionIds: string[] = [];
  for (let count = 1; count <= 6; count++) {
    gateway.answer({ text: `Answer ${count}` });
    const { sessionId, turn } = await runtime.start({ connection, tools: [], prompt: `Task ${count}` });
    await turn;
    sessionIds.push(sessionId);
  }
  const [oldest = "", next = ""] = sessionIds;
  // What only the file holds shows where the history comes from.
  const entry = { kind: "message", message: { role: "user", content: "From the file" } };
  const appendEntry = (id: string) => appendFile(logOf(runtime.dataFolder, id), `${JSON.stringify(entry)}\n`);
  await Promise.all([appendEntry(oldest), appendEntry(next)]);
  const goOn = async (sessionId: string) => {
    gateway.answer({ text: "Yes." });
    await runtime.send({ sessionId, prompt: "Still there?" });
    return contentsOf(gateway);
  };
  // Of the six sessions five stay in memory. Task 2 is the oldest of those, so the line added to
  // its file goes unseen; Task 1 was let go and is read again with that line.
  expect(await goOn(next)).toEqual(["Task 2", "Answer 2", "Still there?"]);
  expect(await goOn(oldest)).toEqual(["Task 1", "Answer 1", "From the file", "Still there?"]);
  expect(await goOn(oldest)).toHaveLength(6);

  // Going on with sessions 2 and 1 made session 3 the least recently used, so it was the next to
  // leave memory.
  const [, , released = ""] = sessionIds;
  expect(await runtime.canContinue(released)).toBe(true);
  await rm(join(runtime.dataFolder, "sessions"), { recursive: true });
  // The method is passed unbound, so it must work without `this`.
  expect(await Promise.all([released, oldest].map(runtime.canContinue))).toEqual([false, true]);
});

test("a session whose file was deleted while the program runs is stored again, whole", async () => {
  const { connection } = await openGateway({ text: "One." }, { text: "Two." });
  const runtime = await openRuntime();
  const { sessionId, turn } = await runtime.start({ connection, tools: [], prompt: "1" });
  await turn;
  await rm(join(runtime.dataFolder, "sessions"), { recursive: true });
  // The write finds its file gone and starts anew with a compacted entry, followed by what is
  // still waiting. If only "2" waits out of three messages, the compacted entry takes the first
  // two, so none is stored twice.
  await runtime.send({ sessionId, prompt: "2" });
  const next = await openRuntime({ dataFolder: runtime.dataFolder });
  const stored = await next.readLiveMessages(sessionId);
  expect(stored?.map(textOf)).toEqual(["1", "One.", "2", "Two."]);
});
