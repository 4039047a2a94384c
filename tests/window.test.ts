/*
 * Drives the application's window through its page, mostly by what a person sees, and scripts the
 * model's side by queueing answers at the gateway before a message is sent. The tests cover
 * keyboard focus, the queue of messages, undo, attachments, permissions, further windows and open
 * dialogs. They share one application and run in order, so tabs, tasks and settings carry over:
 * the task "Make a file" from one test is looked up by a later one. A test that opens a second
 * window closes it again, because the others count windows.
 */
import { access } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect } from "vitest";
import { closedGate } from "../tools/gateway/gate.ts";
import { messageBox, startTask, test } from "./support/connected-test.ts";
import { createProject } from "./support/create-project.ts";

/**
 * "exact" matters for plain strings only; a regular expression matches as it is written.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
/**
 * Compares inside the page, where the element itself is at hand. Focus moves a little after the
 * click or key, so callers poll this.
 */
const isWriting = (page: Page) => messageBox(page).evaluate((field) => field === document.activeElement);
/**
 * An answer in which the model asks to run one command: touch("made") asks for "touch made".
 */
const touch = (name: string) => ({
  toolCalls: [{ name: "run_commands", input: { commands: [`touch ${name}`] } }],
});

async function chooseMode(page: Page, name: string): Promise<void> {
  await button(page, /^Permission mode/).click();
  await page.getByRole("option", { name }).click();
}

// The click removes the very button that had the focus, which would otherwise be left on nothing.
test("the focus goes to the composer when its control goes away", async ({ application }) => {
  const { page } = application;
  await button(page, "No, thanks").click();
  await expect.poll(() => isWriting(page)).toBe(true);
});

test("the focus goes to the composer when a queued message has been edited", async ({
  application: { page },
  gateway,
}) => {
  // An answer that never comes keeps the task running, so the next message stays in the queue.
  gateway.answer({ waitMs: Number.POSITIVE_INFINITY });
  await startTask(page, "Think for long");
  await messageBox(page).fill("And then");
  await page.keyboard.press("Enter");
  // Escape drops the edit and Control+Enter keeps it. So the text ends as "And then this"; had
  // Escape kept its part, it would be "And then this this", and the exact search below would fail.
  for (const key of ["Escape", "Control+Enter"]) {
    await button(page, "Edit queued message").click();
    await page.keyboard.type(" this");
    await page.keyboard.press(key);
    await expect.poll(() => isWriting(page)).toBe(true);
  }
  await page.getByText("And then this", { exact: true }).waitFor();
  // The queue is emptied first, so that no message is left to send when the task stops.
  await button(page, "Remove from queue").click();
  await button(page, "Stop").click();
  await page.getByText("Stopped.").waitFor();
});

test("a queued message waits while the person corrects it, also in another tab, and goes out corrected", async ({
  application: { page },
  gateway,
}) => {
  // Holds the first answer open until the test has the queued message in its editor.
  const end = closedGate();
  // The second answer is for the queued message, and shows that it went out.
  gateway.answer({ text: "Tidied.", endsAfter: end.opened }, { text: "It stays." });
  await startTask(page, "Tidy up");
  await messageBox(page).fill("Delete the old folder");
  await page.keyboard.press("Enter");
  await button(page, "Edit queued message").click();
  const editor = page.getByRole("textbox", { name: "Edit queued message" });
  // The answer ends in the first round, while the editor is empty: the message must neither be
  // sent nor vanish. In the second round the task has already ended, and the corrected text has to
  // survive the change of tabs as well.
  for (const text of ["", "Keep the old folder"]) {
    await editor.fill(text);
    end.open();
    await button(page, "Stop").waitFor({ state: "detached" });
    await button(page, "New tab").click();
    await page.getByText("What should we work on?").waitFor();
    await page.getByRole("main").getByRole("tab", { name: "Tidy up" }).click();
    expect(await editor.inputValue()).toBe(text);
  }
  await editor.press("Control+Enter");
  await page.getByText("It stays.").waitFor();
  await page.getByRole("article").getByText("Keep the old folder").waitFor();
  // What the model received counts, and not only what the window shows.
  expect(gateway.chats.at(-1)?.messages.at(-1)?.content).toBe("Keep the old folder");
});

// The long message has 151 lines. Its tags and "&amp;" must come back as the characters they are,
// and not be read as markup.
test.for([
  ["short", "Say hello"],
  ["long", `Say <b>hello</b> &amp; more${"\nline".repeat(150)}`],
])(
  "undo brings back what the composer held before a %s message was taken back",
  async ([, message = ""], { application: { page }, gateway }) => {
    gateway.answer({ text: "Hello." });
    await startTask(page, message);
    await page.getByText("Hello.", { exact: true }).waitFor();
    await messageBox(page).fill("And then");
    // This replaces the draft "And then" with the sent message, and a single undo has to reverse
    // that.
    await button(page, "Edit message").click();
    await expect.poll(() => messageBox(page).inputValue()).toBe(message);
    await messageBox(page).press("Control+z");
    expect(await messageBox(page).inputValue()).toBe("And then");
  },
);

// One undo must reach back into the first word. Taking back a single letter would leave "Say
// hell", which still contains "Say".
test("undo takes back more than a letter of what was typed", async ({ application: { page } }) => {
  await messageBox(page).pressSequentially("Say hello");
  await messageBox(page).press("Control+z");
  expect(await messageBox(page).inputValue()).not.toContain("Say");
});

test("the view follows a long second answer after a short first one", async ({ application, gateway }) => {
  const { page } = application;
  // Eighty paragraphs, meant to be taller than the window, so the end is in sight only if the view
  // has scrolled along.
  gateway.answer({ text: "Short." }, { text: `${"A line.\n\n".repeat(80)}The end.` });
  await startTask(page, "First");
  await page.getByText("Short.").waitFor();
  // While the first answer runs, the second message would be queued instead of sent.
  await button(page, "Stop").waitFor({ state: "detached" });
  await messageBox(page).fill("Second");
  await messageBox(page).press("Enter");
  // Runs in the page, so "innerHeight" is the height of that window.
  const isInSight = (end: Element) => end.getBoundingClientRect().bottom < innerHeight;
  await expect.poll(() => page.getByText("The end.").evaluate(isInSight)).toBe(true);
});

test("files are attached through the application's own dialog, and come back with a message that is taken back", async ({
  application,
  folder,
}) => {
  const { page } = application;
  await createProject(folder, { "one.txt": "1", "two.png": "2" });
  await button(page, "New task").first().click();
  await button(page, /^Add/).last().click();
  await page.getByRole("menuitem", { name: /^Attach/ }).click();
  const dialog = await application.dialogWith("Open");
  await dialog.getByRole("textbox").fill(`${folder}/`);
  await dialog.getByRole("option", { name: "one.txt" }).click();
  // Control adds to the selection, where a plain click would replace it.
  await dialog.getByRole("option", { name: "two.png" }).click({ modifiers: ["Control"] });
  await application.answerDialog("Open");
  await page.getByRole("button", { name: "Remove one.txt" }).waitFor();
  await page.getByRole("button", { name: "Remove two.png" }).waitFor();
  await messageBox(page).fill("Look at both");
  await messageBox(page).press("Enter");
  // Taking the message back must restore its text and both attachments. The picture returns as
  // "image.png" and not under its own name.
  await button(page, "Undo send").click();
  await expect.poll(() => messageBox(page).inputValue()).toBe("Look at both");
  await page.getByRole("button", { name: "Remove one.txt" }).waitFor();
  await page.getByRole("button", { name: "Remove image.png" }).waitFor();
});

test("a waiting task keeps its mode, and a typed message approves nothing", async ({
  application,
  gateway,
  folder,
}) => {
  const { page } = application;
  await createProject(folder, { "a.txt": "" });
  // The folder is chosen before the click that asks for it.
  await application.pickFile(folder);
  // Which of the two buttons is there depends on whether the application already has a project.
  await button(page, "Add a folder to get started")
    .or(button(page, /^Add project/))
    .first()
    .click();
  await button(page, "New task").first().click();
  await chooseMode(page, "Ask permission");
  // The first answer asks for the command; the second follows once the person has decided.
  gateway.answer(touch("made"), { text: "As you wish." });
  await startTask(page, "Make a file");
  const request = page.getByRole("group", { name: "Permission request" });
  await request.waitFor();

  // The mode is changed in a new tab while the task waits. The waiting task must still show "Ask"
  // when its tab is chosen again.
  await button(page, "New tab").click();
  await chooseMode(page, "Question");
  await page
    .getByRole("main")
    .getByRole("tab", { name: /Make a file/ })
    .click();
  expect(await button(page, /^Permission mode/).textContent()).toContain("Ask");

  // The message is sent while the request is open. "Deny" can still be clicked afterwards, so the
  // message has not settled the request.
  await messageBox(page).fill("No, do not make that file");
  await messageBox(page).press("Control+Enter");
  await page.getByRole("article").getByText("No, do not make that file").waitFor();
  await button(page, "Deny").click();
  await page.getByText("As you wish.").waitFor();
  // The file must not exist: neither the message nor the denial may have let the command run.
  await expect(access(join(folder, "made"))).rejects.toThrow();
  // "Deny" had the focus and is gone, as in the first test.
  await expect.poll(() => isWriting(page)).toBe(true);
});

test("a right click in a text field offers to paste", async ({ application }) => {
  const { page } = application;
  await messageBox(page).fill("twice ");
  await messageBox(page).press("Control+a");
  await messageBox(page).press("Control+c");
  // Ends the selection. With the text still selected, pasting would replace it and leave "twice "
  // once.
  await messageBox(page).press("End");
  await messageBox(page).click({ button: "right" });
  await page.getByRole("menuitem", { name: "Paste", exact: true }).click();
  await expect.poll(() => messageBox(page).inputValue()).toBe("twice twice ");
  // The composer is shared with the following tests, so no draft may stay behind.
  await messageBox(page).fill("");
});

test("a second window selects its task's project, and follows the settings without the focus", async ({
  application,
}) => {
  const { page } = application;
  // Finds the task that the permission test above has left behind.
  const thread = (await page.evaluate(() => window.orvane.listThreads())).find(
    ({ title }) => title === "Make a file",
  );
  await page.evaluate((id) => window.orvane.openThreadWindow(id), thread?.id ?? "");
  // The window opens in its own time, so the list is polled before its second entry is taken.
  await expect.poll(() => application.windows()).toHaveLength(2);
  const second = application.windows()[1] ?? page;
  await second.getByRole("navigation").getByText("Make a file").waitFor();
  // Set through the first window, so that the second has to hear of the change from the
  // application.
  await page.evaluate(() => window.orvane.setPreferences({ motion: "reduce" }));
  await second.locator(".motion-reduce").waitFor();
  await second.close();
});

test("a new key brings every window back to the gateway", async ({ application, gateway }) => {
  const { page } = application;
  const [thread] = await page.evaluate(() => window.orvane.listThreads());
  // Set up before the second window opens, so that this window meets the refusal.
  const refused = { status: 401, body: {} };
  gateway.answerAt("/api/v1/models", refused);
  await page.evaluate((id) => window.orvane.openThreadWindow(id), thread?.id ?? "");
  await expect.poll(() => application.windows()).toHaveLength(2);
  const second = application.windows()[1] ?? page;
  const refusal = second.getByRole("alert").getByText("API key is invalid");
  await refusal.waitFor();
  const connection = { gatewayUrl: gateway.url, apiKey: gateway.key };
  // Saved from the first window, while the message to disappear is in the second.
  await page.evaluate((given) => window.orvane.saveConnection(given), connection);
  await refusal.waitFor({ state: "detached" });
  await second.close();
});

test("the window's commands wait while a dialog is open", async ({ application: { page } }) => {
  const tabs = page.getByRole("tablist", { name: "Open tabs" }).getByRole("tab");
  const tabCount = await tabs.count();
  await page.keyboard.press("Control+,");
  const settings = page.getByRole("dialog", { name: "Settings" });
  await settings.waitFor();
  // These would open, close or switch tabs, or open other dialogs. The counts at the end show that
  // none of them did: as many tabs as before, and still one dialog.
  for (const key of ["j", "n", "t", "w", "k", "p", "i", "1"]) await page.keyboard.press(`Control+${key}`);
  // As an editor does that has loaded only now.
  await messageBox(page).evaluate((field) => field.focus());
  // The composer behind the dialog has just asked for the focus. The letters must still land in
  // the settings' search field.
  await page.keyboard.type("font size");
  await expect.poll(() => settings.getByRole("textbox").first().inputValue()).toBe("font size");
  expect([await tabs.count(), await page.getByRole("dialog").count()]).toEqual([tabCount, 1]);

  // Opens a menu of the menu bar and returns it. Escape has to close it before the next one is
  // opened.
  const menu = async (name: string) => {
    await page.getByRole("menuitem", { name, exact: true }).click();
    return page.getByRole("menu", { name });
  };
  // Entries that act on the window are off during the dialog, while those that do not concern it
  // stay usable.
  expect(await (await menu("File")).getByText("New Tab").isDisabled()).toBe(true);
  await page.keyboard.press("Escape");
  expect(await (await menu("Help")).getByText("Documentation").isEnabled()).toBe(true);
  await page.keyboard.press("Escape");

  // From a notification, the tray or the quick chat.
  const [thread] = await page.evaluate(() => window.orvane.listThreads());
  // Unlike the keys above, this request closes the dialog and shows the task.
  await page.evaluate((id) => window.orvane.openInMainWindow(id), thread?.id);
  await settings.waitFor({ state: "detached" });
  await page.getByRole("article").first().waitFor();
});

test("the focus stays among the quick prompts when a control there is switched off", async ({
  application: { page },
}) => {
  await page.keyboard.press("Control+t");
  await button(page, "Edit quick prompts").click();
  const prompts = page.getByRole("dialog", { name: "Quick prompts" });
  // Matches only if the focused element also has this label within the dialog, so waiting for it
  // is the check itself.
  const focused = (name: string) => page.locator(":focus").and(prompts.getByLabel(name, { exact: true }));
  await focused("New quick prompt").waitFor();
  // Starts at 4 because three prompts are there already. The seventeen added here make twenty, at
  // which the field for a new one is switched off and the focus goes to the last prompt.
  for (let number = 4; number <= 20; number++) {
    await page.keyboard.type(`Prompt ${number}`);
    await page.keyboard.press("Enter");
  }
  await focused("Quick prompt 20").waitFor();
  // The second prompt becomes the first, whose "Move up" is switched off, so the focus passes to
  // "Move down" beside it.
  await button(page, "Move up").nth(1).press("Enter");
  await focused("Move down").waitFor();
  // Nineteen prompts remain, so the field for a new one works again and takes the focus.
  await button(page, "Delete").first().press("Enter");
  await focused("New quick prompt").waitFor();
  await page.keyboard.press("Escape");
});

test("a command closes an open menu or palette first", async ({ application: { page } }) => {
  const tabs = page.getByRole("tablist", { name: "Open tabs" }).getByRole("tab");
  await tabs.first().click({ button: "right" });
  await page.getByRole("menu", { name: "Tab menu" }).waitFor();
  // The command must close the tab's menu and still open the palette.
  await page.keyboard.press("Control+k");
  await page.getByRole("dialog", { name: "Command palette" }).waitFor();
  expect(await page.getByRole("menu", { name: "Tab menu" }).count()).toBe(0);
  const tabCount = await tabs.count();
  // Here the key closes the palette alone; the number of tabs shows that no tab went with it.
  await page.keyboard.press("Control+w");
  await page.getByRole("dialog").waitFor({ state: "detached" });
  expect(await tabs.count()).toBe(tabCount);
  await page.keyboard.press("Control+k");
  await page.getByRole("dialog").waitFor();
  // Unlike Control+w, this closes the palette and also does its own work: one more tab.
  await page.keyboard.press("Control+t");
  await expect.poll(() => tabs.count()).toBe(tabCount + 1);
  expect(await page.getByRole("dialog").count()).toBe(0);
});
