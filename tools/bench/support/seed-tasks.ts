/*
 * Writes projects and finished tasks straight into the application's data folder. The application
 * is killed before its files are touched and restarted at the end to load them. All values derive
 * from the task's index, so apart from the times each call with the same numbers gives the same
 * data, and benchmarks can rely on ids, titles and texts.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Application } from "../../../tests/support/application.ts";

const minuteMs = 60_000;
const verbs = "fix login page slow query flaky test update readme rename module write release notes".split(
  " ",
);

const models = ["claude-opus-5", "claude-haiku-5-5", "gpt-6-luna"];

export interface SeededTasks {
  readonly tasks: number;
  readonly projects: number;
  /** How many runs each task remembers one by one. */
  readonly runs?: number;
}

/** Fills the data folder as if somebody had worked for a year, and starts the application with it. */
export async function seedTasks(
  application: Application,
  { tasks, projects, runs = 0 }: SeededTasks,
): Promise<void> {
  await application.kill();
  const { dataFolder } = application;
  const folders = Array.from({ length: projects }, (_, index) =>
    join(dataFolder, "work", `project-${index}`),
  );
  await Promise.all(folders.map((path) => mkdir(path, { recursive: true })));

  const settingsPath = join(dataFolder, "settings.json");
  // The file has to exist already. Its other settings are kept; only the projects and
  // telemetryAsked are replaced.
  const settings = JSON.parse(await readFile(settingsPath, "utf8"));
  const listed = folders.map((path, index) => ({ path, name: `Project ${index}` }));
  await writeFile(settingsPath, JSON.stringify({ ...settings, projects: listed, telemetryAsked: true }));

  const threads = join(dataFolder, "threads");
  await mkdir(threads, { recursive: true });
  const now = Date.now();
  await Promise.all(
    Array.from({ length: tasks }, (_, index) => {
      // Task 0 is the newest and each further one is 37 minutes older, so task 999 lies almost 26
      // days back. With 5 projects, task 7 belongs to project 2.
      const thread = seededThread(
        index,
        now - index * 37 * minuteMs,
        folders[index % folders.length] ?? "",
        runs,
      );
      return writeFile(join(threads, `${thread.summary.id}.json`), JSON.stringify(thread));
    }),
  );
  await application.restart();
}

function seededThread(index: number, updatedAt: number, projectPath: string, runs: number) {
  // Task 1 takes words 7, 12 and 3 of the 14: "update release slow". The words repeat between
  // tasks; only the number makes a title unique.
  const words = [0, 1, 2].map((step) => verbs[(index * 7 + step * 5) % verbs.length]);
  const title = `Task ${index} to ${words.join(" ")}`;
  const run = { ms: minuteMs, cost: 0.1, input: 9_000, output: 900, cache: 0, requests: 1, lines: 12 };
  // Oldest first, 90 minutes apart: of 300 runs the first lies 27,000 minutes before updatedAt and
  // the last 90.
  const log = Array.from({ length: runs }, (_, number) => ({
    ...run,
    at: updatedAt - (runs - number) * 90 * minuteMs,
    model: models[(index + number) % models.length],
  }));
  // Without remembered runs the totals still stand for one run, while the log stays empty.
  const times = Math.max(runs, 1);
  const tokens = { inputTokens: run.input * times, outputTokens: run.output * times, cacheReadTokens: 0 };
  const stats = {
    createdAt: updatedAt - minuteMs,
    workMs: run.ms * times,
    runs: times,
    costUsd: run.cost * times,
    ...tokens,
    ...(runs > 0 && { requests: runs, lines: run.lines * runs }),
    log,
  };
  // The workbench benchmark relies on this shape: every ninth task is archived, and the last of
  // the 20 turns reads "step 19".
  return {
    summary: {
      id: `seeded-${index}`,
      title,
      projectPath,
      cwd: projectPath,
      modelId: "auto",
      budgetUsd: null,
      updatedAt,
      stats,
      ...(index % 40 === 0 && { pinned: true }),
      ...(index % 9 === 0 && { archived: true }),
    },
    items: Array.from({ length: 20 }, (_, turn) => [
      { kind: "user", id: `u${turn}`, text: `Task ${index}, step ${turn}`, at: updatedAt },
      { kind: "assistant", id: `a${turn}`, text: answer(turn), streaming: false, at: updatedAt },
    ]).flat(),
    usage: { ...tokens, estimatedCost: stats.costUsd },
    plan: [],
    running: false,
  };
}

const answer = (turn: number) =>
  `## Step ${turn}\n\nThe **cause** was in \`src/part-${turn}.ts\`:\n\n- one\n- two\n\n\`\`\`ts\nconst a = ${turn};\n\`\`\`\n`;
