/*
 * These tests drive the running application through its Settings dialog and then look at what came
 * out of it. A test starts with addProject, so that one known project in "ask" mode is open, and
 * then moves between sections with openSection. Model replies are queued on the gateway before a
 * task or schedule starts, because the run takes them in that order. The results are read from
 * three places: the page, the requests that the gateway received, and the files in the
 * application's data folder.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { expect } from "vitest";
import { referenceServer, scriptedServer } from "../src/agent/mcp/testing/mcp-servers.ts";
import { isProcessAlive } from "../src/shared/node/is-process-alive.ts";
import { findBarriers } from "./support/accessibility.ts";
import type { Application } from "./support/application.ts";
import { startTask, test } from "./support/connected-test.ts";

async function addProject(application: Application, folder: string): Promise<void> {
  // The folder is picked before anything asks for it, because addProject in the page takes no
  // path.
  await application.pickFile(folder);
  await application.page.evaluate(async () => {
    // The list is read once, before the first removal, so removing entries does not disturb the
    // loop.
    for (const { path } of (await window.orvane.getSettings()).projects)
      await window.orvane.removeProject(path);
    await window.orvane.addProject();
    // The MCP test depends on both values: "ask" makes a tool wait for permission, and the audit
    // log is the file it counts calls in.
    await window.orvane.setPreferences({ mode: "ask", auditLog: true });
  });
  await application.page.reload();
}

/**
 * Works whether the dialog is open or closed. It returns the dialog and not the section, and a
 * locator is looked up again on each use, so the result stays usable after a change of section and
 * after closing and reopening.
 */
async function openSection(page: Page, name: string): Promise<Locator> {
  const settings = page.getByRole("dialog", { name: "Settings" });
  // isVisible answers at once without waiting. The press on the account button does wait for that
  // button, which covers a page that is still loading.
  if (!(await settings.isVisible()))
    await page.getByRole("button", { name: /^Account menu/ }).press("Control+,");
  await settings.getByRole("tab", { name }).click();
  return settings;
}

/**
 * The exact match keeps out buttons whose names merely contain "Close".
 */
const closeSettings = (page: Page) =>
  page.getByRole("dialog", { name: "Settings" }).getByRole("button", { name: "Close", exact: true }).click();

/**
 * The button is found by its label and colon alone, so the value chosen at the moment does not
 * matter. The option is looked for in the whole page, which also finds a list drawn outside the
 * given element.
 */
async function choose(within: Locator, control: string, option: string): Promise<void> {
  await within.getByRole("button", { name: `${control}:` }).click();
  await within.page().getByRole("option", { name: option }).click();
}

test("an MCP server is added and confirmed, and its tool asks until it is allowed for good", async ({
  application,
  gateway,
  folder,
}) => {
  const { page } = application;
  await addProject(application, folder);
  const settings = await openSection(page, "MCP servers");
  await settings.getByRole("button", { name: "Add server" }).click();
  // Typed without a locator, so this also requires that "Add server" has moved the focus to the
  // name field. The name returns below as the middle part of mcp__all__echo.
  await page.keyboard.type("all");
  await settings.getByLabel("Command", { exact: true }).fill(process.execPath);
  // One argument per line: the path of the server script, then "stdio".
  await settings.getByLabel("Arguments").fill(`${referenceServer("everything")}\nstdio`);
  await settings.getByRole("button", { name: "Add", exact: true }).click();
  // Again the focus has to be in the right field, here the name of the new variable.
  await page.keyboard.type("API_KEY");
  await settings.getByLabel("Secret value").fill("very-secret");
  await settings.getByRole("button", { name: "Save" }).click();
  // A refused confirmation must leave the form filled in, because the next Save sends the same
  // values without typing them again.
  await application.answerDialog("Cancel");
  await settings.getByRole("alert").getByText("Command execution was not approved.").waitFor();
  await settings.getByRole("button", { name: "Save" }).click();
  await application.answerDialog("Allow command and save");
  await settings.getByText(/^Connected · \d+ tools/).waitFor();
  await settings.getByRole("button", { name: /^Tools/ }).click();
  await settings.getByRole("switch", { name: "Enable tool get-env" }).click();
  // Waiting for the unchecked state makes sure that the change has arrived before the dialog is
  // closed.
  await settings.getByRole("switch", { name: "Enable tool get-env", checked: false }).waitFor();
  expect(await findBarriers(page)).toEqual([]);
  expect(await readFile(join(application.dataFolder, "settings.json"), "utf8")).not.toContain("very-secret");
  await closeSettings(page);

  const echo = (message: string) => ({ toolCalls: [{ name: "mcp__all__echo", input: { message } }] });
  gateway.answer(echo("one"), echo("two"), { text: "Echoed twice." });
  await startTask(page, "Echo");
  // There is one click for two calls. If the permission did not hold for the second call, the task
  // would wait at another question and "Echoed twice." would not appear.
  await page.getByRole("button", { name: "Always allow this tool" }).click();
  await page.getByText("Echoed twice.").waitFor();
  // The last request carries the conversation so far, so both tool results are in it, along with
  // the tools on offer at that point.
  const { tools = [], messages = [] } = gateway.chats.at(-1) ?? {};
  expect(tools.map((tool) => tool.function.name)).not.toContain("mcp__all__get-env");
  expect(messages.filter(({ role }) => role === "tool").map(({ content }) => content)).toEqual([
    "Echo: one",
    "Echo: two",
  ]);
  const audit = () => readFile(join(application.dataFolder, "audit.jsonl"), "utf8");
  // Polled because the log may be written after the answer is on the page. While nothing matches,
  // match gives null, which fails the length check and leads to another try.
  await expect.poll(async () => (await audit()).match(/"mcp-ok"/g)).toHaveLength(2);

  await openSection(page, "MCP servers");
  await settings.getByRole("button", { name: "Revoke permission" }).click();
  await settings.getByRole("button", { name: "Remove server all" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "Remove from configuration" }).click();
  await settings.getByText("No MCP servers configured yet.").waitFor();
  // Checked in the stored settings too: neither the server nor its permission may be left behind.
  expect(await page.evaluate(() => window.orvane.getSettings())).toMatchObject({
    mcpServers: [],
    mcpAlwaysAllow: [],
  });
  await closeSettings(page);
});

test("a skill, rules and a hook from the settings reach a task", async ({
  application,
  gateway,
  folder: parent,
}) => {
  const { page } = application;
  const folder = join(parent, "a-project-whose-name-is-longer-than-the-list-of-projects-on-a-page-is-wide");
  // The recursive mkdir also makes the project folder itself, which has to exist before it is
  // added.
  await mkdir(join(folder, ".tavrino/rules"), { recursive: true });
  await addProject(application, folder);
  for (const name of ["one", "two"])
    await writeFile(join(folder, `.tavrino/rules/${name}.md`), "Switched off.");
  const settings = await openSection(page, "Skills");
  // The list of projects must not cover it.
  await settings.getByRole("button", { name: "Reload" }).click();
  await settings.getByRole("button", { name: "Add example skill" }).click();
  await settings.getByRole("switch", { name: "Enable skill code-review-checklist", checked: true }).waitFor();

  await openSection(page, "Rules");
  await settings.getByRole("button", { name: "New rule" }).click();
  await page.keyboard.type("House Style");
  await settings.getByLabel("Rule body").fill("Write short sentences.");
  await settings.getByRole("button", { name: "Create" }).click();
  // The typed title "House Style" turns into the name "house-style", which the finished task shows
  // again.
  await settings.getByText("@house-style").waitFor();
  // With only an AGENTS.md present, the import of CLAUDE.md still has to report that it found
  // nothing.
  await writeFile(join(folder, "AGENTS.md"), "Not imported.");
  await settings.getByRole("button", { name: "Import CLAUDE.md" }).click();
  await page.getByText("No CLAUDE.md found in this project folder.").waitFor();
  expect(await findBarriers(page)).toEqual([]);
  // Both clicks come before either is saved.
  await settings.getByRole("switch", { name: /^(one|two) enabled/ }).evaluateAll((switches) => {
    // Clicking inside the page handles both switches in one go, whereas two locator clicks would
    // leave time for a save in between. If one change overwrote the other, a rule would stay on
    // and "Switched off." would reach the gateway.
    for (const each of switches) (each as HTMLElement).click();
  });

  await openSection(page, "Hooks");
  await settings.getByRole("button", { name: "Add hook" }).click();
  await page.keyboard.type("echo hooked");
  await choose(settings, "Event type", "When task finishes");
  await settings.getByRole("button", { name: "Save" }).click();
  await application.answerDialog("Allow command and save");
  await settings.getByRole("switch", { name: "Enable When task finishes hook" }).waitFor();
  await closeSettings(page);

  gateway.answer(
    { toolCalls: [{ name: "skills", input: { skill: "code-review-checklist" } }] },
    { text: "Reviewed." },
  );
  // The start and the answer run side by side, so a start that is held up by the question about
  // rules can go on.
  await Promise.all([startTask(page, "Review"), application.answerDialog("Allow rules")]);
  await page.getByText("Reviewed.").waitFor();
  await page.getByText(/: house-style \(Always\)$/).waitFor();
  await page.getByText("echo hooked").waitFor();
  // The task counts as over once Stop is gone, and only then are the requests examined.
  await page.getByRole("button", { name: "Stop", exact: true }).waitFor({ state: "detached" });
  const sent = JSON.stringify(gateway.chats.at(-1)?.messages);
  expect(sent).toContain("Write short sentences.");
  expect(sent).toContain("# Code Review Checklist");
  expect(sent).not.toContain("Switched off.");
});

test("a schedule runs by hand, and once for the times missed after a crash that no server outlives", async ({
  application,
  gateway,
  folder,
}) => {
  await addProject(application, folder);
  const settings = await openSection(application.page, "Scheduled tasks");
  await settings.getByRole("button", { name: "New scheduled task" }).click();
  await application.page.keyboard.type("Nightly");
  await settings.getByLabel("Prompt").fill("Check the build");
  // It must not come due during the test.
  await choose(settings, "Schedule frequency", "Custom cron");
  // Midnight on 31 February, a day that no year has, so there is no next run to calculate.
  await settings.getByLabel("Cron expression").fill("0 0 31 2 *");
  await settings.getByLabel("Budget cap").fill("1,000.5");
  await settings.getByRole("button", { name: "Save" }).click();
  await settings.getByRole("alert").getByText("Per-run budget must be between").waitFor();
  // After a refused save the focus has to be on the Save button again.
  await settings.locator("button:focus", { hasText: "Save" }).waitFor();
  // A comma is accepted as the decimal sign: "0,75" is shown as $0.75 below.
  await settings.getByLabel("Budget cap").fill("0,75");
  await settings.getByRole("button", { name: "Save" }).click();
  await settings.getByText("Budget: $0.75").waitFor();

  // The first reply is for the run by hand, the second waits for the catch-up run after the
  // restart.
  gateway.answer({ text: "The build is fine." }, { text: "Caught up." });
  await settings.getByRole("button", { name: "Run now" }).click();
  await settings.getByText("Completed").waitFor();
  await settings.getByRole("button", { name: "History (1)" }).click();
  await settings.getByRole("button", { name: "Edit Nightly" }).click();
  expect(await findBarriers(application.page)).toEqual([]);
  await settings.getByRole("button", { name: "Open task" }).click();
  await application.page.getByText("The build is fine.").waitFor();

  // The shell writes its own process id and is then replaced by the server through exec, which
  // keeps that id. "$0" and "$1" are the two values after the script: the Node.js binary and the
  // server file.
  const args = ["-c", `echo $$ > '${folder}/pid'; exec "$0" "$1" stubborn`, process.execPath, scriptedServer];
  const server = {
    name: "stubborn",
    scope: "global",
    transport: "stdio",
    enabled: true,
    command: "sh",
    args,
  } as const;
  await Promise.all([
    application.page.evaluate((given) => window.orvane.mcpSaveServer(given), server),
    application.answerDialog("Allow command and save"),
  ]);
  const pid = Number(await readFile(join(folder, "pid"), "utf8"));
  expect(isProcessAlive(pid)).toBe(true);
  await application.kill();
  await expect.poll(() => isProcessAlive(pid)).toBe(false);

  const path = join(application.dataFolder, "settings.json");
  const stored = JSON.parse(await readFile(path, "utf8"));
  // Set back by three days while the application is down, so it can't write its own value over
  // this one.
  stored.schedules[0].nextRunAt = Date.now() - 3 * 86_400_000;
  await writeFile(path, JSON.stringify(stored));
  await application.restart();
  const schedules = async () =>
    (await application.page.evaluate(() => window.orvane.getSettings())).schedules;
  // Exactly two history entries may exist, one by hand and one for all the missed time, since
  // toMatchObject also compares the length of arrays. The next run is null again because of the
  // impossible date.
  await expect
    .poll(schedules)
    .toMatchObject([{ nextRunAt: null, history: [{ outcome: "done" }, { outcome: "done" }] }]);
});
