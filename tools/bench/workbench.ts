/*
 * Measures the main window under load: frame times while writing, scrolling and dragging a tab,
 * and the time from a click to a task's content. Tasks are seeded first, then the tabs are
 * restored through a reload, and only then are the streams and the frame counter started in the
 * page. The measurements run one after another on that page while the gateway sends its long
 * answers.
 */
import type { Locator, Page } from "playwright-core";
import { Application } from "../../tests/support/application.ts";
import type { Measurement } from "../bench.ts";
import { Gateway } from "../gateway/gateway.ts";
import { median } from "./support/median.ts";
import { seedTasks } from "./support/seed-tasks.ts";

const tabCount = 30;
const streamCount = 10;
/** The frame budget at 60 frames a second, plus tolerance for a busy machine's clock. */
const frameMs = 17.5;
const clickMs = 100;
/**
 * An odd number, so the median is a time that was really measured.
 */
const clickCount = 9;

/** A thousand tasks in the sidebar, thirty tabs, and ten agents that write at the same time. */
export async function measure(): Promise<readonly Measurement[]> {
  // Words 0, 40, 80 and so on become blank lines, which gives 225 paragraphs of 39 words.
  const text = Array.from({ length: 9_000 }, (_, word) => (word % 40 ? `word${word} ` : "\n\n")).join("");
  const gateway = await Gateway.open({ respond: () => ({ text, pieceMs: 20 }) });
  const application = await Application.start([]);
  try {
    const { url: gatewayUrl, key: apiKey } = gateway;
    await application.page.evaluate((given) => window.orvane.saveConnection(given), { gatewayUrl, apiKey });
    await seedTasks(application, { tasks: 1_000, projects: 5 });
    const { page } = application;
    await openTabs(page);
    await startStreams(page);

    const write = () =>
      page.keyboard.type("The quick brown fox jumps over the lazy dog. ".repeat(2), { delay: 40 });
    // Elements are looked up beforehand: the page does that, and it takes as long as several frames.
    const task = await middleOf(page.getByRole("button", { name: /^Task \d+/ }).first());
    // The third tab is the active one. These are fixed points on the screen, so each drag takes
    // whichever tab is there at that time.
    const [from, to] = [
      await middleOf(page.getByRole("main").getByRole("tab").nth(2)),
      await middleOf(page.getByRole("main").getByRole("tab").nth(5)),
    ];
    const scroll = async () => {
      // The wheel scrolls what is under the mouse, so it has to be over the list first.
      await page.mouse.move(...task);
      for (let step = 0; step < 100; step++) {
        await page.mouse.wheel(0, 90);
        await page.waitForTimeout(16);
      }
    };
    const drag = async () => {
      for (let round = 0; round < 4; round++) {
        await page.mouse.move(...from);
        await page.mouse.down();
        // The move is split into 30 steps, so the page handles a drag in progress and not a single
        // jump.
        await page.mouse.move(...to, { steps: 30 });
        await page.mouse.up();
      }
    };
    // Has to follow the reload in openTabs, which would wipe the counter. frameCount is undefined
    // until the next frame; the click below gives it time.
    await page.evaluate(countFrames);
    await page.getByRole("textbox").last().click();
    // The entries are measured in this order. Writing comes first, while the text box still has
    // the focus from the click.
    return [
      await frameTime(page, "writing", write),
      await frameTime(page, "scrolling the tasks", scroll),
      await frameTime(page, "dragging a tab", drag),
      { name: "from a click to the task", unit: "ms", ours: median(await clickTimes(page)), goal: clickMs },
    ];
  } finally {
    // Runs after a failure too, so that neither the application nor the gateway is left behind.
    await application.close();
    await gateway.close();
  }
}

async function middleOf(element: Locator): Promise<[x: number, y: number]> {
  // An element without a box gives the point 0, 0. Otherwise a box at x 10 that is 100 wide gives
  // x 60.
  const { x, y, width, height } = (await element.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  return [x + width / 2, y + height / 2];
}

async function openTabs(page: Page): Promise<void> {
  await page
    .getByRole("button", { name: /^Task \d+/ })
    .first()
    .waitFor();
  // The function runs in the page and can't see this module's constants, so the count is passed
  // in. It makes tabs for seeded-1 to seeded-30 with seeded-3 active; task 0 gets none.
  await page.evaluate((count) => {
    const tabs = Array.from({ length: count }, (_, index) => {
      const threadId = `seeded-${index + 1}`;
      return { key: `thread:${threadId}`, kind: "thread", threadId };
    });
    localStorage.setItem("orvane.sidebar.showAll", "1");
    localStorage.setItem("orvane.tabs.v2", JSON.stringify({ tabs, active: tabs[2]?.key }));
  }, tabCount);
  // The page has to load anew to pick up the stored tabs. The wait for the last tab below shows
  // that all of them are back.
  await page.reload();
  await page
    .getByRole("main")
    .getByRole("tab")
    .nth(tabCount - 1)
    .waitFor();
}

const startStreams = (page: Page) =>
  page.evaluate(async (count) => {
    for (let index = 0; index < count; index++) {
      await window.orvane.startThread({
        projectPath: "",
        noFolder: true,
        modelId: "auto",
        mode: "ask",
        effort: "auto",
        prompt: `Write ${index}`,
        budgetUsd: null,
      });
    }
  }, streamCount);

/**
 * To be run once per load of the page: a second run would add a second loop, and every frame would
 * count twice.
 */
const countFrames = `{
  const count = () => requestAnimationFrame(() => { window.frameCount = (window.frameCount ?? 0) + 1; count(); });
  count();
}`;

/** How long a frame takes on average while something is done. */
async function frameTime(page: Page, name: string, act: () => Promise<unknown>): Promise<Measurement> {
  // Count and clock are read in one call, so they belong to the same moment. For example, 3,600 ms
  // with 216 frames gives 16.7 ms, while 200 frames give 18 ms and miss the goal.
  const read = () => page.evaluate<[frames: number, at: number]>("[window.frameCount, performance.now()]");
  const [framesBefore, start] = await read();
  await act();
  const [frames, end] = await read();
  return {
    name: `a frame while ${name}`,
    unit: "ms",
    ours: (end - start) / (frames - framesBefore),
    goal: frameMs,
  };
}

/** The time from the click to the frame that shows the task's last message. */
async function clickTimes(page: Page): Promise<readonly number[]> {
  const times: number[] = [];
  // With three digits a number is in one title only; every ninth task is in the archive.
  for (let number = 100; times.length < clickCount; number++) {
    // Skips 108, so the nine tasks are 100 to 107 and 109. None of them is among the restored
    // tabs.
    if (number % 9 === 0) continue;
    await page.getByRole("button", { name: "Search tasks" }).click();
    await page.getByRole("textbox", { name: "Search tasks" }).fill(`task ${number}`);
    // Not awaited yet, as it resolves only after the click below. It has to come after the click
    // on the search button, because the listener takes just the next click, whichever it is. Once
    // the text is found, one more frame passes before the time is taken, and the clock starts at
    // the click event's own time stamp.
    const shown = page.evaluate<number>(`new Promise((resolve) => {
      const look = (start) => {
        const isShown = document.querySelector("main").textContent.includes("Task ${number}, step 19");
        requestAnimationFrame(() => isShown ? resolve(performance.now() - start) : look(start));
      };
      addEventListener("click", (event) => look(event.timeStamp), { capture: true, once: true });
    })`);
    await page
      .getByRole("button", { name: `Task ${number} to` })
      .first()
      .click();
    times.push(await shown);
    await page.getByRole("button", { name: "Search tasks" }).click();
  }
  return times;
}
