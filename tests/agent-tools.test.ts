/*
 * Runs two tasks against a scripted gateway: one whose plan moves files only after approval and
 * can be undone, and one whose sub-agents are stopped by hand. The answers are used up in the
 * order of the requests, so their sequence mirrors the agent's steps.
 */
import { readdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect } from "vitest";
import { startTask, test } from "./support/connected-test.ts";

test("a person approves a plan, sees it carried out, and undoes what was moved", async ({
  application: { page },
  gateway,
  folder,
}) => {
  for (const name of ["a.pdf", "b.pdf"]) await writeFile(join(folder, name), name);
  const moves = ["a.pdf", "b.pdf"].map((name) => ({ from: join(folder, name), to: join(folder, "Papers/") }));
  gateway.answer(
    {
      toolCalls: [
        {
          name: "propose_plan",
          input: { title: "Tidy up", plan: "All PDFs go into **Papers**.", steps: ["Move them"] },
        },
      ],
    },
    { toolCalls: [{ name: "organize_files", input: { moves } }] },
    { text: "Everything is tidy." },
  );
  await startTask(page, "Tidy up my downloads");
  await page.getByText("All PDFs go into").waitFor();
  // Still two entries: nothing has been moved, and Papers doesn't exist yet.
  expect(await readdir(folder)).toHaveLength(2);
  await page.getByRole("button", { name: "Carry out this plan" }).click();
  await page.getByText("Everything is tidy.").waitFor();
  expect(await readdir(join(folder, "Papers"))).toEqual(["a.pdf", "b.pdf"]);
  await page.getByRole("button", { name: "Undo organizing" }).click();
  await page.getByText("2 items are back where they were.").waitFor();
  // The undo empties the folder Papers but leaves it in place.
  expect(await readdir(join(folder, "Papers"))).toEqual([]);
});

test("sub-agents are seen at work, and one that takes too long is stopped", async ({
  application: { page },
  gateway,
}) => {
  await page.evaluate(() => window.orvane.setPreferences({ allowSubagents: true }));
  const spawn = (task: string) => ({ name: "spawn_agent", input: { systemPrompt: "You search.", task } });
  // One answer starts both sub-agents, and the two endless ones keep them running until they are
  // stopped.
  gateway.answer(
    { toolCalls: [spawn("Look in the north"), spawn("Look in the south")] },
    { waitMs: Number.POSITIVE_INFINITY },
    { waitMs: Number.POSITIVE_INFINITY },
  );
  const earlier = gateway.chats.length;
  await startTask(page, "Find it");
  const panel = page.getByRole("region", { name: "Subagents" });
  await panel.getByText("2 running").waitFor();
  // Three requests: the task's own and one from each sub-agent. Now both endless answers are
  // taken, so the next one queued is left for the task after the stops.
  await expect.poll(() => gateway.chats.length).toBe(earlier + 3);
  gateway.answer({ text: "It was nowhere." });
  for (const place of ["north", "south"]) {
    await panel.getByRole("button", { name: `Stop subagent: Look in the ${place}` }).click();
  }
  await page.getByText("It was nowhere.").waitFor();
  expect(await panel.getByText("Stopped").count()).toBe(2);
});
