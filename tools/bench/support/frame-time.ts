import type { Page } from "playwright-core";
import type { Measurement } from "../../bench.ts";

/** The frame budget at 60 frames a second, plus tolerance for a busy machine's clock. */
const goal = 17.5;

const countFrames = `window.frameCount ??= (() => {
  const count = () => requestAnimationFrame(() => { window.frameCount++; count(); });
  count();
  return 0;
})()`;

/** How long a frame of the page takes on average while something is done. */
export async function frameTime(page: Page, name: string, act: () => Promise<unknown>): Promise<Measurement> {
  await page.evaluate(countFrames);
  const read = () => page.evaluate<[frames: number, at: number]>("[window.frameCount, performance.now()]");
  const [framesBefore, start] = await read();
  await act();
  const [frames, end] = await read();
  return { name: `a frame while ${name}`, unit: "ms", ours: (end - start) / (frames - framesBefore), goal };
}
