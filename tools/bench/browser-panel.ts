/*
 * Puts the browser panel and a bare screencast of the same page through one script of clicks and
 * scrolling. The panel goes first, because the size of its canvas becomes the viewport of the
 * reference. Each side gives measureViewer a page, the place of the shown site within it and a way
 * to read its frame times, and gets back a median click delay and a mean time per frame.
 */
import { setTimeout as wait } from "node:timers/promises";
import type { Page } from "playwright-core";
import type { Size } from "../../src/desktop/web-pages.ts";
import { startDriving } from "../../tests/support/driving.ts";
import { openWebSite } from "../../tests/support/web-site.ts";
import type { Measurement } from "../bench.ts";
import { launchReference, longWebPage } from "./support/long-web-page.ts";
import { median } from "./support/median.ts";

const clicks = 21;
const scrollingMs = 4_000;
/**
 * Relative to the viewer's origin, so that the same spot of the site is pressed in the panel and
 * in the reference.
 */
const heading = { x: 300, y: 35 };

/** Whatever shows the page, and the times of the frames that it has got so far, in epoch milliseconds. */
interface Viewer {
  readonly page: Page;
  readonly origin: { readonly x: number; readonly y: number };
  frameTimes(): Promise<readonly number[]>;
}

/** The browser panel, against a bare screencast of the same page that is not even drawn. */
export async function measure(): Promise<readonly Measurement[]> {
  const site = await openWebSite();
  const url = site.add(longWebPage);
  const { size, ...ours } = await measurePanel(url);
  const reference = await measureScreencast(url, size);
  site.close();
  return [
    {
      name: "browser panel: click to drawn frame",
      unit: "ms",
      ours: ours.clickMs,
      reference: reference.clickMs,
      goal: 2,
    },
    // Nine tenths of its frames.
    {
      name: "browser panel: a frame while scrolling",
      unit: "ms",
      ours: ours.frameMs,
      reference: reference.frameMs,
      goal: 1.11,
    },
  ];
}

async function measurePanel(url: string) {
  // The application closes when this function ends, so the frame times have to be read before the
  // return completes, as the await in the last line ensures.
  await using driving = await startDriving();
  const { page } = driving.application;
  const connection = { gatewayUrl: driving.gateway.url, apiKey: driving.gateway.key };
  await page.evaluate((given) => window.orvane.saveConnection(given), connection);
  await page.reload();
  await page.getByRole("button", { name: "Show detail panel" }).click();
  await page.getByRole("tab", { name: "Browser" }).click();
  await page.evaluate((address) => window.orvane.browserNewTab(address), url);
  const canvas = page.locator("shell-web-view canvas");
  const box = await canvas.evaluate((element) => element.getBoundingClientRect().toJSON() as DOMRect);
  // The array stays in the page and keeps growing behind the handle. Each jsonValue call copies
  // what it holds at that moment.
  const times = await canvas.evaluateHandle((element) => {
    const drawn: number[] = [];
    // The view sets the canvas's size with each frame that it draws.
    const note = () => drawn.push(performance.timeOrigin + performance.now());
    // Setting the width reports a change even when the value stays the same, so frames of equal
    // size are noted too.
    new MutationObserver(note).observe(element, { attributeFilter: ["width"] });
    return drawn;
  });
  // A canvas box can have fractions of a pixel, but a viewport takes whole ones.
  const size = { width: Math.round(box.width), height: Math.round(box.height) };
  return { size, ...(await measureViewer({ page, origin: box, frameTimes: () => times.jsonValue() })) };
}

async function measureScreencast(url: string, viewport: Size) {
  const browser = await launchReference();
  const page = await browser.newPage({ viewport });
  await page.goto(url);
  const session = await page.context().newCDPSession(page);
  const times: number[] = [];
  // A frame counts when it arrives here. Each one must be acknowledged, or the browser soon stops
  // sending more.
  session.on("Page.screencastFrame", ({ sessionId }) => {
    times.push(now());
    // The last acknowledgements meet a browser that has closed.
    void Promise.allSettled([session.send("Page.screencastFrameAck", { sessionId })]);
  });
  await session.send("Page.startScreencast", { format: "jpeg", quality: 80 });
  const result = await measureViewer({ page, origin: { x: 0, y: 0 }, frameTimes: async () => times });
  await browser.close();
  return result;
}

async function measureViewer({ page, origin, frameTimes }: Viewer) {
  await page.mouse.move(origin.x + heading.x, origin.y + heading.y);
  // Frames from loading and from the mouse's move should be over before the first press.
  await wait(2_000);
  const pressTimes: number[] = [];
  for (let click = 0; click < clicks; click++) {
    pressTimes.push(now());
    await page.mouse.down();
    await wait(250);
    await page.mouse.up();
    await wait(350);
  }
  // The half second after the key keeps the start of the movement out of the counted span.
  await page.keyboard.press("a");
  await wait(500);
  const began = now();
  await wait(scrollingMs);
  const frames = await frameTimes();
  // The first frame after the press counts: a press at 1,000 with frames at 990, 1,012 and 1,030
  // gives 12 ms. A press that no frame follows gives NaN.
  const delays = pressTimes.map((pressed) => (frames.find((time) => time > pressed) ?? Number.NaN) - pressed);
  const scrolled = frames.filter((time) => time >= began && time < began + scrollingMs);
  // 200 frames within the 4,000 ms make 20 ms for each.
  return { clickMs: median(delays), frameMs: scrollingMs / scrolled.length };
}

/**
 * Epoch time lets presses noted in this process be compared with frames noted in the page, whose
 * performance.now() starts from another origin.
 */
const now = () => performance.timeOrigin + performance.now();
