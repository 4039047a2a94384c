/*
 * Times a first page load, a full snapshot and a screenshot, both in the agents' browser tools and
 * in playwright-core. Each round opens a new browser for one side and closes it before the other
 * side starts, so the two do not compete and a change in the machine's speed meets both. The
 * samples gather in three rows, which become medians at the end.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { defaultPageSize } from "../../src/desktop/web-pages.ts";
import { openTestBrowser, type TestBrowser } from "../../src/main/computer/browser/testing/test-browser.ts";
import { loadingEnded } from "../../src/main/computer/browser/wait-for-page.ts";
import { openWebSite } from "../../tests/support/web-site.ts";
import type { Measurement } from "../bench.ts";
import { launchReference, longWebPage } from "./support/long-web-page.ts";
import { median } from "./support/median.ts";
import { timeOf } from "./support/time-of.ts";

const rounds = 11;
/**
 * With 11 rounds this gives 33 samples a side for snapshots and screenshots, but 11 for the first
 * load.
 */
const callsPerRound = 3;

/** The agents' browser tools without their fixed pauses, and playwright-core on the same page, in turns. */
export async function measure(): Promise<readonly Measurement[]> {
  const site = await openWebSite();
  const url = site.add(longWebPage);
  const row = (name: string, goal: number) => ({
    name,
    goal,
    ours: [] as number[],
    reference: [] as number[],
  });
  const start = row("browser: first page loaded, with its start", 1);
  const snapshot = row("browser: full snapshot", 0.25);
  const screenshot = row("browser: screenshot", 1);

  for (let round = 0; round < rounds; round++) {
    const folder = await mkdtemp(join(tmpdir(), "bench-"));
    const browser = openTestBrowser(folder, { blockedSites: () => [] });
    start.ours.push(await timeOf(() => loadFirstPage(browser, url)));
    for (let call = 0; call < callsPerRound; call++) {
      snapshot.ours.push(await timeOf(() => browser.call("snapshot", { full: true })));
      screenshot.ours.push(await timeOf(() => browser.call("screenshot")));
    }
    await browser.manager.dispose();
    // The browser is disposed of first, as it works in this folder. The retries cover files that
    // are still being let go.
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });

    // The clock starts before the launch, so the reference's time holds the browser's start, the
    // new page and the load.
    const began = performance.now();
    const reference = await launchReference();
    const page = await reference.newPage({ viewport: defaultPageSize });
    await page.goto(url);
    start.reference.push(performance.now() - began);
    for (let call = 0; call < callsPerRound; call++) {
      snapshot.reference.push(await timeOf(() => page.locator("body").ariaSnapshot()));
      screenshot.reference.push(await timeOf(() => page.screenshot()));
    }
    await reference.close();
  }
  site.close();
  // The rest holds the name and the goal, while both sample lists are replaced by their medians.
  return [start, snapshot, screenshot].map(({ ours, reference, ...rest }) => ({
    ...rest,
    unit: "ms",
    ours: median(ours),
    reference: median(reference),
  }));
}

/** Up to the page's load event, like the reference's `goto`. The snapshot that our tool adds has its own row. */
async function loadFirstPage({ manager }: TestBrowser, url: string): Promise<void> {
  // Navigating alone is not taken as the end of the load, hence the second wait, with a limit of a
  // minute.
  await manager.navigate(url);
  await loadingEnded(manager.tab().page, 60_000);
}
