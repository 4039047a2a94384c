/*
 * Times 1,000 pings from the window, one after another, and reports their median. The loop runs
 * inside the page, so that the test driver's own traffic with the page does not count in a call's
 * time.
 */
import { Application } from "../../tests/support/application.ts";
import type { Measurement } from "../bench.ts";
import { median } from "./support/median.ts";

const calls = 1_000;

export async function measure(): Promise<readonly Measurement[]> {
  const application = await Application.start();
  const times = await application.page.evaluate(async (count) => {
    const measured: number[] = [];
    for (let call = 0; call < count; call++) {
      const start = performance.now();
      await window.orvane.ping();
      measured.push(performance.now() - start);
    }
    return measured;
  }, calls);
  await application.close();
  return [{ name: "bridge call there and back", unit: "ms", ours: median(times), goal: 1 }];
}
