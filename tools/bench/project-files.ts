/*
 * Times a text search and a file listing in a large generated repository, with plain ripgrep
 * looking for the same word as the reference for the search. The three run one after another in
 * each round, and the medians of the kept rounds become the rows.
 */
import { rm } from "node:fs/promises";
import { listFiles } from "../../src/main/workspace/files/list-files.ts";
import { searchProject } from "../../src/main/workspace/search/search-project.ts";
import { runChild } from "../../src/shared/node/run-child.ts";
import { defaultPreferences } from "../../src/shared/settings/preferences.ts";
import type { Measurement } from "../bench.ts";
import { makeLargeRepository, rareWord } from "./support/large-repository.ts";
import { median } from "./support/median.ts";
import { timeOf } from "./support/time-of.ts";

const rounds = 15;

/** Searches a repository of 50,000 files, and lists them to find one by its name. */
export async function measure(): Promise<readonly Measurement[]> {
  const project = await makeLargeRepository();
  // The list limit lies above the 50,000 files, so the listing is not cut short.
  const prefs = { ...defaultPreferences, fileListLimit: 100_000, searchMaxResults: 5_000 };
  const search: number[] = [];
  const reference: number[] = [];
  const list: number[] = [];
  // The first round only warms the file cache.
  for (let round = 0; round <= rounds; round++) {
    // Each await finishes before the next call begins, so the three do not compete for the disk or
    // the processor.
    const times = [
      await timeOf(() => runChild("rg", ["--line-number", rareWord, "./"], { cwd: project })),
      await timeOf(() => searchProject(project, rareWord, prefs)),
      await timeOf(() => listFiles(project, prefs)),
    ] as const;
    // The loop runs 16 times and keeps 15 values, an odd number, so that the median is one of
    // them.
    if (round === 0) continue;
    reference.push(times[0]);
    search.push(times[1]);
    list.push(times[2]);
  }
  await rm(project, { recursive: true, force: true });
  return [
    { name: "search a project", unit: "ms", ours: median(search), reference: median(reference), goal: 1.1 },
    { name: "list 50,000 files", unit: "ms", ours: median(list), goal: 500 },
  ];
}
