import { rm } from "node:fs/promises";
import { setTimeout as wait } from "node:timers/promises";
import { repositoryStatus } from "../../src/main/workspace/git/repository-status.ts";
import { runChild } from "../../src/shared/node/run-child.ts";
import type { Measurement } from "../bench.ts";
import { makeLargeRepository } from "./support/large-repository.ts";
import { median } from "./support/median.ts";
import { timeOf } from "./support/time-of.ts";

const rounds = 11;
/** Windows ask now and then. By then what was learned about the repository has to be learned again. */
const pauseMs = 2_100;

/** What the git panel shows of a repository of 50,000 files, and git's own answer, in turns. */
export async function measure(): Promise<readonly Measurement[]> {
  const project = await makeLargeRepository();
  const ours: number[] = [];
  const reference: number[] = [];
  // The first round only brings the files into memory.
  for (let round = 0; round <= rounds; round++) {
    await wait(pauseMs);
    const times = [
      await timeOf(() => runChild("git", ["status"], { cwd: project })),
      await timeOf(() => repositoryStatus(project)),
    ] as const;
    if (round === 0) continue;
    reference.push(times[0]);
    ours.push(times[1]);
  }
  await rm(project, { recursive: true, force: true });
  return [
    {
      name: "git status of a project",
      unit: "ms",
      ours: median(ours),
      reference: median(reference),
      goal: 1.3,
    },
  ];
}
