import { rm } from "node:fs/promises";
import { setTimeout as wait } from "node:timers/promises";
import { repositoryStatus } from "../../src/main/workspace/git/repository-status.ts";
import { runChild } from "../../src/shared/node/run-child.ts";
import type { Measurement } from "../bench.ts";
import { makeLargeRepository } from "./support/large-repository.ts";
import { median } from "./support/median.ts";
import { timeOf } from "./support/time-of.ts";

const rounds = 11;
/** Windows poll only now and then, by which time the cached facts about the repository have expired. */
const pauseMs = 2_100;

/** Compares the git panel's status of a repository of 50,000 files with plain git, alternately. */
export async function measure(): Promise<readonly Measurement[]> {
  const project = await makeLargeRepository();
  const ours: number[] = [];
  const reference: number[] = [];
  // The first round only warms the file cache.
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
