import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Application } from "../../../tests/support/application.ts";

const minuteMs = 60_000;
const verbs = "fix login page slow query flaky test update readme rename module write release notes".split(
  " ",
);

export interface SeededTasks {
  readonly tasks: number;
  readonly projects: number;
}

/** Fills the data folder as if somebody had worked for a year, and starts the application with it. */
export async function seedTasks(application: Application, { tasks, projects }: SeededTasks): Promise<void> {
  await application.kill();
  const { dataFolder } = application;
  const folders = Array.from({ length: projects }, (_, index) =>
    join(dataFolder, "work", `project-${index}`),
  );
  await Promise.all(folders.map((path) => mkdir(path, { recursive: true })));

  const settingsPath = join(dataFolder, "settings.json");
  const settings = JSON.parse(await readFile(settingsPath, "utf8"));
  const listed = folders.map((path, index) => ({ path, name: `Project ${index}` }));
  await writeFile(settingsPath, JSON.stringify({ ...settings, projects: listed, telemetryAsked: true }));

  const threads = join(dataFolder, "threads");
  await mkdir(threads, { recursive: true });
  const now = Date.now();
  await Promise.all(
    Array.from({ length: tasks }, (_, index) => {
      const thread = seededThread(index, now - index * 37 * minuteMs, folders[index % folders.length] ?? "");
      return writeFile(join(threads, `${thread.summary.id}.json`), JSON.stringify(thread));
    }),
  );
  await application.restart();
}

function seededThread(index: number, updatedAt: number, projectPath: string) {
  const words = [0, 1, 2].map((step) => verbs[(index * 7 + step * 5) % verbs.length]);
  const title = `Task ${index} to ${words.join(" ")}`;
  const stats = {
    createdAt: updatedAt - minuteMs,
    workMs: minuteMs,
    runs: 1,
    costUsd: 0.1,
    inputTokens: 9_000,
    outputTokens: 900,
    cacheReadTokens: 0,
    log: [],
  };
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
    usage: { inputTokens: 9_000, outputTokens: 900, cacheReadTokens: 0, estimatedCost: 0.1 },
    plan: [],
    running: false,
  };
}

const answer = (turn: number) =>
  `## Step ${turn}\n\nThe **cause** was in \`src/part-${turn}.ts\`:\n\n- one\n- two\n\n\`\`\`ts\nconst a = ${turn};\n\`\`\`\n`;
