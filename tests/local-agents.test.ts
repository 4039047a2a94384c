/*
 * These tests install agents, sign them in and let them work inside the application. The first
 * uses shell scripts in place of an agent and its download, while the others run real agents
 * against a model server opened by the tests. The models and project fixtures live for the whole
 * file, and a test sets models.step before it sends the message that should trigger that step. The
 * last test needs agents that earlier ones left running, so the order matters.
 */
import { existsSync } from "node:fs";
import { readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect } from "vitest";
import { localAgentCatalog } from "../src/shared/system/local-agent-catalog.ts";
import { localAgentIds } from "../src/shared/system/local-agents.ts";
import { findBarriers } from "./support/accessibility.ts";
import { test as base, messageBox } from "./support/connected-test.ts";
import { createProject } from "./support/create-project.ts";
import { agentFolderOf } from "./support/hide-agents.ts";
import { installRealAgent } from "./support/real-agents.ts";
import { finalAnswer, VendorModels } from "./support/vendor-models.ts";

/**
 * Both fixtures have file scope, so the model server and the project are set up once and shared by
 * the tests that ask for them.
 */
const test = base
  // biome-ignore lint/correctness/noEmptyPattern: the pattern tells vitest what a fixture needs.
  .extend("models", { scope: "file" }, async ({}, { onCleanup }) => {
    const models = await VendorModels.open();
    onCleanup(() => models.close());
    return models;
  })
  .extend("project", { scope: "file" }, async ({ driving: { application, folder } }) => {
    await createProject(folder, { "a.txt": "one\n" });
    await application.pickFile(folder);
    await application.page.evaluate(async () => {
      await window.orvane.addProject();
      // In "ask" mode an edit waits for permission, which the tests of the real agents rely on.
      // The plan test changes the mode itself.
      await window.orvane.setPreferences({ mode: "ask" });
    });
    await application.page.reload();
    return folder;
  });

/** Returns the agent's card. */
async function openAgentSettings(page: Page, name: string) {
  // Real agents are slow to start on a busy machine.
  page.setDefaultTimeout(60_000);
  await page.getByRole("button", { name: /^Account menu/ }).press("Control+,");
  await page.getByRole("tab", { name: "Local Agents" }).click();
  // The exact name inside a list item picks the card, so a name that is part of a longer one does
  // not match.
  return page.getByRole("listitem").filter({ has: page.getByText(name, { exact: true }) });
}

async function checkAgain(page: Page): Promise<void> {
  const button = page.getByRole("button", { name: "Check again" });
  await button.click();
  // The click returns before the check is over. The same button being enabled again is the sign
  // that it has finished.
  await page.locator("button:enabled").and(button).waitFor();
}

async function closeSettings(page: Page): Promise<void> {
  await page.keyboard.press("Escape");
  await page.getByRole("dialog", { name: "Settings" }).waitFor({ state: "detached" });
}

test("an agent is installed after a confirmation and signed in with a code", async ({ application }) => {
  const { page, bus } = application;
  // Stands in for the agent. The login prints an address, asks for a code and stores it in ~/code,
  // and the status reports loggedIn as true as soon as that file is not empty.
  const agent = `#!/bin/sh
    case "$*" in
      "auth login --claudeai") echo https://claude.example/oauth; printf 'Paste code here > '; read code; echo $code > ~/code;;
      "auth status --json") echo '{"authMethod":"claude.ai","loggedIn":'$([ -s ~/code ] && echo true || echo false)}
    esac`;
  await writeFile(join(bus.folder, "download"), agent, { mode: 0o755 });
  // Stands in for curl: it skips its arguments up to -o and writes an install script to the file
  // named after it. That script copies the agent above into place.
  const curl = `#!/bin/sh\nwhile [ "$1" != -o ]; do shift; done; echo 'cp ~/download ~/agents/claude' > "$2"`;
  await writeFile(join(agentFolderOf(bus.folder), "curl"), curl, { mode: 0o755 });

  const card = await openAgentSettings(page, "Claude Code");
  await card.getByRole("button", { name: "Install Claude Code" }).click();
  const question = page.getByRole("alertdialog");
  // The question has to show the very command that is going to run.
  await question.getByText(localAgentCatalog.claude.installCommand).waitFor();
  await question.getByRole("button", { name: "Install" }).click();
  await card.getByRole("button", { name: "Sign in to Claude Code" }).click();
  await card.getByRole("button", { name: "Open sign-in page" }).click();
  expect(await application.openedAddress()).toBe("https://claude.example/oauth");
  await card.getByRole("textbox", { name: "Code from the browser" }).fill("1234");
  expect(await findBarriers(page)).toEqual([]);
  await card.getByRole("button", { name: "Send code" }).click();
  await card.getByText("Ready · signed in with your subscription").waitFor();
  // The line break comes from echo in the script, so the code itself arrived unchanged.
  expect(await readFile(join(bus.folder, "code"), "utf8")).toBe("1234\n");
  await closeSettings(page);
});

// Runs once for each agent id, with the same window and project, which is why the file and the key
// below carry the id.
test.for(localAgentIds)(
  "the real %s asks before an edit, makes it when allowed, and undo takes it back",
  async (id, { application, models, project }) => {
    const { page, bus } = application;
    const { name } = localAgentCatalog[id];
    await installRealAgent(id, bus.folder, models.url);

    const card = await openAgentSettings(page, name);
    // On a busy machine an agent can take longer to tell its version than the application waits.
    do await checkAgain(page);
    while (await card.getByText("Could not be checked").isVisible());
    await card.getByRole("button", { name: `Use an API key for ${name}` }).click();
    // The id in the key proves further down that this agent used its own key. The last test
    // searches for the beginning of it in the environment of processes.
    const key = `sk-made-up-key-for-${id}`;
    await card.getByPlaceholder("Paste your API key").fill(key);
    await page.keyboard.press("Enter");
    await card.getByText("Ready · signed in with your API key").waitFor();
    await closeSettings(page);

    await page.getByRole("button", { name: "New task", exact: true }).first().click();
    await page.getByRole("button", { name: /^Model/ }).click();
    await page.getByRole("option", { name }).click();
    const file = join(project, `${id}.txt`);
    // Set before the message is sent, because the agent asks the model as soon as it has the
    // message.
    models.step = { kind: "create", path: file, line: "Hello there" };
    await messageBox(page).fill("Write a greeting");
    await page.keyboard.press("Enter");

    await page.getByText("+Hello there").waitFor();
    // The change is already displayed, but nothing may be on disk before it is allowed.
    expect(existsSync(file)).toBe(false);
    await page.getByRole("button", { name: /^Allow/ }).click();
    await page.getByRole("article").getByText(finalAnswer).waitFor();
    expect(await readFile(file, "utf8")).toBe("Hello there\n");
    expect(models.headers.at(-1)).toContain(key);
    await page.getByRole("button", { name: "Undo", exact: true }).click();
    // The file did not exist before the step, so undoing it means deleting it.
    await expect.poll(() => existsSync(file)).toBe(false);
  },
);

test("the plan that the real Gemini CLI writes into its own folder is shown", async ({
  application,
  models,
  project,
}) => {
  const { page } = application;
  await page.evaluate(() => window.orvane.setPreferences({ mode: "plan" }));
  await page.reload();
  await page.getByRole("button", { name: "New task", exact: true }).first().click();
  await page.getByRole("button", { name: /^Model/ }).click();
  await page.getByRole("option", { name: localAgentCatalog.gemini.name }).click();
  // A first exchange whose purpose is the request it causes: the text sent to the model names the
  // folder for plans.
  await messageBox(page).fill("Hello");
  await page.keyboard.press("Enter");
  await page.getByRole("article").getByText(finalAnswer).waitFor();

  // Takes the path between backquotes that ends in /plans/. Without a match the folder is empty,
  // and the plan would land in the project itself.
  const [, folder = ""] = /`([^`]+\/plans\/)`/.exec(models.requests.at(-1) ?? "") ?? [];
  models.step = { kind: "create", path: join(project, folder, "sale.md"), line: "Everything gets cheaper" };
  await messageBox(page).fill("Plan a sale");
  await page.keyboard.press("Enter");
  await page.getByRole("article").getByText("Everything gets cheaper").waitFor();
});

test("no agent outlives the application, even when that is killed", async ({ application }) => {
  const findAgents = async () => {
    // Folders in /proc with a purely numeric name are processes.
    const ids = (await readdir("/proc")).filter((name) => /^\d+$/.test(name));
    // A process may end between listing and reading, or not be readable, and then counts as having
    // no variables. latin1 gives a character for any byte, so the content can't fail to decode.
    const variables = await Promise.all(
      ids.map((id) => readFile(`/proc/${id}/environ`, "latin1").catch(() => "")),
    );
    // The folder ties a process to this application and the key marks it as an agent, so other
    // programs on the machine are not counted.
    return variables.filter(
      (text) => text.includes(application.bus.folder) && text.includes("_API_KEY=sk-made-up"),
    );
  };
  // Without a running agent at this point, the empty list after the kill would prove nothing.
  expect(await findAgents()).not.toEqual([]);
  await application.kill();
  await expect.poll(findAgents).toEqual([]);
});
