/*
 * Drives the settings dialog of the running application through Playwright and checks the results
 * in the dialog's text, in the preferences read back through `window.orvane`, and in files on
 * disk. `openSection` reloads the window and returns a locator for the dialog; a locator looks its
 * element up again at each use, so that one value still works after later reloads. Native dialogs
 * have to be provided for: `pickFile` sets the file before the press that asks for it, and
 * `answerDialog` replies after the press. Changes are stored asynchronously, so checks of stored
 * values often poll. The tests that add a project or switch the language undo that at their end.
 */
import { mkdir, readdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { expect, onTestFinished } from "vitest";
import { openGlobalShortcuts } from "../src/desktop/linux/global-shortcuts.ts";
import { X11Display } from "../src/desktop/linux/x11-display.ts";
import { runChild } from "../src/shared/node/run-child.ts";
import { defaultPreferences, type Preferences } from "../src/shared/settings/preferences.ts";
import type { Application } from "./support/application.ts";
import { messageBox, startTask, test } from "./support/connected-test.ts";
import { SshServer } from "./support/ssh-server.ts";

const dialogOf = (page: Page) => page.getByRole("dialog", { name: "Settings" });
/**
 * `exact` counts for string names only, and keeps "Save" from also matching "Save environment
 * commands". Playwright ignores it for a regular expression, which must anchor itself.
 */
const button = (within: Locator | Page, name: string | RegExp) =>
  within.getByRole("button", { name, exact: true });
const stored = (page: Page) => page.evaluate(() => window.orvane.getSettings());
/**
 * The patch travels as an argument because the function runs inside the page, where variables of
 * this module do not exist. The answer of `setPreferences` is handed back, and the export test
 * reads the limit in force from it.
 */
const store = (page: Page, patch: Partial<Preferences>) =>
  page.evaluate((given) => window.orvane.setPreferences(given), patch);
/**
 * Reads the focus once, without waiting. A caller that expects the focus to move a little later
 * has to poll it.
 */
const hasFocus = (control: Locator) => control.evaluate((element) => element === document.activeElement);

/** Returns the settings dialog, opened on a section of a freshly loaded window. */
async function openSection(page: Page, name: string): Promise<Locator> {
  // The reload drops an open dialog and its drafts, so each call starts from what is stored. The
  // press then waits for the account button and focuses it, which gives the shortcut a known place
  // to start from.
  await page.reload();
  await page.getByRole("button", { name: /^Account menu/ }).press("Control+,");
  const settings = dialogOf(page);
  await settings.getByRole("tab", { name, exact: true }).press("Enter");
  return settings;
}

async function closeSettings(page: Page): Promise<void> {
  // Escape goes to whatever has the focus. Waiting until the dialog has left the document keeps
  // later lookups on the page from matching controls inside it.
  await page.keyboard.press("Escape");
  await dialogOf(page).waitFor({ state: "detached" });
}

/**
 * Uses the bus folder as the home folder, with the trash where the freedesktop layout puts it.
 * `readdir` rejects while that folder does not exist, so call this only after something has been
 * trashed.
 */
const trashed = ({ bus }: Application) => readdir(join(bus.folder, ".local/share/Trash/files"));

test("quick prompts are edited in the interface's language, and closing keeps what was typed", async ({
  application: { page },
}) => {
  const settings = await openSection(page, "Agent");
  const field = settings.getByRole("textbox", { name: "Quick prompts" });
  // Moves the caret behind the existing prompts. Without it the new line could land among them and
  // change the first prompt, which is compared below.
  await field.press("Control+End");
  await page.keyboard.type("\nCount the lines");
  // No save button is pressed: closing has to store the draft by itself, and the new prompt must
  // then appear as a button in the window.
  await closeSettings(page);
  await button(page, "Count the lines").waitFor();
  expect((await stored(page)).quickPrompts[0]).toBe(
    "Explain this project's structure and list the important files",
  );
});

test("what is typed into a field is kept when the application is told to end", async ({ application }) => {
  const settings = await openSection(application.page, "Agent");
  // A single key press leaves the focus in the field, so neither leaving the field nor closing the
  // dialog can have stored the text before the restart. The page is then read from `application`
  // again, not from a variable kept from before.
  await settings.getByRole("textbox", { name: "Global instructions" }).press("a");
  await application.restart();
  expect((await stored(application.page)).customInstructions).toBe("a");
});

test("a shortcut is recorded, refused while its keys are taken, and reset", async ({
  application: { page },
}) => {
  const settings = await openSection(page, "Shortcuts");
  const { keyboard } = page;
  const change = (title: string) => button(settings, `Change shortcut for ${title}`);
  // One Enter starts the recording, and the presses that follow go to the same recorder: each
  // refusal shows its alert and keeps listening. Shift+A is refused because Shift alone does not
  // count as a modifier.
  await change("Command palette").press("Enter");
  await keyboard.press("Shift+A");
  await settings.getByRole("alert").getByText("Include at least one modifier key").waitFor();
  await keyboard.press("Control+q");
  await settings.getByRole("alert").getByText("Quit Tavrino").waitFor();
  // Its default is written "Ctrl+Tab", and the press is read as "CmdOrCtrl+Tab".
  await keyboard.press("Control+Tab");
  await settings.getByRole("alert").getByText("already used by “Next tab”").waitFor();
  // Escape ends the recording only. The dialog stays open, and nothing has been stored by the
  // refused presses.
  await keyboard.press("Escape");
  expect((await stored(page)).shortcuts).toEqual({});

  // Names no control on purpose: Enter reaches the "Command palette" button only if the cancelled
  // recording has left the focus there.
  await keyboard.press("Enter");
  await keyboard.press("Control+Alt+p");
  await change("New tab").press("Enter");
  // Accepted only because the step before moved "Command palette" off Ctrl+K. In the other order
  // these keys would still be taken.
  await keyboard.press("Control+k");
  await change("Close tab").press("Enter");
  // Backspace removes the shortcut. It is stored as an empty string, which differs from a missing
  // entry: missing means the default applies.
  await keyboard.press("Backspace");
  await expect
    .poll(async () => (await stored(page)).shortcuts)
    .toEqual({ "command-palette": "CmdOrCtrl+Alt+P", "new-tab": "CmdOrCtrl+K", "close-tab": "" });
  // The default of "Command palette" is Ctrl+K, which "New tab" now holds, so resetting this row
  // alone would give two commands the same keys. "Reset all" has no such conflict, since "New tab"
  // gives the keys up as well.
  expect(await button(settings, "Reset shortcut for Command palette to default").isDisabled()).toBe(true);

  await button(settings, "Reset all").press("Enter");
  await expect.poll(async () => (await stored(page)).shortcuts).toEqual({});
  expect(await hasFocus(change("Command palette"))).toBe(true);

  // The row's title does not contain this text, so it can only be found by its keys, and lower
  // case has to match too.
  await settings.getByRole("textbox", { name: "Search settings" }).fill("ctrl+shift+t");
  await change("Reopen closed tab").waitFor();
});

test("a section that is opened from elsewhere is in sight in the list of sections", async ({
  application: { page },
}) => {
  await page.reload();
  await page.getByRole("button", { name: /^Account menu/ }).click();
  await page.getByRole("menuitem", { name: "Keyboard shortcuts" }).click();
  // Asking for the selected tab makes the measurement below wait until the section has really been
  // opened.
  const tab = dialogOf(page).getByRole("tab", { name: "Shortcuts", selected: true });
  // The distance in pixels by which the tab's lower edge lies below that of its list. With the tab
  // ending at 640 and the list at 600 it is 40, and the tab is out of sight; zero or less means it
  // ends inside. One pixel is allowed for fractional layout.
  const distance = await tab.evaluate((element) => {
    const list = element.parentElement?.getBoundingClientRect();
    return element.getBoundingClientRect().bottom - (list?.bottom ?? 0);
  });
  expect(distance).toBeLessThanOrEqual(1);
});

test("a project's instructions, actions and checks are edited on its card", async ({
  application,
  folder,
}) => {
  const { page } = application;
  // Both files feed the suggestions used below: AGENTS.md supplies the instructions, and
  // tsconfig.json leads to the check `npx tsc --noEmit`. They must exist before the suggestions
  // are asked for.
  await writeFile(join(folder, "AGENTS.md"), "Use tabs.");
  await writeFile(join(folder, "tsconfig.json"), "{}");
  await application.pickFile(folder);
  await page.evaluate(() => window.orvane.addProject());
  // Reads the stored project anew on each call, so it can be polled. It gives undefined while the
  // folder is not in the list.
  const project = async () => (await stored(page)).projects.find(({ path }) => path === folder);
  const settings = await openSection(page, "Projects");

  const instructions = settings.getByRole("textbox", { name: /^Instructions for project/ });
  await instructions.fill("x".repeat(6001));
  // Escape would normally close the dialog. With a draft that cannot be stored it has to stay open
  // and say why.
  await page.keyboard.press("Escape");
  await settings.getByText("Too long").waitFor();
  await button(settings, "Suggest from AGENTS.md / CLAUDE.md").press("Enter");
  await expect.poll(() => instructions.inputValue()).toBe("Use tabs.");
  // A suggestion only fills the field. Nothing is stored until "Confirm and save" is pressed
  // further down.
  expect((await project())?.instructions).toBeUndefined();

  await button(settings, "Suggest from project").press("Enter");
  await button(settings, "Confirm and save").waitFor();
  await button(settings, "Add action").press("Enter");
  await page.keyboard.type("Test");
  await settings.getByRole("textbox", { name: "Action command" }).fill("npm test");
  await button(settings, "No shortcut").press("Enter");
  // A bare letter must not become a shortcut, and the recorder must still be listening for the
  // next two presses. Ctrl+K is then refused because a command of the application uses it.
  await page.keyboard.press("t");
  await page.keyboard.press("Control+k");
  await settings.getByRole("alert").getByText("Ctrl+K is already used by “Command palette”").waitFor();
  await page.keyboard.press("Control+Alt+t");
  await button(settings, "Save environment commands").press("Enter");
  // Declining must keep the typed action, since the next press saves the same draft without
  // entering it again.
  await application.answerDialog("Cancel");
  await settings.getByRole("alert").getByText("were not approved").waitFor();
  await button(settings, "Save environment commands").press("Enter");
  await application.answerDialog("Allow commands and save");
  await page.getByText("Saved environment settings").waitFor();

  // Saving one block has left the other's draft alone.
  await button(settings, "Confirm and save").press("Enter");
  await application.answerDialog("Allow check commands and enable");
  await expect.poll(project).toMatchObject({
    instructions: "Use tabs.",
    actions: [{ name: "Test", command: "npm test", shortcut: "CmdOrCtrl+Alt+T" }],
    lintLoop: { enabled: true, commands: ["npx tsc --noEmit"] },
  });
  await page.evaluate((path) => window.orvane.removeProject(path), folder);
});

test("a server is added, trusted by its fingerprint, used, and refused once its key has changed", async ({
  application,
  gateway,
}) => {
  const { page } = application;
  // `await using` stops the server when the test's scope ends, also when an expectation fails.
  await using server = await SshServer.start();
  await mkdir(join(server.home, "app"));
  const settings = await openSection(page, "SSH");
  await button(settings, "Add connection").press("Enter");
  await page.keyboard.type("Build");
  await settings.getByRole("textbox", { name: "Host" }).fill("127.0.0.1");
  const port = settings.getByRole("textbox", { name: "Port" });
  // Zero lies just below the accepted range of 1 to 65535, so the form has to refuse it before any
  // connection is tried.
  await port.fill("0");
  await button(settings, "Save").press("Enter");
  await settings.getByRole("alert").getByText("The port must be a number from 1 to 65535.").waitFor();
  // The trailing letter must not get in the way: with a port of 2222 the field is given "2222x",
  // and the connection still has to reach 2222.
  await port.fill(`${server.port}x`);
  await application.pickFile(server.identityFile);
  await button(settings, "Choose…").press("Enter");
  await expect
    .poll(() => settings.getByRole("textbox", { name: "Key file" }).inputValue())
    .toBe(server.identityFile);
  await button(settings, "Save").press("Enter");

  const question = page.getByRole("alertdialog", { name: "Trust the key of “Build”?" });
  // `ssh-keygen -l` prints the key's length, its fingerprint and more, separated by spaces, so the
  // second word is the fingerprint. Taking it from the key file makes the comparison independent
  // of what the application computed.
  const hostKey = await runChild("ssh-keygen", ["-l", "-f", join(server.home, "../host-key.pub")]);
  const [, fingerprint] = hostKey.stdout.toString().split(" ");
  expect(await question.getByRole("listitem").textContent()).toContain(fingerprint);
  await button(question, "Trust and connect").press("Enter");
  await settings.getByText(`Connected. Home folder: ${server.home}`).waitFor();
  await closeSettings(page);

  await page.getByRole("button", { name: /^Where it runs/ }).press("Enter");
  await page.getByRole("menu").getByText("Build", { exact: true }).click();
  await page.getByRole("button", { name: /^Project:/ }).press("Enter");
  await page.getByText("Add a folder on the server…").click();
  await page.getByRole("textbox", { name: "Folder path on the server" }).fill("~/app");
  await page.keyboard.press("Enter");
  await page.getByText("“app” added.").waitFor();
  // The answers are queued before the message is sent. The first makes the task run a command, and
  // the second ends it once the command's result has gone back.
  gateway.answer(
    { toolCalls: [{ name: "run_commands", input: { commands: ["pwd > where.txt"] } }] },
    { text: "That is where I am." },
  );
  await messageBox(page).fill("Where are you?");
  await page.keyboard.press("Enter");
  await page.getByText("That is where I am.").waitFor();
  // The command wrote to a relative path, so the file's place proves that it ran on the server and
  // inside the added folder.
  expect(await readdir(join(server.home, "app"))).toEqual(["where.txt"]);

  // From here the stored fingerprint no longer fits. The connection must fail with an alert
  // instead of asking for trust again.
  await server.renewHostKey();
  await openSection(page, "SSH");
  await button(settings, "Test Build").press("Enter");
  await settings.getByRole("alert").getByText("has changed since it was trusted").waitFor();
  // `count` does not wait, so it is read only after the alert has appeared, when the outcome of
  // the test connection is known.
  expect(await question.count()).toBe(0);

  await button(settings, "Remove Build").press("Enter");
  const removal = page.getByRole("alertdialog", { name: "Remove “Build”?" });
  await removal.getByText("Its folder is also removed").waitFor();
  await button(removal, "Remove").press("Enter");
  await settings.getByText("No SSH connections yet.").waitFor();
  expect((await stored(page)).projects).toEqual([]);
});

test("what a task has cost counts against the limits, in the chosen currency", async ({
  application: { page },
  gateway,
}) => {
  // Limits are stored in dollars and only shown in the currency: 1000 at a rate of 0.5 becomes the
  // €500.00 expected below.
  await store(page, { defaultModel: "gpt-6.2-sol", dailyLimitUsd: 1000, currency: "EUR", usdRate: 0.5 });
  gateway.answer({ text: "That was a lot.", usage: { inputTokens: 100_000, outputTokens: 20_000 } });
  await page.reload();
  await startTask(page, "Read everything");
  await page.getByText("That was a lot.").waitFor();
  // Adds up the cost of all threads. One without statistics counts as zero, so the poll simply
  // goes on until the finished task has been priced.
  const spentUsd = async () => {
    const threads = await page.evaluate(() => window.orvane.listThreads());
    return threads.reduce((sum, { stats }) => sum + (stats?.costUsd ?? 0), 0);
  };
  await expect.poll(spentUsd).toBeGreaterThan(0.1);

  const settings = await openSection(page, "Spending");
  const meter = settings.getByRole("meter", { name: "Today limit" });
  // A missing attribute gives null, which `Number` turns into 0, so the check fails then too.
  expect(Number(await meter.getAttribute("value"))).toBeGreaterThan(0.1);
  await settings.getByText("/ €500.00").waitFor();
  expect(await settings.getByRole("meter").count()).toBe(1);
});

test("the audit log and the screenshots say their size and go to the trash", async ({ application }) => {
  const { page, dataFolder } = application;
  // Each line is 12 characters and a line break, 13 bytes, so two of them make the "2 entries · 26
  // B" shown in the section. The 2048 bytes of the picture become "2.0 KB" in the same way.
  await writeFile(join(dataFolder, "audit.jsonl"), '{"tool":"a"}\n{"tool":"b"}\n');
  await mkdir(join(dataFolder, "screens"), { recursive: true });
  await writeFile(join(dataFolder, "screens/one.png"), Buffer.alloc(2048));

  const settings = await openSection(page, "Security");
  await settings.getByText("2 entries · 26 B").waitFor();
  await button(settings, "Clear log").press("Enter");
  // Looked up on the page and not in the settings, because the confirmation need not lie inside
  // that dialog.
  await button(page, "Move to Trash").press("Enter");
  await settings.getByText("No entries yet").waitFor();

  await openSection(page, "Data & Privacy");
  await button(settings, "Clear screenshots (2.0 KB)").press("Enter");
  await button(page, "Move to Trash").press("Enter");
  await page.getByText("1 screenshot moved to").waitFor();
  // The label contains the size, so a pattern is used: the button has to be gone whatever size it
  // would show.
  await button(settings, /^Clear screenshots/).waitFor({ state: "detached" });
  // `readdir` promises no order, hence the sorting.
  expect((await trashed(application)).toSorted()).toEqual(["audit.jsonl", "one.png"]);
});

test("exported settings come back, except what the organisation has locked, and no secret leaves", async ({
  application,
  gateway,
  folder,
}) => {
  const { page } = application;
  const file = join(folder, "settings.json");
  // Starting from the defaults leaves exactly three preferences that differ, and the diagnostics
  // must name those three and no other.
  await store(page, {
    ...defaultPreferences,
    editorTabSize: 8,
    dailyLimitUsd: 5,
    customInstructions: "Call me Ada",
  });
  const settings = await openSection(page, "About");
  await button(settings, "Copy diagnostics").click();
  await page.getByText("Diagnostics copied to clipboard.").waitFor();
  const search = settings.getByRole("textbox", { name: "Search settings" });
  // Pasting into the search field is how the test reads the clipboard. The diagnostics may name a
  // changed setting but not reveal its text.
  await search.press("Control+v");
  const diagnostics = await search.inputValue();
  expect(diagnostics).toContain("Non-default settings: customInstructions, dailyLimitUsd, editorTabSize");
  expect(diagnostics).not.toContain("Call me Ada");

  // This choice serves the export and both imports below, which therefore all use the same file.
  await application.pickFile(file);
  await settings.getByRole("tab", { name: "Data & Privacy" }).press("Enter");
  await button(settings, "Export").press("Enter");
  await page.getByText("Settings exported.").waitFor();
  expect(diagnostics + (await readFile(file, "utf8"))).not.toContain(gateway.key);

  // Back to the defaults, so that whatever differs after the import must have come from the file.
  await store(page, defaultPreferences);
  // The file holds a daily limit of 5 while the policy locks it at 50. Of the three exported
  // changes only the tab size is imported, hence "1 preference"; the global instructions are
  // merely listed for the user to check.
  gateway.service.policy = {
    schema: 1,
    revision: "2",
    settings: { dailyLimitUsd: { value: 50, locked: true, source: "global" } },
    blockedCommands: ["npm publish"],
  };
  await settings.getByRole("tab", { name: "Security" }).press("Enter");
  await button(settings, "Check now").press("Enter");
  await settings.getByText("1 setting is locked").waitFor();
  await settings.getByText("Blocked commands: npm publish").waitFor();

  await settings.getByRole("tab", { name: "Data & Privacy" }).press("Enter");
  await button(settings, "Import").press("Enter");
  await page.getByText("Imported: 1 preference, 0 projects, 0 profiles.").waitFor();
  await settings.getByText("Not imported, so check these on this computer: Global instructions").waitFor();
  await expect.poll(() => hasFocus(button(settings, "Import"))).toBe(true);
  expect(await stored(page)).toMatchObject({ editorTabSize: 8, dailyLimitUsd: 50 });
  // The lock also holds for a direct call: asking for 1 still gives back 50.
  expect((await store(page, { dailyLimitUsd: 1 })).dailyLimitUsd).toBe(50);

  await settings.getByText("Task history").waitFor();
  const imported = { orvaneSettings: 1, preferences: { locale: "de" } };
  await writeFile(file, JSON.stringify(imported));
  await button(settings, "Import").press("Enter");
  await page.getByText("Aufgabenverlauf").waitFor();
  // Later lookups go by English names, so the language is put back before the window is loaded
  // again.
  await store(page, { locale: "en" });
  await page.reload();
});

test("a row says so while the desktop lacks its service, and a refused shortcut is reported", async ({
  application,
}) => {
  const { page } = application;
  const settings = await openSection(page, "Notifications & System");
  const tray = settings.getByRole("switch", { name: /icon$/ });
  await settings.getByText("This desktop has no panel that shows application icons.").waitFor();
  expect(await tray.count()).toBe(0);

  const panel = await application.bus.connect();
  // Owning this bus name is how a desktop announces a panel for status icons. The section is
  // opened again afterwards, so that its rows are worked out with the name present.
  await panel.takeName("org.kde.StatusNotifierWatcher");
  await openSection(page, "Notifications & System");
  await settings.getByText("This desktop has no notification service.").first().waitFor();
  expect(await tray.count()).toBe(1);

  const env = { DISPLAY: application.displayName, XAUTHORITY: process.env.XAUTHORITY };
  // A second connection to the same display plays another program. X11 lets one client hold a key
  // combination at a time, so it must register the keys before the application tries to.
  const otherProgram = await X11Display.open(env);
  onTestFinished(() => otherProgram?.close());
  expect(await openGlobalShortcuts(otherProgram, env).register("Control+Alt+N", () => {})).toBe(true);
  const choose = async (name: string) => {
    await button(settings, /^Global shortcut:/).press("Enter");
    await settings.getByRole("option", { name, exact: true }).click();
  };
  const refusal = settings.getByRole("alert").getByText("Control+Alt+N could not be registered");
  await choose("Ctrl+Alt+N");
  await refusal.waitFor();
  // Turning the shortcut off has to clear the report as well, since nothing is being refused any
  // more.
  await choose("Off");
  await refusal.waitFor({ state: "detached" });
});
