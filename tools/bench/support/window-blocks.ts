import type { Page } from "playwright-core";

export interface WindowBlocks {
  readonly longestMs: number;
  /** Of all blocks of 50 ms and more. */
  readonly totalMs: number;
}

/** How long a page can't react while something is done in it. */
export async function windowBlocks(page: Page, act: () => Promise<unknown>): Promise<WindowBlocks> {
  await page.evaluate(`window.blocks = [];
    window.blockObserver = new PerformanceObserver((list) => blocks.push(...list.getEntries().map((entry) => entry.duration)));
    blockObserver.observe({ type: "longtask" });`);
  await act();
  // A task is reported once it is over.
  await page.waitForTimeout(300);
  const blocks = await page.evaluate<number[]>("blockObserver.disconnect(), blocks");
  return { longestMs: Math.max(0, ...blocks), totalMs: blocks.reduce((sum, block) => sum + block, 0) };
}
