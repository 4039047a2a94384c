/*
 * Runs tasks in two projects of one running application, one plain and one filled with rules,
 * skills and MCP servers, and reports how much later messages leave in the filled one. measure
 * prepares both projects and alternates between them, equip writes the files and saves the
 * servers, and timeTask times two messages of one thread. The filled project has to be run once
 * before the rounds, because that run brings up the dialog about its rules.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { referenceServer } from "../../src/agent/mcp/testing/mcp-servers.ts";
import { ruleModeList } from "../../src/shared/settings/rules.ts";
import { createProject } from "../../tests/support/create-project.ts";
import { type Driving, startDriving } from "../../tests/support/driving.ts";
import { waitFor } from "../../tests/support/wait-for.ts";
import type { Measurement } from "../bench.ts";
import { median } from "./support/median.ts";

const fileCount = 200;
const rounds = 31;

/**
 * How much the time from sending a message to the model's first request grows when a project has many
 * instruction files.
 */
export async function measure(): Promise<readonly Measurement[]> {
  await using driving = await startDriving({ respond: () => ({ text: "Done." }) });
  const { application, gateway, folder } = driving;
  const { page } = application;
  await page.evaluate((given) => window.orvane.saveConnection(given), {
    gatewayUrl: gateway.url,
    apiKey: gateway.key,
  });
  const projects = { plain: join(folder, "plain"), equipped: join(folder, "equipped") };
  for (const path of Object.values(projects)) {
    // Both projects start with the same two files, so that what equip adds is the difference
    // between them.
    await createProject(path, { "a.txt": "one\n", ".gitignore": ".tavrino\n" });
    await application.pickFile(path);
    await page.evaluate(() => window.orvane.addProject());
  }
  await equip(driving, projects.equipped);
  // The task and the answer to its dialog run together, since awaiting the task alone would leave
  // the dialog unanswered. The times of this run are dropped.
  await Promise.all([timeTask(driving, projects.equipped), application.answerDialog("Allow rules")]);
  // Recently modified files are not cached.
  await wait(2_500);

  const plain: TaskTimes[] = [];
  const equipped: TaskTimes[] = [];
  // The two projects take turns, so that a machine that slows down over the rounds affects both
  // medians alike.
  for (let round = 0; round < rounds; round++) {
    plain.push(await timeTask(driving, projects.plain));
    equipped.push(await timeTask(driving, projects.equipped));
  }
  // Medians of 42 ms in the equipped project and 35 ms in the plain one give 7, which is within
  // the goal. The value can be negative when the difference is smaller than the noise.
  return (["first", "next"] as const).map((message) => ({
    name: `how much later the ${message} message leaves with 2 MCP servers, ${fileCount} rules and ${fileCount} skills`,
    unit: "ms",
    ours: median(equipped.map((times) => times[message])) - median(plain.map((times) => times[message])),
    goal: 10,
  }));
}

async function equip({ application }: Driving, projectPath: string): Promise<void> {
  // One line has 56 characters with its line break, so each body holds 672.
  const body = "Keep functions short, and name them after what they do.\n".repeat(12);
  for (let index = 0; index < fileCount; index++) {
    const about = `description: What to mind in area ${index}`;
    // The modes repeat every four files: rule 5 gets ruleModeList[1]. The list needs at least four
    // entries, or the text "undefined" would end up in the front matter.
    const files = {
      [`rules/rule-${index}.md`]: `---\nmode: ${ruleModeList[index % 4]}\n${about}\nglobs: area${index}/**/*.ts\n---\n${body}`,
      [`skills/skill-${index}/SKILL.md`]: `---\n${about}\n---\n${body}`,
    };
    for (const [name, text] of Object.entries(files)) {
      const path = join(projectPath, ".tavrino", name);
      await mkdir(dirname(path), { recursive: true });
      await writeFile(path, text);
    }
  }
  for (const [name, argument] of [
    ["everything", "stdio"],
    ["filesystem", projectPath],
  ] as const) {
    const place = { scope: "project", projectPath, transport: "stdio", enabled: true } as const;
    const server = { ...place, name, command: process.execPath, args: [referenceServer(name), argument] };
    // Saving waits for the dialog, so the answer has to be under way at the same time.
    await Promise.all([
      application.page.evaluate((given) => window.orvane.mcpSaveServer(given), server),
      application.answerDialog("Allow command and save"),
    ]);
  }
}

interface TaskTimes {
  readonly first: number;
  readonly next: number;
}

async function timeTask(
  { application: { page }, gateway }: Driving,
  projectPath: string,
): Promise<TaskTimes> {
  const timeMessage = async (send: () => Promise<string>) => {
    const startedAt = performance.now();
    // The gateway is asked for its next request in the same turn in which sending starts, so the
    // request cannot slip by before somebody waits for it.
    const [threadId, { arrivedAt }] = await Promise.all([send(), gateway.nextRequest()]);
    // The run must have ended before the next message, or one of its later requests could be taken
    // for the first request of that message.
    await waitFor("the end of the run", () =>
      page.evaluate(async (id) => (await window.orvane.getThread(id))?.ending, threadId),
    );
    await wait(200);
    return { threadId, ms: arrivedAt - startedAt };
  };
  const task = {
    projectPath,
    prompt: "Go",
    modelId: "gpt-6-luna",
    mode: "ask",
    effort: "auto",
    budgetUsd: null,
  } as const;
  const first = await timeMessage(async () => {
    const answer = await page.evaluate((given) => window.orvane.startThread(given), task);
    // Throwing rejects the Promise.all in timeMessage at once, instead of leaving it to wait for a
    // request that a refused task does not send.
    if (!answer.ok) throw new Error(answer.error);
    return answer.threadId;
  });
  const { threadId } = first;
  const next = await timeMessage(async () => {
    await page.evaluate(
      (id) => window.orvane.sendMessage({ threadId: id, prompt: "Go on", mode: "ask" }),
      threadId,
    );
    return threadId;
  });
  return { first: first.ms, next: next.ms };
}
