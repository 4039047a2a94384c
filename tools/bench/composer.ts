/*
 * Puts messages of thousands of lines through the composer: one of 3,000 lines is sent and then
 * opened for editing, and one of 5,000 lines stays in the box while keys are typed into it. Both
 * go in through the clipboard and real key presses.
 */
import type { Page } from "playwright-core";
import { createProject } from "../../tests/support/create-project.ts";
import { startDriving } from "../../tests/support/driving.ts";
import { showProject } from "../../tests/support/show-project.ts";
import type { Measurement } from "../bench.ts";
import { median } from "./support/median.ts";
import { windowBlocks } from "./support/window-blocks.ts";

/**
 * Each line mentions the file that the project is created with, so the text is full of mentions
 * and not just long.
 */
const lines = (count: number) =>
  Array.from({ length: count }, (_, line) => `line ${line} of @src/a.ts and its log`).join("\n");

/** Messages that hold a whole log. */
export async function measure(): Promise<readonly Measurement[]> {
  await using driving = await startDriving({ respond: () => ({ text: "Done." }) });
  const { application, gateway, folder } = driving;
  const { page } = application;
  await createProject(folder, { "src/a.ts": "one\n" });
  await page.evaluate((given) => window.orvane.saveConnection(given), {
    gatewayUrl: gateway.url,
    apiKey: gateway.key,
  });
  await showProject(application, folder);
  const paste = async (text: string) => {
    await page.getByRole("textbox", { name: "Message", exact: true }).click();
    // Selecting everything makes the paste replace what the box holds. The length check below
    // would otherwise never match.
    await page.keyboard.press("Control+a");
    await page.evaluate((given) => navigator.clipboard.writeText(given), text);
    await page.keyboard.press("Control+v");
    await page.waitForFunction(
      (length) => (document.activeElement as HTMLTextAreaElement).value.length === length,
      text.length,
    );
  };

  await paste(lines(3_000));
  await page.keyboard.press("Enter");
  await page.getByText("Done.", { exact: true }).waitFor();
  await page.getByText("line 0 of").last().hover();
  const editing = await windowBlocks(page, async () => {
    await page.getByRole("button", { name: "Edit message" }).click();
    // This second is part of the measured span, so that work which follows the click counts too.
    await page.waitForTimeout(1_000);
  });
  await paste(lines(5_000));
  return [
    {
      name: "longest block: editing a message of 3,000 lines",
      unit: "ms",
      ours: editing.longestMs,
      goal: 100,
    },
    {
      name: "key to character in a message of 5,000 lines",
      unit: "ms",
      ours: median(await keyToFrame(page)),
      goal: 34,
    },
  ];
}

/** From each key to the end of the frame that shows its character. */
async function keyToFrame(page: Page): Promise<readonly number[]> {
  // A timeout set in an animation frame callback runs after that frame's rendering work, so the
  // time includes layout and painting. The event's timeStamp and performance.now() share an origin
  // and can be subtracted.
  await page.evaluate(`window.keyTimes = [];
    addEventListener("keydown", ({ timeStamp }) =>
      requestAnimationFrame(() => setTimeout(() => keyTimes.push(performance.now() - timeStamp))), true)`);
  // Eleven keys, 100 ms apart, so that one key's work can end before the next.
  await page.keyboard.type("hello world", { delay: 100 });
  return page.evaluate<number[]>("keyTimes");
}
