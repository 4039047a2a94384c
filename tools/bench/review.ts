/*
 * Measures the review of changed files in two sizes. With 500 files it times the way from a reload
 * to a usable review, and the frames while scrolling. It then adds 5,500 files and looks for the
 * longest block while they are shown and scrolled. The steps build on each other: scrolling needs
 * the panel that the last timeToUsable opened, and the mouse where the last hover left it.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { createProject } from "../../tests/support/create-project.ts";
import { startDriving } from "../../tests/support/driving.ts";
import type { Measurement } from "../bench.ts";
import { frameTime } from "./support/frame-time.ts";
import { median } from "./support/median.ts";
import { windowBlocks } from "./support/window-blocks.ts";

const fileCount = 500;
/** As a formatter or a code generator leaves behind. */
const manyCount = 5_500;
const rounds = 5;

const source = (isChanged: boolean) =>
  Array.from({ length: 60 }, (_, line) =>
    isChanged && line % 20 === 10
      ? `export const value${line} = await recompute(${line}, { cached: false });\n`
      : `export const value${line} = compute(${line});\n`,
  ).join("");

/** The review of 500 files with three changes each. */
export async function measure(): Promise<readonly Measurement[]> {
  await using driving = await startDriving();
  const { application, gateway, folder } = driving;
  const { page } = application;
  // The remainder spreads the files over 25 folders of 20 each.
  const paths = Array.from({ length: fileCount }, (_, index) => `src/part-${index % 25}/module-${index}.ts`);
  await createProject(folder, Object.fromEntries(paths.map((path) => [path, source(false)])));
  // createProject has written the unchanged text, and overwriting it afterwards is what makes
  // these files pending.
  await Promise.all(paths.map((path) => writeFile(join(folder, path), source(true))));
  await application.pickFile(folder);
  await page.evaluate((given) => window.orvane.saveConnection(given).then(() => window.orvane.addProject()), {
    gatewayUrl: gateway.url,
    apiKey: gateway.key,
  });

  const times: number[] = [];
  for (let round = 0; round < rounds; round++) times.push(await timeToUsable(page));
  const scroll = async () => {
    // 200 turns of 120 pixels ask for 24,000 pixels in all. The pause is about one frame, so the
    // whole takes at least 3.2 seconds.
    for (let step = 0; step < 200; step++) {
      await page.mouse.wheel(0, 120);
      await page.waitForTimeout(16);
    }
  };
  // Wheel events go to whatever lies under the mouse, so it must rest on the review before
  // scrolling. Hovering also waits until the text is there.
  await page.getByText(`${fileCount} files pending`).hover();
  const scrolling = await frameTime(page, "scrolling the review", scroll);

  const manyPaths = Array.from(
    { length: manyCount },
    (_, index) => `new/part-${index % 50}/module-${index}.ts`,
  );
  // The pattern below expects 5,500 pending files and not 6,000, so the 500 earlier changes must
  // no longer be pending after this call.
  await createProject(folder, Object.fromEntries(manyPaths.map((path) => [path, "one\n"])));
  await Promise.all(manyPaths.map((path) => writeFile(join(folder, path), "two\n")));
  const opening = await windowBlocks(page, async () => {
    await page.getByRole("button", { name: "Refresh" }).click();
    // The optional character lets the number appear with or without a thousands separator.
    // Hovering inside the measured action extends it until the new count is shown.
    await page.getByText(/^5.?500 files pending/).hover();
  });
  const scrollingMany = await windowBlocks(page, scroll);
  return [
    { name: "review of 500 files: from the answer to usable", unit: "ms", ours: median(times), goal: 300 },
    scrolling,
    {
      name: `longest block: showing ${manyCount} changed files`,
      unit: "ms",
      ours: opening.longestMs,
      goal: 100,
    },
    {
      name: `longest block: scrolling ${manyCount} changed files`,
      unit: "ms",
      ours: scrollingMany.longestMs,
      goal: 100,
    },
  ];
}

/**
 * If the last frame without the button begins at 1,000 ms and the frame after its first one at
 * 1,230, the result is 230. The reload and the wait before that last frame do not count.
 */
async function timeToUsable(page: Page): Promise<number> {
  await page.reload();
  const open = page.getByRole("button", { name: "Show detail panel" });
  await open.waitFor();
  // The result is rendered as it arrives: this counts from the last frame without it to the one after its
  // first.
  const shown = page.evaluate<number>(`new Promise((resolve) => {
    let lastFrame = performance.now();
    const look = () => {
      if (document.querySelector('[aria-label="Accept this change"]')) {
        return requestAnimationFrame(() => resolve(performance.now() - lastFrame));
      }
      lastFrame = performance.now();
      requestAnimationFrame(look);
    };
    look();
  })`);
  // The watching above has been started but not awaited, because it can finish only after this
  // click. Clicking first could miss the last frame without the result.
  await open.click();
  return shown;
}
