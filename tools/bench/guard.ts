import { judgeCall } from "../../src/main/workspace/guard/judge-call.ts";
import { withDisk } from "../../src/main/workspace/guard/paths/disk.ts";
import { defaultIgnorePatterns } from "../../src/shared/projects/ignore-patterns.ts";
import type { Measurement } from "../bench.ts";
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
  const file = line.repeat(100_000 / line.length);
  const times = await withDisk(
    () => false,
    (disk) =>
      Array.from({ length: rounds }, (_, round) => {
        // Never the same text twice: what was read of it is remembered for a while.
        const command = `cat > src/${round}.ts <<'END'\n${file}END\n`;
        const start = performance.now();
        judgeCall("auto", "run_commands", { commands: [command] }, options, disk);
        return performance.now() - start;
      }),
  );
  return [{ name: "judging a command of 100,000 characters", unit: "ms", ours: median(times), goal: 1 }];
}
