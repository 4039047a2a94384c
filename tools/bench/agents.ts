import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import type { Page } from "playwright-core";
import { Application } from "../../tests/support/application.ts";
import { waitFor } from "../../tests/support/wait-for.ts";
import type { Measurement } from "../bench.ts";
import { Gateway } from "../gateway/gateway.ts";
import type { ChatRequest, Reply } from "../gateway/reply.ts";
import { median } from "./support/median.ts";

const answers = 19;
const streams = 10;
const streamingMs = 8_000;
/** Pushes are batched for 50 ms, and painting takes one more frame. */
const toScreenMs = 50 + 17;

/** Ignores SIGTERM, and has a child that escapes into a session of its own. */
const stubborn =
  "trap '' TERM; (setsid sh -c \"trap '' TERM; echo up > up; while :; do sleep 1; done\" &); sleep 60";

/** The responsiveness of the window and the main process while agents work. */
export async function measure(): Promise<readonly Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "blocks-"));
  const file = join(folder, "longest");
  const monitor = pathToFileURL(join(import.meta.dirname, "support/longest-block.mjs"));
  monitor.searchParams.set("file", file);
  const gateway = await Gateway.open({ respond });
  const application = await Application.start([`--import=${monitor}`]);
  try {
    const { page } = application;
    const { url: gatewayUrl, key: apiKey } = gateway;
    await page.evaluate((given) => window.orvane.saveConnection(given), { gatewayUrl, apiKey });
    await page.evaluate(() => window.orvane.setPreferences({ allowSubagents: true }));
    await page.reload();

    const arrival = median(await arrivalTimes(page));
    const stop = await stopTime(page, "Resist");
    const delegatedStop = await stopTime(page, "Delegate");
    for (let index = 0; index < streams; index++) await start(page, `Write ${index}`);
    // Starting a task spawns programs, which is not measured here.
    await wait(3_000);
    process.kill(application.processId, "SIGUSR2");
    await wait(streamingMs);
    const longest = Number(await readFile(file, "utf8"));
    return [
      { name: "text from the gateway to the screen", unit: "ms", ours: arrival, goal: toScreenMs },
      { name: "Stop, with a command that resists", unit: "ms", ours: stop, goal: 1_000 },
      { name: "Stop, with a sub-agent that runs it", unit: "ms", ours: delegatedStop, goal: 1_000 },
      { name: "longest block while ten tasks write", unit: "ms", ours: longest, goal: 30 },
    ];
  } finally {
    await application.close();
    await gateway.close();
    await rm(folder, { recursive: true });
  }
}

const words = Array.from({ length: 9_000 }, (_, word) => (word % 40 ? `word${word} ` : "\n\n")).join("");

/** Single-character markers, because longer text is revealed gradually: ①, ②, … */
const signOf = (number: number) => String.fromCodePoint(0x2460 + number);
let lastSignAt = 0;

async function respond({ messages }: ChatRequest): Promise<Reply> {
  const asked = String(messages.findLast(({ role }) => role === "user")?.content);
  const number = /^Say (\d+)/.exec(asked)?.[1];
  if (number !== undefined) {
    // Simulates the model's latency, during which the application prepares the rest of the run.
    await wait(700);
    lastSignAt = Date.now();
    // The end of a run brings work of its own.
    return { text: `${signOf(Number(number))} and so on`, breakAfter: 1, breakBy: "silence" };
  }
  // In full access the mode's text stands before the message.
  if (/^Write \d+$/m.test(asked)) return { text: words, pieceMs: 15 };
  if (/^Delegate$/m.test(asked)) {
    return { toolCalls: [{ name: "spawn_agent", input: { systemPrompt: "", task: "Resist" } }] };
  }
  return { toolCalls: [{ name: "run_commands", input: { commands: [stubborn] } }] };
}

const start = (page: Page, prompt: string) =>
  page.evaluate(async (text) => {
    const answer = await window.orvane.startThread({
      projectPath: "",
      noFolder: true,
      modelId: "auto",
      mode: "full",
      effort: "auto",
      prompt: text,
      budgetUsd: null,
    });
    return answer.ok ? answer.threadId : "";
  }, prompt);

/** The time from the gateway sending a marker to the frame that shows it. */
async function arrivalTimes(page: Page): Promise<readonly number[]> {
  const times: number[] = [];
  for (let index = 0; index <= answers; index++) {
    const shown = page.evaluate<number>(`new Promise((resolve) => {
      const look = () => requestAnimationFrame(() =>
        document.querySelector("main").textContent.includes("${signOf(index)}") ? resolve(Date.now()) : look());
      look();
    })`);
    await page.getByRole("textbox").last().click();
    await page.keyboard.type(`Say ${index}`);
    await page.keyboard.press("Enter");
    times.push((await shown) - lastSignAt);
    await page.evaluate(async () => {
      for (const { id } of await window.orvane.listThreads()) await window.orvane.stopThread(id);
    });
  }
  // The first one also opens the task.
  return times.slice(1);
}

async function stopTime(page: Page, prompt: string): Promise<number> {
  const threadId = await start(page, prompt);
  const cwd = await page.evaluate(async (id) => (await window.orvane.getThread(id))?.summary.cwd, threadId);
  await waitFor("the command", () => readFile(join(cwd ?? "", "up"), "utf8").catch(() => undefined));
  const startedAt = performance.now();
  await page.evaluate((id) => window.orvane.stopThread(id), threadId);
  return performance.now() - startedAt;
}
