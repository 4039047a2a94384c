import { readdir } from "node:fs/promises";
import { join } from "node:path";

/** One row of the table. Less is better. */
export interface Measurement {
  readonly name: string;
  readonly unit: "ms" | "MB";
  readonly ours: number;
  /** What the same costs without the application. */
  readonly reference?: number;
  /** How much ours may be: times the reference, or in its unit where there is none. */
  readonly goal: number;
}

const measures = join(import.meta.dirname, "bench");

/** Runs every module in the folder "bench", or those that are named: npm run bench [-- NAME …]. */
export async function run(names: readonly string[]): Promise<void> {
  const files = (await readdir(measures)).filter((file) => file.endsWith(".ts"));
  const chosen = files.filter((file) => names.length === 0 || names.includes(file.slice(0, -3)));
  const rows: string[][] = [["", "ours", "reference", "factor", "goal", "met"]];
  // One after the other: they would take each other's time.
  for (const file of chosen) {
    const { measure }: { measure(): Promise<readonly Measurement[]> } = await import(join(measures, file));
    rows.push(...(await measure()).map(toRow));
  }
  const widths = rows[0]?.map((_, column) => Math.max(...rows.map((row) => row[column]?.length ?? 0))) ?? [];
  for (const [first = "", ...rest] of rows) {
    const cells = rest.map((cell, index) => cell.padStart(widths[index + 1] ?? 0));
    console.log([first.padEnd(widths[0] ?? 0), ...cells].join("  "));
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
