import { appendFile, readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { HistoryMessage } from "./history.ts";
import { never, openRuntime, signpost, tool } from "./testing/open-runtime.ts";
import { call, openGateway, say } from "./testing/scripted-gateway.ts";

const logOf = (dataFolder: string, sessionId: string) => join(dataFolder, "sessions", `${sessionId}.jsonl`);

test("after a crash in the middle of a tool call the conversation goes on", async () => {
  await using gateway = await openGateway(call(["work", {}], ["work", {}]), say("I see."));
  const { reached, reach } = signpost();
  const results = ["finished"];
  const work = tool("work", async () => {
    const result = results.shift();
    if (result) return result;
    reach();
    return never();
  });
  const crashed = await openRuntime();
  const { connection } = gateway;
  const { sessionId } = await crashed.start({ connection, tools: [work], prompt: "Go" });
  await reached;
  const log = logOf(crashed.dataFolder, sessionId);
  await appendFile(log, '{"kind":"message","message":{"role":"us');
  expect((await stat(log)).mode & 0o777).toBe(0o600);
  expect(await readFile(log, "utf8")).not.toContain(connection.apiKey);

  const next = await openRuntime({ dataFolder: crashed.dataFolder });
  const initialMessages = await next.readLiveMessages(sessionId);
  const { turn } = await next.start({ connection, tools: [work], initialMessages, prompt: "What happened?" });
  expect(await turn).toBe("done");
  const results2 = gateway.requests.at(-1)?.messages.filter((message) => message.role === "tool");
  expect(results2?.map((message) => message.content)).toEqual([
    "finished",
    expect.stringContaining("interrupted"),
  ]);
  expect(await next.readLiveMessages("../sessions/x")).toBeUndefined();
});

test("a step of a long conversation writes only what is new", async () => {
  const initialMessages = Array.from({ length: 3_000 }, (_, index): HistoryMessage => {
    return { role: index % 2 ? "assistant" : "user", content: `${index} ${"word ".repeat(200)}` };
  });
  await using gateway = await openGateway(say("One."), say("Two."));
  const runtime = await openRuntime();
  const { connection } = gateway;
  const { sessionId, turn } = await runtime.start({ connection, tools: [], initialMessages, prompt: "1" });
  await turn;
  const log = logOf(runtime.dataFolder, sessionId);
  const before = await readFile(log);
  await runtime.send({ sessionId, prompt: "2" });
  const after = await readFile(log);
  expect(after.subarray(0, before.length).equals(before)).toBe(true);
  expect(after.length - before.length).toBeLessThan(500);
  expect(before.length).toBeGreaterThan(3_000_000);
});

test("a session restored to an earlier run knows what was said before it, also what was compacted since", async () => {
  await using gateway = await openGateway(say("One."), say("Two."), say("Three."), say("Else."));
  const runtime = await openRuntime();
  let isLarge = false;
  const agent = {
    connection: { ...gateway.connection, contextTokens: 10 },
    tools: [],
    compact: () => (isLarge ? { messages: [{ role: "user", content: "Summary" } as const] } : undefined),
  };
  const { sessionId, turn } = await runtime.start({ ...agent, prompt: "1" });
  await turn;
  await runtime.send({ sessionId, prompt: "2", checkpoint: "snapshot-2" });
  isLarge = true;
  await runtime.send({ sessionId, prompt: "3" });
  expect(gateway.requests.at(-1)?.messages).toEqual([{ role: "user", content: "Summary" }]);

  const restored = await runtime.restore({ ...agent, sessionId, runCount: 2 });
  expect(restored.checkpoint).toBe("snapshot-2");
  isLarge = false;
  await runtime.send({ sessionId: restored.sessionId, prompt: "Else" });
  expect(gateway.requests.at(-1)?.messages.map((message) => message.content)).toEqual(["1", "One.", "Else"]);
  await expect(runtime.restore({ ...agent, sessionId, runCount: 9 })).rejects.toThrow("no run 9");
});
