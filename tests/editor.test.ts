/*
 * Drives the editor, file tree, search, diff tabs and terminal as a person would, mostly by
 * keyboard, and compares the page with the files on disk. The tests usually create a project in a
 * folder, show it in the application and then act on it. Keys go to whatever has the focus, so the
 * waits between steps, above all those for a focused editor or terminal, decide where the next key
 * lands. Preferences are changed directly through the page's bridge, and a simulated window focus
 * follows where an open view has to take them up.
 */
import { readFile, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect } from "vitest";
import type { Preferences } from "../src/shared/settings/preferences.ts";
import { findBarriers } from "./support/accessibility.ts";
import { messageBox, startTask, test } from "./support/connected-test.ts";
import { createProject } from "./support/create-project.ts";
import { quickOpen, showProject } from "./support/show-project.ts";

const shop = {
  "src/cart.ts": 'import { price } from "./price.js";\n\nexport const total = price("tea");\n',
  "src/price.js": "// Prices\n\n\n\n\nexport function price(item) {\n  return item.length;\n}\n",
  "notes.txt": "one\n",
};

const setPreferences = (page: Page, change: Partial<Preferences>) =>
  page.evaluate((given) => window.orvane.setPreferences(given), change);
/** Waits until the editor shows the text and has the keyboard. */
const editorWith = (page: Page, text: string) =>
  page.locator(".monaco-editor.focused .view-lines").getByText(text).first().waitFor();
const tabOf = (page: Page, path: string) => page.getByRole("region", { name: path, exact: true });
/**
 * Only dispatches the event in the page; the real window neither loses nor gains focus.
 */
const comeBackToWindow = (page: Page) => page.evaluate(() => dispatchEvent(new Event("focus")));

test("a person finds code in the tree and by search, follows it, and asks about it", async ({
  application,
  folder,
}) => {
  const { page } = application;
  const { keyboard } = page;
  await createProject(folder, shop);
  await showProject(application, folder);

  await keyboard.press("Control+Shift+E");
  // Matching the focused element and the tree item together holds the key back until the tree has
  // the keyboard. ArrowRight then unfolds the folder, and its children must be there before
  // ArrowDown can reach one.
  await page
    .locator(":focus")
    .and(page.getByRole("treeitem", { name: "src" }))
    .press("ArrowRight");
  await page.getByRole("treeitem", { name: "cart.ts" }).waitFor();
  await keyboard.press("ArrowDown");
  await keyboard.press("Enter");
  await editorWith(page, "total");
  await keyboard.press("Control+l");
  await page.getByLabel("Go to line (1–4):").fill("3:24");
  await keyboard.press("Enter");
  await keyboard.press("F12");
  await tabOf(page, "src/price.js").getByRole("button", { name: "Line 6" }).waitFor();
  await page.getByRole("button", { name: "Go back in editor" }).click();
  await tabOf(page, "src/cart.ts").getByRole("button", { name: "Line 3" }).waitFor();
  await page.getByRole("button", { name: "Go forward in editor" }).click();
  await editorWith(page, "length");
  await page.getByRole("button", { name: "Find references" }).click();
  // The three are the import, the call and the definition itself.
  await page.getByText("References (3)").waitFor();
  // Limited to the peek widget, because other buttons can have names that start with "Close" too.
  await page
    .getByRole("button", { name: /^Close/ })
    .and(page.locator(".peekview-widget *"))
    .click();
  await page.getByRole("button", { name: "Line blame" }).click();
  await tabOf(page, "src/price.js").getByText("Ada Lovelace").waitFor();

  await keyboard.press("Control+Shift+F");
  await page.getByRole("textbox", { name: "Search in project" }).fill("tea");
  await page.getByText("1 result in 1 file").waitFor();
  expect(await findBarriers(page)).toEqual([]);
  await keyboard.press("ArrowDown");
  await keyboard.press("Enter");
  await editorWith(page, "total");
  await keyboard.press("Control+Shift+L");
  // The whole line is quoted along with its path and number, though nothing but the search result
  // was selected.
  await expect
    .poll(() => messageBox(page).inputValue())
    .toBe('@src/cart.ts (line 3):\n```\nexport const total = price("tea");\n```\n');
  await messageBox(page).fill("");

  // Arrow keys go from tab to tab, also past those of files.
  await page.getByRole("tab", { selected: true, name: "New task" }).focus();
  for (const name of ["cart.ts", "price.js"]) {
    await keyboard.press("ArrowRight");
    await page.locator(":focus").and(page.getByRole("tab", { name })).waitFor();
  }
});

test("an agent's change shows in the open file, and is not overwritten by an automatic save", async ({
  application,
  gateway,
  folder,
}) => {
  const { page } = application;
  const { keyboard } = page;
  const onDisk = () => readFile(join(folder, "notes.txt"), "utf8");
  await createProject(folder, shop);
  // With "delay" the editor saves by itself, so the first check of the disk below needs no save
  // shortcut.
  await setPreferences(page, { mode: "auto", editorAutoSave: "delay" });
  await showProject(application, folder);
  await quickOpen(page, "notes.txt");
  await editorWith(page, "one");

  const input = "*** Begin Patch\n*** Update File: notes.txt\n@@\n-one\n+two\n*** End Patch";
  gateway.answer({ toolCalls: [{ name: "apply_patch", input: { input } }] }, { text: "Two it is." });
  await startTask(page, "Make it two");
  await page.getByRole("button", { name: /1 file changed/ }).click();
  await page.getByTitle("Open in editor").click();
  await editorWith(page, "two");
  // After the patch the file is "two" and a newline, so its end is an empty second line. Typing
  // there gives "two\nthree".
  await keyboard.press("Control+End");
  await keyboard.insertText("three");
  await expect.poll(onDisk).toBe("two\nthree");

  // The file changes behind the editor's back, and the next keystroke leaves unsaved edits on top
  // of it. The automatic save must then hold off and leave "theirs" on disk.
  await writeFile(join(folder, "notes.txt"), "theirs\n");
  await keyboard.insertText("!");
  await page.getByText("Changed on disk while you have unsaved edits: notes.txt").waitFor();
  expect(await onDisk()).toBe("theirs\n");
  // Saving by hand is a decision by the person, so it does replace the other text.
  await keyboard.press("Control+s");
  await expect.poll(onDisk).toBe("two\nthree!");

  await setPreferences(page, { editorAutoSave: "blur", editorFontSize: 20, editorTabSize: 8 });
  await comeBackToWindow(page);
  // The new font size shows that the preferences have arrived. Pressing Tab earlier could still
  // indent by the old tab size.
  await page.locator('.view-lines[style*="font-size: 20px"]').waitFor();
  await keyboard.press("Enter");
  await keyboard.press("Tab");
  // Moving to a new tab takes the focus from the editor, which triggers the save under "blur". The
  // Tab key has put in eight blanks, as the tab size asks.
  await keyboard.press("Control+t");
  await expect.poll(onDisk).toBe(`two\nthree!\n${" ".repeat(8)}`);
  await keyboard.press("Control+Shift+E");
  await page.getByRole("treeitem", { name: "notes.txt Modified" }).waitFor();
  expect(await findBarriers(page)).toEqual([]);
  await setPreferences(page, { editorAutoSave: "off" });
});

test("a file that is indented with tabs gets no blanks", async ({ application, folder }) => {
  const { keyboard } = application.page;
  await createProject(folder, { Makefile: "all:\n\techo one\n" });
  await showProject(application, folder);
  await quickOpen(application.page, "Makefile");
  await editorWith(application.page, "one");
  // Ends up behind "echo one": the last line is empty, so one step up and End reach the recipe
  // line. Enter must then carry over its tab by itself, as the inserted text has none.
  for (const key of ["Control+End", "ArrowUp", "End", "Enter"]) await keyboard.press(key);
  await keyboard.insertText("echo two");
  await keyboard.press("Control+s");
  await expect.poll(() => readFile(join(folder, "Makefile"), "utf8")).toBe("all:\n\techo one\n\techo two\n");
});

test("a link in an answer opens the line of a project's file in the editor, once confirmed", async ({
  application,
  gateway,
  folder,
}) => {
  const { page } = application;
  await createProject(folder, { "docs/résumé 2.txt": "one\nlinked text\n" });
  await showProject(application, folder);
  // The angle brackets let the Markdown target contain a blank, and "#L2" names the line. The
  // accented letters check that the path survives being turned into a link and back.
  gateway.answer({ text: "It is in [the summary](<docs/résumé 2.txt#L2>)." });
  await startTask(page, "Where is it?");
  await page.getByRole("button", { name: "Branch from here" }).nth(1).waitFor();
  await page.getByRole("link", { name: "the summary" }).click();
  // Notes the tag of whatever receives focus from here on. It is installed before the confirmation
  // so that no brief stop is missed, and kept on the window because a later call has to read it.
  await page.evaluate(() => {
    const focused: string[] = [];
    Object.assign(window, { focused });
    addEventListener("focusin", ({ target }) => focused.push((target as Element).tagName));
  });
  await page.getByRole("alertdialog").getByRole("button", { name: "OK" }).click();
  await editorWith(page, "linked text");
  await expect.poll(() => page.locator(".active-line-number").textContent()).toBe("2");
  // While the editor loads, arrow keys must not resize the sidebar.
  expect(await page.evaluate(() => Reflect.get(window, "focused"))).not.toContain("HR");
});

test("a diff tab compares with the last commit, and edits the working copy", async ({
  application,
  folder,
}) => {
  const { page } = application;
  await createProject(folder, shop);
  // Written after the project was created, so the working copy says "two" while the last commit
  // still says "one".
  await writeFile(join(folder, "notes.txt"), "two\n");
  await showProject(application, folder);
  // Plants a diff tab in the stored tabs and asks for them to be restored, so the reload opens it.
  // The key joins root and path with a null character, which neither can contain, and "active" has
  // to repeat it exactly.
  await page.evaluate(async (root) => {
    await window.orvane.setPreferences({ startup: "restore" });
    const key = `diff:${root}\0notes.txt`;
    const tabs = [{ key, kind: "diff", root, path: "notes.txt" }];
    localStorage.setItem("orvane.tabs.v2", JSON.stringify({ tabs, active: key }));
  }, folder);
  await page.reload();
  await page.locator(".original .view-lines").getByText("one").waitFor();
  await page.locator(".modified .line-insert").first().waitFor();
  await editorWith(page, "two");
  await page.keyboard.insertText("undone");
  await page.getByRole("menuitem", { name: "Edit", exact: true }).click();
  await page.getByRole("menuitem", { name: "Undo" }).click();
  // The undo must have reached the text before more is typed. The "!" then lands at the start,
  // which gives "!two".
  await page.getByText("undone").waitFor({ state: "detached" });
  await page.keyboard.insertText("!");
  await page.keyboard.press("Control+s");
  await page.getByText("Saved notes.txt").waitFor();
  expect(await readFile(join(folder, "notes.txt"), "utf8")).toBe("!two\n");
  // As after a change in another window.
  await setPreferences(page, { locale: "de" });
  await comeBackToWindow(page);
  await page.getByRole("main").getByRole("tab").getByText("Diff", { exact: true }).waitFor();
  await page.keyboard.press("Control+w");
  await page.getByText("Woran wollen wir arbeiten?").waitFor();
  await setPreferences(page, { locale: "en" });
});

test("what can't be shown says so", async ({ application, folder }) => {
  const { page } = application;
  // One file is a single line of a million characters, yet below the limit of 2 MB. The other, at
  // three million bytes, is above it but fits once the limit is raised to 4 MB.
  await createProject(folder, { "line.txt": "x".repeat(1_000_000), "large.txt": "y".repeat(3_000_000) });
  // In Latin-1 the "é" is one byte, which is not valid UTF-8 at the end of a file, so the file
  // counts as binary.
  await writeFile(join(folder, "latin.txt"), Buffer.from("café", "latin1"));
  await showProject(application, folder);
  await quickOpen(page, "latin.txt");
  await page.getByText("This is a binary file and cannot be opened in the editor.").waitFor();
  await quickOpen(page, "large.txt");
  await page.getByText("File is larger than 2 MB").waitFor();
  await setPreferences(page, { editorLargeFileMB: 4 });
  await comeBackToWindow(page);
  await tabOf(page, "large.txt").getByText("yyy").first().waitFor();
  await quickOpen(page, "line.txt");
  await editorWith(page, "xxx");

  // With the folder gone, the file tree has to report an error instead of looking like an empty
  // project.
  await rm(folder, { recursive: true });
  await page.getByRole("tab", { name: "Files" }).click();
  await page.getByRole("navigation").getByRole("alert").waitFor();
});

test("a terminal keeps its shell while hidden, and a project action spares a half-typed line", async ({
  application,
  folder,
}) => {
  const { page } = application;
  await createProject(folder, shop);
  await showProject(application, folder);
  const actions = [{ name: "Sum", command: "echo sum=$((20 + 22))", shortcut: "" }];
  // Both run at once because saving waits for the dialog to be answered. Awaiting the save first
  // would never get as far as the answer.
  await Promise.all([
    page.evaluate((given) => window.orvane.saveProjectEnvironment(given), { path: folder, actions }),
    application.answerDialog("Allow commands and save"),
  ]);
  // Set before the first terminal opens, so that its shell starts with the variable. "hello-one"
  // joins its value with the content of notes.txt.
  await setPreferences(page, { terminalEnv: "GREETING=hello", terminalFontSize: 18 });
  const panel = page.getByRole("region", { name: "Terminal" });
  // Matches only while a terminal has the keyboard, so waiting on it also makes sure that typed
  // text goes there.
  const screen = panel.locator(".xterm.focus .xterm-rows");

  await page.getByRole("tab", { name: "Files" }).click();
  await page.keyboard.press("Control+j");
  await screen.waitFor();
  await page.keyboard.type('echo "$GREETING-$(cat notes.txt)"\n');
  await screen.getByText("hello-one").waitFor();
  await comeBackToWindow(page);
  await expect.poll(() => screen.evaluate((rows) => getComputedStyle(rows).fontSize)).toBe("18px");
  await page.keyboard.press("Control+`");
  await page.getByRole("button", { name: "Show terminal" }).click();
  // The earlier output is still there, so hiding the panel did not replace the terminal with a
  // fresh one.
  await screen.getByText("hello-one").waitFor();

  await page.evaluate(() => navigator.clipboard.writeText("echo pasted-$((1 + 1))"));
  await panel.locator(".xterm.focus .xterm-screen").click({ button: "right" });
  await page.getByRole("menuitem", { name: "Paste", exact: true }).click();
  // The pasted command must show up before Enter is pressed. "pasted-2" can come only from the
  // shell working out the sum, not from the pasted text.
  await screen.getByText("echo pasted").waitFor();
  await page.keyboard.press("Enter");
  await screen.getByText("pasted-2").waitFor();

  // Left without Enter. Had the action typed into this shell, the line would have become an "rm"
  // with the action's words as arguments; "sum=42" shows that it ran as a command of its own.
  await page.keyboard.type("rm ");
  await panel.getByRole("button", { name: "Sum", exact: true }).click();
  await screen.getByText("sum=42").waitFor();
  expect(await findBarriers(page)).toEqual([]);
  // Far more output than the page takes at once, so it has to pause and resume the shell.
  await page.keyboard.type("seq 300000\n");
  // Waits for the last number but one, since "300000" also stands in the typed command and would
  // match at once.
  await screen.getByText("299999").waitFor();
  // Ends the shell of the action's terminal, which stays listed as exited until closed. Closing it
  // gives the keyboard back to the first terminal, with its output intact.
  await page.keyboard.type("exit\n");
  await panel.getByRole("button", { name: "Sum 2 (exited)" }).waitFor();
  await panel.getByRole("button", { name: "Close terminal" }).last().click();
  await screen.getByText("hello-one").waitFor();
});

test("the newest terminal and the way to the next one stay in view", async ({ application, folder }) => {
  const { page } = application;
  await createProject(folder, shop);
  await showProject(application, folder);
  await page.getByRole("button", { name: "Show terminal" }).click();
  const panel = page.getByRole("region", { name: "Terminal" });
  const newTerminal = panel.getByRole("button", { name: "New terminal" });
  // Tells whether the button reaches past the right edge of its row, and whether the row holds
  // more than it can show.
  const beyondEdge = () =>
    newTerminal.evaluate((button) => {
      const row = button.parentElement as HTMLElement;
      const isCut = button.getBoundingClientRect().right > row.getBoundingClientRect().right;
      return { isCut, isLong: row.scrollWidth > row.clientWidth };
    });
  // Opens terminals until the row overflows, however wide the window is. Each round waits for the
  // close button of the terminal opened last, so with a count of 2 the second one must exist
  // before a third is asked for.
  for (let count = 1; !(await beyondEdge()).isLong; count++) {
    await panel
      .getByRole("button", { name: "Close terminal" })
      .nth(count - 1)
      .waitFor();
    await newTerminal.click();
  }
  // The row must have scrolled by itself, or the button would be cut off.
  await expect.poll(beyondEdge).toEqual({ isCut: false, isLong: true });
});

test("unsaved text is not lost without a question", async ({ application, folder }) => {
  const { page } = application;
  const { keyboard } = page;
  // Without a listener, Playwright would handle the "beforeunload" dialog itself.
  page.on("dialog", () => {});
  await createProject(folder, shop);
  await showProject(application, folder);
  await quickOpen(page, "notes.txt");
  await editorWith(page, "one");
  await keyboard.type("mine");

  await keyboard.press("Control+w");
  await page.getByRole("button", { name: "Cancel" }).click();
  // Reloading, closing the window and quitting ask through the application's dialog, while closing
  // the tab above asks within the page. After "Cancel" the page must still be there with its text,
  // and the click at the top of the next round proves that.
  for (const keys of ["Control+r", "Control+Shift+W", "Control+q"]) {
    await tabOf(page, "notes.txt").locator(".view-lines").getByText("mineone").click();
    await keyboard.press(keys);
    await application.answerDialog("Cancel");
    await expect.poll(() => page.context().pages().length).toBe(1);
  }
  await tabOf(page, "notes.txt").locator(".view-lines").getByText("mineone").click();
  // A missing log counts as empty, so this fails only if something was logged.
  expect(await readFile(join(application.dataFolder, "logs/errors.log"), "utf8").catch(() => "")).toBe("");
  await keyboard.press("Control+Shift+W");
  await application.answerDialog("Close without saving");
  // The file is read after the application has ended, so that a save made while closing would be
  // noticed.
  await application.hasEnded();
  expect(await readFile(join(folder, "notes.txt"), "utf8")).toBe("one\n");
});
