import { join } from "node:path";
import { createBuiltInTools } from "../../src/agent/tools/built-in-tools.ts";
import { runChild } from "../../src/shared/node/run-child.ts";
import type { Measurement } from "../bench.ts";
import { median } from "./support/median.ts";
import { timeOf } from "./support/time-of.ts";

const rounds = 15;
/** Many files, and the same for everybody who works on this project. */
const cwd = join(import.meta.dirname, "../../node_modules");

/** Runs the agent's search and plain ripgrep alternately, for the same word. */
export async function measure(): Promise<readonly Measurement[]> {
  const search = createBuiltInTools({ cwd }).find((tool) => tool.name === "search_codebase");
  const context = { sessionId: "", toolCallId: "", signal: new AbortController().signal };
  const ours: number[] = [];
  const reference: number[] = [];
  // The first round only warms the file cache.
  for (let round = 0; round <= rounds; round++) {
    const times = [
      await timeOf(() => runChild("rg", ["--line-number", "createElement", "./"], { cwd })),
      await timeOf(() => search?.execute({ queries: ["createElement"] }, context)),
    ] as const;
    if (round === 0) continue;
    reference.push(times[0]);
    ours.push(times[1]);
  }
  const name = "agent searches a project";
  return [{ name, unit: "ms", ours: median(ours), reference: median(reference), goal: 1.1 }];
}
