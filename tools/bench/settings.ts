import type { Page } from "playwright-core";
import { Application } from "../../tests/support/application.ts";
import type { Measurement } from "../bench.ts";
import { Gateway } from "../gateway/gateway.ts";
import { median } from "./support/median.ts";

const rounds = 15;
/** One frame, and what a clock that ticks once a frame may add. */
const frameMs = 17.5;
const pauseMs = 150;
/** Between two keys of somebody who types fast. */
const typingPauseMs = 80;

/** Opens the settings and searches them, again and again. */
export async function measure(): Promise<readonly Measurement[]> {
  const gateway = await Gateway.open();
  const application = await Application.start([]);
  try {
    const { page } = application;
    const { url: gatewayUrl, key: apiKey } = gateway;
    await page.evaluate((given) => window.orvane.saveConnection(given), { gatewayUrl, apiKey });
    await page.reload();
    await page.getByRole("button", { name: /^Account menu/ }).focus();
    const openings: number[] = [];
    const answers: number[] = [];
    const narrowings: number[] = [];
    const widenings: number[] = [];
    for (let round = 0; round < rounds; round++) {
      openings.push(await timeOfKey(page, "Control+,", "[role=dialog]"));
      // Nobody types before the dialog has been painted.
      await page.evaluate("new Promise((resolve) => requestIdleCallback(resolve)).then(() => undefined)");
      // Nearly every row holds the letter.
      answers.push(await timeOfKey(page, "e", "[role=dialog] section h3"));
      await page.waitForTimeout(typingPauseMs);
      narrowings.push(await timeOfKey(page, "n", "[role=dialog] input[value=en]"));
      await page.waitForTimeout(typingPauseMs);
      widenings.push(await timeOfKey(page, "Backspace", "[role=dialog] input[value=e]"));
      await page.keyboard.press("Escape");
      await page.keyboard.press("Escape");
      // The same command so soon again would count as the same press.
      await page.waitForTimeout(pauseMs);
    }
    return [
      { name: "opening the settings", unit: "ms", ours: median(openings), goal: 100 },
      { name: "an answer of their search", unit: "ms", ours: median(answers), goal: frameMs },
      { name: "its answer to a further letter", unit: "ms", ours: median(narrowings), goal: frameMs },
      { name: "its answer to a letter taken back", unit: "ms", ours: median(widenings), goal: frameMs },
    ];
  } finally {
    await application.close();
    await gateway.close();
  }
}

/** From the key press to the frame in which the element is there. */
async function timeOfKey(page: Page, key: string, element: string): Promise<number> {
  await page.evaluate(`window.shown = new Promise((resolve) => {
    const look = (start) => requestAnimationFrame(() => {
      if (document.querySelector("${element}")) resolve(performance.now() - start);
      else look(start);
    });
    const onKey = (event) => {
      if (event.key === "Control") return;
      removeEventListener("keydown", onKey, true);
      look(event.timeStamp);
    };
    addEventListener("keydown", onKey, true);
  }); undefined`);
  await page.keyboard.press(key);
  return page.evaluate("window.shown");
}
