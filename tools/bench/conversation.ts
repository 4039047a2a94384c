/*
 * Measures how a window copes with threads of 3,000 items: how soon they open, and how steady its
 * frames are while an answer streams in. Generated thread files are put into the data folder while
 * the application is down, and the restart picks them up. The openings are timed first, because
 * the message sent afterwards starts a long stream that would slow them. That message goes to the
 * thread opened last, which is the final wordy one.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { Application } from "../../tests/support/application.ts";
import type { Measurement } from "../bench.ts";
import { Gateway } from "../gateway/gateway.ts";
import { frameTime } from "./support/frame-time.ts";
import { median } from "./support/median.ts";

/**
 * Ten items a turn make 3,000.
 */
const turns = 300;
const openingMs = 300;
/**
 * Also the number of wordy threads that are written, so that every round finds one not opened
 * before.
 */
const openings = 7;

/** A conversation of 3,000 items whose last answer comes in 200 pieces a second. */
export async function measure(): Promise<readonly Measurement[]> {
  const text = Array.from({ length: 400 }, (_, part) => paragraphs(part)).join("\n\n");
  const gateway = await Gateway.open({ respond: () => ({ text, pieceMs: 5 }) });
  const application = await Application.start([]);
  try {
    const { url: gatewayUrl, key: apiKey } = gateway;
    await application.page.evaluate((given) => window.orvane.saveConnection(given), { gatewayUrl, apiKey });
    // With the application down, it cannot write to the data folder while the threads are put
    // there.
    await application.kill();
    await writeThreads(application.dataFolder);
    await application.restart();

    const { page } = application;
    // The same thread is opened in all seven rounds, so the median mostly reflects returning to
    // it. The next line takes a new thread each round.
    const opening = median(await openingTimes(page, () => "long"));
    const firstOpening = median(await openingTimes(page, wordy));
    await page.getByRole("textbox", { name: "Message", exact: true }).click();
    await page.keyboard.type("Go on");
    await page.keyboard.press("Enter");
    await page.getByText("Paragraph 3 ").last().waitFor();
    // 90 characters at 40 ms each keep the typing going for about 3.6 seconds.
    const write = () =>
      page.keyboard.type("The quick brown fox jumps over the lazy dog. ".repeat(2), { delay: 40 });
    const scroll = async () => {
      await page.getByRole("article").last().hover();
      // 150 steps up and 100 down, of 160 pixels each: up to 24,000 pixels into older items, then
      // 16,000 back.
      for (let step = 0; step < 250; step++) {
        await page.mouse.wheel(0, step < 150 ? -160 : 160);
        await page.waitForTimeout(16);
      }
    };
    return [
      { name: "opening a task of 3,000 items", unit: "ms", ours: opening, goal: openingMs },
      {
        name: "the same for the first time, with 10 MB of outputs",
        unit: "ms",
        ours: firstOpening,
        goal: openingMs,
      },
      await frameTime(page, "writing below an answer that streams in", write),
      await frameTime(page, "scrolling through it", scroll),
    ];
  } finally {
    await application.close();
    await gateway.close();
  }
}

/**
 * Serves both the streamed answer and the last answer of each stored turn, so both have a heading,
 * inline marks, a list and a code block to render.
 */
const paragraphs = (part: number) =>
  [
    `## Part ${part}`,
    `Paragraph ${part} has **strong** words, \`code\` and [a link](https://example.org/${part}).`,
    "- one\n- two\n- three",
    "```ts\nexport const sum = (a: number, b: number) => a + b;\n```",
  ].join("\n\n");

/** Each is opened once, because the window keeps what it has shown. */
const wordy = (round: number) => `wordy-${round}`;

async function writeThreads(dataFolder: string): Promise<void> {
  const folder = join(dataFolder, "threads");
  const work = join(dataFolder, "work");
  await Promise.all([folder, work].map((path) => mkdir(path, { recursive: true })));
  const names = ["short", "long", ...Array.from({ length: openings }, (_, round) => wordy(round))];
  for (const name of names) {
    // The short thread has one turn, numbered 0, which is the turn that openingTimes waits for
    // when it returns there.
    const count = name === "short" ? 1 : turns;
    await writeFile(join(folder, `${name}.json`), JSON.stringify(thread(name, work, count)));
  }
}

/**
 * The title matters: open finds the thread's button by the text "The long one" or "The wordy-3
 * one".
 */
function thread(name: string, cwd: string, count: number) {
  const at = Date.now();
  return {
    summary: {
      id: name,
      title: `The ${name} one`,
      projectPath: "",
      cwd,
      noFolder: true,
      modelId: "auto",
      budgetUsd: null,
      updatedAt: at,
      stats: { createdAt: at, workMs: 0, runs: 1, costUsd: 0, inputTokens: 0, outputTokens: 0, log: [] },
    },
    items: Array.from({ length: count }, (_, turn) => turnItems(name, turn, at)).flat(),
    usage: { inputTokens: 0, outputTokens: 0, cacheReadTokens: 0, estimatedCost: 0 },
    plan: [],
    running: false,
  };
}

/** Ten items, as a task has them. */
function turnItems(name: string, turn: number, at: number) {
  // The name and the turn keep ids apart across threads and turns, as in "wordy-3-12-read".
  const id = (part: string) => `${name}-${turn}-${part}`;
  // A wordy output has 440 lines of 15 characters, or 6,600. Five tools a turn and 300 turns bring
  // a wordy thread to 9.9 million characters, the 10 MB of the row's name.
  const tool = (part: string, toolName: string, input: object) => ({
    kind: "tool",
    id: id(part),
    toolName,
    input,
    status: "done",
    output: "line of output\n".repeat(name.startsWith("wordy") ? 440 : 40),
    durationMs: 300,
  });
  const answer = (part: string, text: string) => ({
    kind: "assistant",
    id: id(part),
    text,
    streaming: false,
    at,
  });
  // The last item closes with the sentence that open looks for. It names both turn and thread, so
  // text left from another thread cannot pass for it.
  return [
    { kind: "user", id: id("user"), text: `Question ${turn} of the ${name} one`, at, endedAt: at + 60_000 },
    { kind: "reasoning", id: id("thought"), text: "Let me think about it. ".repeat(20) },
    answer("first", "I'll look at the code."),
    tool("read", "read_files", { paths: ["src/a.ts", "src/b.ts"] }),
    tool("search", "search_codebase", { query: "total" }),
    tool("edit", "apply_patch", {
      input: "*** Begin Patch\n*** Update File: src/a.ts\n@@\n-a\n+b\n*** End Patch",
    }),
    answer("second", "Now the tests."),
    tool("test", "run_commands", { commands: ["npm test"] }),
    tool("again", "run_commands", { commands: ["npm test -- --all"] }),
    answer("answer", `${paragraphs(turn)}\n\nAnswer ${turn} of the ${name} one.`),
  ];
}

/** The time from the click to the frame that shows the last message. */
async function openingTimes(page: Page, nameOf: (round: number) => string): Promise<readonly number[]> {
  const times: number[] = [];
  for (let round = 0; round < openings; round++) {
    // Going to the short thread first makes every timed opening a real change of thread, even when
    // the same one is opened again.
    await open(page, "short", 0);
    // The last one's outputs may still be coming.
    await page.waitForTimeout(1_000);
    // Turns count from 0, so the last of 300 is 299.
    times.push(await open(page, nameOf(round), turns - 1));
  }
  return times;
}

async function open(page: Page, name: string, lastTurn: number): Promise<number> {
  const task = page.getByRole("button", { name: `The ${name} one` }).first();
  await task.waitFor();
  // Not awaited yet: the listener has to be in the page before the click below, and the promise
  // resolves only after it. The clock starts at the click's own timeStamp, which leaves out the
  // driver's delay. Once the text is found, one more frame is awaited, because the callback that
  // finds it runs before that frame is painted.
  const shown = page.evaluate<number>(`new Promise((resolve) => {
    const look = (start) => requestAnimationFrame(() => {
      const isShown = document.querySelector("main").textContent.includes("Answer ${lastTurn} of the ${name} one.");
      if (isShown) requestAnimationFrame(() => resolve(performance.now() - start));
      else look(start);
    });
    addEventListener("click", (event) => look(event.timeStamp), { capture: true, once: true });
  })`);
  await task.click();
  return shown;
}
