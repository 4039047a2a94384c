import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";

/** One row of the table. Less is better. */
export interface Measurement {
  readonly name: string;
  readonly unit: "ms" | "MB";
  readonly ours: number;
  /** The same measurement without the application. */
  readonly reference?: number;
  /** The limit: a multiple of the reference, or an absolute value where there is none. */
  readonly goal: number;
}

const measures = join(import.meta.dirname, "bench");
const longestMs = 5 * 60_000;

/** Runs every module in the folder "bench", or those that are named: npm run bench [-- NAME …]. */
export async function run(names: readonly string[]): Promise<void> {
  const files = (await readdir(measures)).filter((file) => file.endsWith(".ts"));
  const chosen = files.filter((file) => names.length === 0 || names.includes(file.slice(0, -3)));
  const rows: string[][] = [["", "ours", "reference", "factor", "goal", "met"]];
  // Sequentially, so that they don't distort each other's timings.
  for (const file of chosen) {
    try {
      rows.push(...(await measureIn(file)).map(toRow));
    } catch (error) {
      // Carry on with the remaining benchmarks.
      console.error(`${file}:`, error);
      rows.push([file, "failed"]);
      process.exitCode = 1;
    }
  }
  const widths = rows[0]?.map((_, column) => Math.max(...rows.map((row) => row[column]?.length ?? 0))) ?? [];
  for (const [first = "", ...rest] of rows) {
    const cells = rest.map((cell, index) => cell.padStart(widths[index + 1] ?? 0));
    console.log([first.padEnd(widths[0] ?? 0), ...cells].join("  "));
  }
  // A failed benchmark may have left something running that keeps the process alive.
  if (process.exitCode) process.exit();
}

async function measureIn(file: string): Promise<readonly Measurement[]> {
  const { measure }: { measure(): Promise<readonly Measurement[]> } = await import(join(measures, file));
  const giveUp = new AbortController();
  const tooLong = wait(longestMs, undefined, { signal: giveUp.signal }).then(() => {
    throw new Error(`It has not ended after ${longestMs / 60_000} minutes.`);
  });
  try {
    return await Promise.race([measure(), tooLong]);
  } finally {
    giveUp.abort();
  }
}

function toRow({ name, unit, ours, reference, goal }: Measurement): string[] {
  const show = (amount: number) => `${amount.toFixed(amount < 10 ? 2 : 0)} ${unit}`;
  const factor = reference === undefined ? undefined : ours / reference;
  return [
    name,
    show(ours),
    reference === undefined ? "" : show(reference),
    factor === undefined ? "" : `${factor.toFixed(2)} ×`,
    factor === undefined ? show(goal) : `${goal} ×`,
    (factor ?? ours) <= goal ? "yes" : "NO",
  ];
}
