/*
 * Measures how smoothly the statistics dialog redraws while its figures count up over 300,000
 * seeded runs. The connection is saved and the data seeded first, then one task is started whose
 * answer never comes, so that the figures keep changing. Once the dialog shows that running task,
 * the frames are timed inside the page, first the longest of each second and then the average.
 */
import { startDriving } from "../../tests/support/driving.ts";
import type { Measurement } from "../bench.ts";
import { frameTime } from "./support/frame-time.ts";
import { median } from "./support/median.ts";
import { seedTasks } from "./support/seed-tasks.ts";

/**
 * One refresh comes each second, so this is also the number of seconds watched and of values in
 * the median.
 */
const refreshes = 10;

/** The longest frame of each second: at 60 frames a second, a lost one makes it 33 ms. */
const longestFrames = `new Promise((resolve) => {
  const longest = [];
  let start, last;
  const look = (now) => {
    start ??= now;
    const second = Math.floor((now - start) / 1000);
    if (second >= ${refreshes}) return resolve(longest);
    longest[second] = Math.max(longest[second] ?? 0, now - (last ?? now));
    last = now;
    requestAnimationFrame(look);
  };
  requestAnimationFrame(look);
})`;

/** The statistics of 1,000 tasks with 300 runs each, which count up every second while a task runs. */
export async function measure(): Promise<readonly Measurement[]> {
  await using driving = await startDriving({ respond: () => ({ waitMs: Number.POSITIVE_INFINITY }) });
  const { application, gateway } = driving;
  const connection = { gatewayUrl: gateway.url, apiKey: gateway.key };
  await application.page.evaluate((given) => window.orvane.saveConnection(given), connection);
  await seedTasks(application, { tasks: 1_000, projects: 5, runs: 300 });
  // Taken only after seeding, which kills and restarts the application; an earlier page would
  // belong to the ended process.
  const { page } = application;
  await page
    .getByRole("button", { name: /^Task \d+/ })
    .first()
    .waitFor();
  await page.evaluate(async () => {
    const projectPath = (await window.orvane.getSettings()).projects[0]?.path;
    const task = { modelId: "auto", mode: "ask", effort: "auto", prompt: "Think", budgetUsd: null } as const;
    await window.orvane.startThread({ ...task, projectPath });
  });
  await page.getByRole("button", { name: "Spend and active time" }).click();
  const dialog = page.getByRole("dialog");
  await dialog.getByRole("tab", { name: "All projects" }).click();
  // The running mark and the billed amount have to be there before the timing starts, or the
  // dialog's own opening would be measured.
  await dialog.getByRole("img", { name: "Running" }).waitFor();
  await dialog.getByText("Gateway billed").waitFor();
  const ours = median(await page.evaluate<number[]>(longestFrames));
  return [
    { name: "statistics of 300,000 runs: longest frame of a refresh", unit: "ms", ours, goal: 17.5 },
    await frameTime(page, "the statistics count up", () => page.waitForTimeout(3_000)),
  ];
}
