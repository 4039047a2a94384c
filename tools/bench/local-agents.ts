/*
 * Puts a scripted agent in the place of a local one and measures two things: how long its text
 * takes to reach the window, and how long stopping takes while its command ignores the signal to
 * end. The prompt is a JSON list of the steps the agent is to play. The watcher is set up before
 * the thread starts, and the thread is stopped only after the agent's log shows the child process.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { Application } from "../../tests/support/application.ts";
import { agentFolderOf } from "../../tests/support/hide-agents.ts";
import { waitFor } from "../../tests/support/wait-for.ts";
import type { Measurement } from "../bench.ts";
import { median } from "./support/median.ts";

const scriptedAgent = join(
  import.meta.dirname,
  "../../src/main/engine/local-agents/testing/scripted-agent.mjs",
);
const pieces = 15;
/** The pushes wait for 50 ms at most, and then cross the bridge. */
const toWindowMs = 50 + 5;

export async function measure(): Promise<readonly Measurement[]> {
  const application = await Application.start([]);
  try {
    const { page, bus } = application;
    const log = join(bus.folder, "agent-log");
    // exec replaces the shell, so the process that the application started becomes the agent
    // itself. The single quotes keep spaces in the paths intact, but a path must not contain a
    // single quote.
    const program = `#!/bin/sh\nLOG='${log}' exec '${process.execPath}' '${scriptedAgent}'\n`;
    await writeFile(join(agentFolderOf(bus.folder), "gemini"), program, { mode: 0o755 });

    // This is not awaited here, because the promise settles only after the agent has written its
    // pieces, and the agent starts further down.
    const delays = watchDelays(page);
    // The empty trap makes the shell ignore TERM, so a polite request does not end the command.
    // The last step keeps the agent from finishing by itself.
    const steps = [
      ...Array.from({ length: pieces }, () => ({ tellTime: true })),
      { spawn: "trap '' TERM; sleep 60" },
      { waitFor: "ever" },
    ];
    const threadId = await page.evaluate(async (prompt) => {
      const task = { projectPath: "", noFolder: true, effort: "auto", budgetUsd: null } as const;
      const answer = await window.orvane.startThread({
        ...task,
        modelId: "local:gemini",
        mode: "full",
        prompt,
      });
      return answer.ok ? answer.threadId : "";
    }, JSON.stringify(steps));
    const arrival = median(await delays);

    // Stopping earlier would measure an agent that has no command to resist with yet.
    await waitFor("the command", async () => (await readFile(log, "utf8")).includes('"child"') || undefined);
    const startedAt = performance.now();
    await page.evaluate((id) => window.orvane.stopThread(id), threadId);
    const stop = performance.now() - startedAt;
    return [
      { name: "text from a local agent to the window", unit: "ms", ours: arrival, goal: toWindowMs },
      { name: "Stop, with a local agent that resists", unit: "ms", ours: stop, goal: 1_000 },
    ];
  } finally {
    await application.close();
  }
}

/** Each piece of the answer is the time at which the agent sent it. */
const watchDelays = (page: Page) =>
  page.evaluate(
    (count) =>
      new Promise<number[]>((resolve) => {
        const delays: number[] = [];
        window.orvane.onUpdate((message) => {
          const answer = message.type === "thread" ? message.state.items.at(-1) : undefined;
          if (answer?.kind !== "assistant") return;
          // An update carries the whole answer so far, so the times already counted are cut off:
          // with 3 delays kept and 5 times in the text, the last 2 are new.
          const sentAt = answer.text.trim().split(" ").slice(delays.length);
          // Agent and window are separate processes, so both need the wall clock.
          // performance.now() starts from a different origin in each.
          delays.push(...sentAt.map((time) => Date.now() - Number(time)));
          if (delays.length >= count) resolve(delays);
        });
      }),
    pieces,
  );
