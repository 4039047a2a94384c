/*
 * Measures in two ways how long judging a command holds up the process. An ordinary long
 * here-document goes through judgeCall 200 times and is timed from start to end. The harder
 * commands go through decidePermission, where longestBlock takes only the longest stretch without
 * a timer tick, because time spent waiting does not hold up anything else.
 */
import { setTimeout as wait } from "node:timers/promises";
import { decidePermission } from "../../src/main/workspace/guard/guard.ts";
import { judgeCall } from "../../src/main/workspace/guard/judge-call.ts";
import { withDisk } from "../../src/main/workspace/guard/paths/disk.ts";
import { defaultIgnorePatterns } from "../../src/shared/projects/ignore-patterns.ts";
import type { Measurement } from "../bench.ts";
import { computedMs } from "./support/computed-ms.mjs";
import { median } from "./support/median.ts";

const rounds = 200;

/** How long everything else waits while the guard judges a command that writes a long file. */
export async function measure(): Promise<readonly Measurement[]> {
  const options = {
    cwd: "/srv/project",
    protectedPaths: ["/srv/data"],
    orvaneIgnorePatterns: defaultIgnorePatterns,
    blockList: ["rm -rf /"],
    safeCommands: true,
  };
  const line = "export const value = compute(first, second) + 'text'; // explained here\n";
  // A line has 72 characters and repeat drops the fraction of 1,388.9, so the file has 1,388 whole
  // lines, or 99,936 characters.
  const file = line.repeat(100_000 / line.length);
  const times = await withDisk(
    () => false,
    async (disk) => {
      const taken: number[] = [];
      for (let round = 0; round < rounds; round++) {
        // Never the same text twice: parsed commands are cached for a while.
        const command = `cat > src/${round}.ts <<'END'\n${file}END\n`;
        const start = performance.now();
        await judgeCall("auto", "run_commands", { commands: [command] }, options, disk);
        taken.push(performance.now() - start);
      }
      return taken;
    },
  );
  const rows: Measurement[] = [
    { name: "judging a command of 100,000 characters", unit: "ms", ours: median(times), goal: 1 },
  ];
  for (const [name, command] of Object.entries(hardCommands)) {
    const blocks: number[] = [];
    for (let round = 0; round < 5; round++) {
      // The round becomes part of the paths, so each round judges a new text: round 2 with index 7
      // gives src/27.ts.
      const input = { commands: [command(round)] };
      blocks.push(
        await longestBlock(() =>
          decidePermission("auto", "run_commands", input, { ...options, cwd: process.cwd() }),
        ),
      );
    }
    rows.push({ name: `longest block: judging ${name}`, unit: "ms", ours: median(blocks), goal: 30 });
  }
  return rows;
}

const numbered = (count: number, text: (index: number) => string) =>
  Array.from({ length: count }, (_, index) => text(index));

/** Each has about 100,000 characters. */
const hardCommands: Readonly<Record<string, (round: number) => string>> = {
  "7,500 paths": (round) => `wc -l ${numbered(7_500, (index) => `src/${round}${index}.ts`).join(" ")}`,
  "a Python here-document": (round) =>
    `python3 <<'END'\n${numbered(2_300, (index) => `save("data/${round}/${index}.json", {"a": 'b c'})`).join("\n")}\nEND`,
};

/**
 * A timer that is due every millisecond cannot fire while the thread is busy, so a block shows up
 * as a gap between two ticks. Ticks at 10, 11 and 52 give 41. The usual distance between ticks is
 * included in the result.
 */
async function longestBlock(work: () => Promise<unknown>): Promise<number> {
  let last = computedMs();
  let longest = 0;
  const timer = setInterval(() => {
    const now = computedMs();
    longest = Math.max(longest, now - last);
    last = now;
  }, 1);
  await work();
  // A block at the very end of the work is noted only by the next tick, so the timer has to live a
  // little longer than the work.
  await wait(5);
  clearInterval(timer);
  return longest;
}
