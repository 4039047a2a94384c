/*
 * Compares the application's start-up time and idle memory with those of a nearly empty window of
 * the same browser. The application starts first, because the reference windows open on its
 * display and the screen is watched there. Each round then times one start of either side, and the
 * medians are returned. The application from the last round stays open and its memory is read
 * beside that of a fresh reference window.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import type { Page } from "playwright-core";
import { Application } from "../../tests/support/application.ts";
import type { Measurement } from "../bench.ts";
import { openEmptyWindow } from "./support/empty-window.ts";
import { median } from "./support/median.ts";
import { processMemory } from "./support/process-memory.ts";
import { watchScreen, windowShown } from "./support/window-shown.ts";

const rounds = 15;
/** Start-up work is over after this time. */
const settlingMs = 5_000;

/** Starts the application and an empty window alternately, on the same display. */
export async function measure(): Promise<readonly Measurement[]> {
  const profileFolder = await mkdtemp(join(tmpdir(), "empty-window-"));
  const application = await Application.start([]);
  const openReference = () => openEmptyWindow(profileFolder, application.displayName);
  // The first start makes the profile. It is not counted for either.
  await (await openReference()).close();

  using screen = await watchScreen(application.displayName);
  // The later moment counts: painted at 1,000 and mapped at 1,040 gives 1,040. mappedAt() is read
  // after the paint and tells the last mapping of whichever window, so no other window may open in
  // between.
  const usableAt = async (page: Page) => Math.max(await paintedAt(page), screen.mappedAt());
  const starts = [];
  for (let round = 0; round < rounds; round++) {
    await application.restart(() => windowShown(application.displayName, "Tavrino"));
    const ours = (await usableAt(application.page)) - application.startedAt;
    const empty = await openReference();
    starts.push({ ours, reference: (await usableAt(empty.page)) - empty.startedAt });
    // Chromium runs one instance per profile folder, so the next reference can only start once
    // this one has ended.
    await empty.close();
  }

  const empty = await openReference();
  await wait(settlingMs);
  const ourMemory = await processMemory(application.processId);
  const emptyMemory = await processMemory(empty.processId);
  await empty.close();
  await application.close();
  await rm(profileFolder, { recursive: true, force: true });

  return [
    {
      name: "start to usable window",
      unit: "ms",
      ours: median(starts.map((start) => start.ours)),
      reference: median(starts.map((start) => start.reference)),
      goal: 1.3,
    },
    { name: "memory when idle", unit: "MB", ours: ourMemory, reference: emptyMemory, goal: 1.25 },
  ];
}

/** When the page had its first content and counted as visible, in epoch milliseconds. */
const paintedAt = (page: Page): Promise<number> =>
  page.evaluate(async () => {
    const paint = await new Promise<PerformanceEntry>((resolve) => {
      const observer = new PerformanceObserver((list) => {
        const entry = list.getEntriesByName("first-contentful-paint")[0];
        if (entry) resolve(entry);
      });
      // The paint may be over before this code runs; with buffered, past entries are delivered
      // too.
      observer.observe({ type: "paint", buffered: true });
    });
    const shown = performance
      .getEntriesByType("visibility-state")
      .filter((entry) => entry.name === "visible");
    // Both times count from timeOrigin: a paint at 120 and visibility at 180 give timeOrigin +
    // 180.
    return performance.timeOrigin + Math.max(paint.startTime, shown.at(-1)?.startTime ?? 0);
  });
