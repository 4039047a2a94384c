import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { listFiles } from "../../src/main/workspace/files/list-files.ts";
import { searchProject } from "../../src/main/workspace/search/search-project.ts";
import { runChild } from "../../src/shared/node/run-child.ts";
import { defaultPreferences } from "../../src/shared/settings/preferences.ts";
import type { Measurement } from "../bench.ts";
import { median } from "./support/median.ts";

const rounds = 15;
const folders = 500;
const filesInFolder = 100;
/** Found once in each folder. */
const query = "rareWord";

/** Searches a repository of 50,000 files, and lists them to find one by its name. */
export async function measure(): Promise<readonly Measurement[]> {
  const project = await makeRepository();
  const prefs = { ...defaultPreferences, fileListLimit: 100_000, searchMaxResults: 5_000 };
  const search: number[] = [];
  const reference: number[] = [];
  const list: number[] = [];
  // The first round only brings the files into memory.
  for (let round = 0; round <= rounds; round++) {
    const times = [
      await timeOf(() => runChild("rg", ["--line-number", query, "./"], { cwd: project })),
      await timeOf(() => searchProject(project, query, prefs)),
      await timeOf(() => listFiles(project, prefs)),
    ] as const;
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

async function makeRepository(): Promise<string> {
  const project = await mkdtemp(join(tmpdir(), "many-files-"));
  for (let folder = 0; folder < folders; folder++) {
    const path = join(project, `part-${folder % 20}/folder-${folder}`);
    await mkdir(path, { recursive: true });
    const files = Array.from({ length: filesInFolder }, (_, file) =>
      writeFile(
        join(path, `file-${file}.ts`),
        `export const ${file === 50 ? query : "value"} = ${folder};\n`,
      ),
    );
    await Promise.all(files);
  }
  const identity = ["-c", "user.name=Ada", "-c", "user.email=ada@example.com"];
  for (const args of [
    ["init", "--quiet"],
    ["add", "."],
    [...identity, "commit", "--quiet", "-m", "first"],
  ]) {
    await runChild("git", args, { cwd: project });
  }
  return project;
}

async function timeOf(run: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await run();
  return performance.now() - start;
}
