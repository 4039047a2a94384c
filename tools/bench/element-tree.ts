/*
 * Opens a calculator on a test desktop and reports the median time of nine reads of its window's
 * state. Untimed reads come first and repeat until more than 30 elements are there, so that
 * neither the helper's start nor a half-built window counts.
 */
import { openHelperDesktop } from "../../src/main/computer/helper/testing/open-helper.ts";
import { windowState } from "../../src/main/computer/helper-tools/helper-records.ts";
import { waitFor } from "../../tests/support/wait-for.ts";
import type { Measurement } from "../bench.ts";
import { median } from "./support/median.ts";
import { timeOf } from "./support/time-of.ts";

const rounds = 9;

/** A real calculator's whole tree, through a helper that is running already. */
export async function measure(): Promise<readonly Measurement[]> {
  const desktop = await openHelperDesktop();
  try {
    const { pid } = await desktop.open("galculator");
    const helper = desktop.createHelper();
    // The parse is part of the timed work, along with the call to the helper.
    const read = async () => windowState.parse(await helper.call("get_window_state", { pid }));
    await waitFor("the calculator's buttons", async () => (await read()).elements > 30);
    const times: number[] = [];
    for (let round = 0; round < rounds; round++) times.push(await timeOf(read));
    return [{ name: "element tree of a calculator", unit: "ms", ours: median(times), goal: 300 }];
  } finally {
    await desktop.close();
  }
}
