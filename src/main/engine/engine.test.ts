/*
 * Runs whole engines against a test gateway with prepared replies. Each test starts a task, waits
 * until it is idle and only then looks at the thread, the project, the gateway's requests or the
 * heap. Together they cover a run with tools, a restart on the same user data, and what stays in
 * memory after a task.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { setFlagsFromString } from "node:v8";
import { runInNewContext } from "node:vm";
import { expect, test } from "vitest";
import { linesOf, openTestEngine } from "./testing/open-test-engine.ts";

const patch = `*** Begin Patch
*** Update File: a.txt
@@
-one
+two
*** End Patch`;

test("a message reaches the model, whose work shows in the thread and in the project", async () => {
  const { engine, gateway, project, request, idle, outcomes, notices } = await openTestEngine({
    replies: [
      {
        reasoning: "First I look.",
        text: "Let me see.",
        toolCalls: [{ name: "read_files", input: { paths: ["a.txt"] } }],
      },
      { toolCalls: [{ name: "apply_patch", input: { input: patch } }] },
      { text: "It says two now." },
    ],
  });
  const threadId = await engine.startThread(request());
  const thread = await idle(threadId);
  expect(linesOf(thread)).toEqual([
    "user Do it",
    "reasoning First I look.",
    "assistant Let me see.",
    "tool read_files done",
    "tool apply_patch done",
    "assistant It says two now.",
  ]);
  expect(await readFile(join(project, "a.txt"), "utf8")).toBe("two\n");
  // Three replies mean three requests: the first two call tools, whose results go back to the
  // model, and the third has only text, which ends the run.
  expect(thread.usage).toMatchObject({ requests: 3, unpricedRequests: 3 });
  expect(thread.summary.stats).toMatchObject({ runs: 1, requests: 3 });
  expect(outcomes).toMatchObject([{ threadId, outcome: "done", requests: 3 }]);
  expect(notices).toMatchObject([{ kind: "done", threadId }]);
  expect(gateway.chats).toHaveLength(3);
});

test("a task goes on after a restart", async () => {
  const first = await openTestEngine({ replies: [{ text: "Hello." }] });
  const threadId = await first.engine.startThread(first.request({ prompt: "Hi" }));
  await first.idle(threadId);
  // Has to finish before the second engine opens the same folder, since it writes everything to
  // the disk.
  await first.engine.dispose();

  const { userData } = first.settings;
  const second = await openTestEngine({ userData, gateway: first.gateway, replies: [{ text: "Bye." }] });
  await second.send(threadId, "Leave");
  const thread = await second.idle(threadId);
  expect(linesOf(thread)).toEqual([
    "user Hi",
    "assistant Hello.",
    "notice The task continues where it left off.",
    "user Leave",
    "assistant Bye.",
  ]);
  // Both engines share this gateway, so its last chat is the second engine's. It must carry the
  // earlier conversation too; only first lines are compared.
  const said = first.gateway.chats.at(-1)?.messages.map(({ content }) => String(content).split("\n")[0]);
  expect(said).toEqual(["Hi", "Hello.", "Leave"]);
});

test("nothing of what an idle task has sent stays in memory", async () => {
  setFlagsFromString("--expose_gc");
  // The flag adds gc to contexts created after it was set, so the function is taken from a new
  // one.
  const collectGarbage = runInNewContext("gc");
  const { engine, gateway, idle, request } = await openTestEngine();
  const work = async (image: string) => {
    gateway.answer({ text: "Done." });
    // V8 copies a short piece of a text, but only refers to a longer one.
    const modelId = "a-model-with-a-long-name";
    await idle(await engine.startThread(request({ modelId, images: [`data:image/png;base64,${image}`] })));
    // The gateway's own list of requests would otherwise keep the image alive and spoil the
    // measurement.
    gateway.requests.length = 0;
    collectGarbage();
    return process.memoryUsage().heapUsed;
  };
  const megabyte = 1024 ** 2;
  // A first task, so that what the engine loads once is already part of the baseline.
  const before = await work("");
  await work("A".repeat(20 * megabyte));
  // The histories of the latest tasks are kept.
  for (let count = 0; count < 5; count++) await work("");
  // Five small tasks from the loop and this sixth follow the large one. Its 20 million characters
  // take about 20 MB at one byte each, so even one copy still held would exceed the 10 MB allowed.
  expect((await work("")) - before).toBeLessThan(10 * megabyte);
});
