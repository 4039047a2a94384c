/*
 * Opens real message boxes and answers them by key, by closing the box or by destroying the window
 * it belongs to. Each test keeps the pending answer, waits for the dialog page, acts and then
 * awaits the button's index. The checks on the page cover literal text, a height that fits the
 * content, and the direction of a command in a right-to-left language.
 */
import { execFile } from "node:child_process";
import { promisify } from "node:util";
import { afterAll, beforeAll, expect, test } from "vitest";
import {
  evaluate,
  openedDialog,
  openShell,
  showForInput,
  type TestShell,
} from "../../../../tests/support/open-shell.ts";
import { setLocale } from "../../../shared/texts/translate.ts";
import type { MessageBox } from "../../desktop.ts";
import type { ChromiumWindow } from "../chromium-window.ts";
import { createMessageBoxes } from "./message-boxes.ts";

const run = promisify(execFile);
let shell: TestShell;
let window: ChromiumWindow;
let ask: (message: MessageBox) => Promise<number>;

/**
 * Cancel is both the default and the closing answer, so an answer of 0 can only come from pressing
 * Push.
 */
const question: MessageBox = {
  kind: "warning",
  message: "Push by force?",
  detail: "This rewrites <b>main</b>.\n\nOthers may lose work.",
  buttons: ["Push", "Cancel"],
  defaultIndex: 1,
  cancelIndex: 1,
};

beforeAll(async () => {
  shell = await openShell();
  shell.pages.set("/", "<p>Hello</p>");
  window = await shell.open("/", { width: 900, height: 600 });
  await showForInput(window);
  ask = createMessageBoxes(shell.shell);
});

afterAll(() => shell.close());

const press = (...keys: string[]) => run("xdotool", ["key", "--delay", "30", ...keys]);

// Return presses the focused default button. Tab moves from Cancel to Push because the buttons
// stand in the page in reverse order.
test.each([
  { keys: ["Return"], answer: 1 },
  { keys: ["Escape"], answer: 1 },
  { keys: ["Tab", "Return"], answer: 0 },
])("after $keys a box answers $answer", async ({ keys, answer }) => {
  const answered = ask({ ...question, window });
  await openedDialog(shell);
  await press(...keys);
  expect(await answered).toBe(answer);
});

test("a box shows its texts as they are, and closing it says no", async () => {
  const answered = ask({ ...question, window });
  const dialog = await openedDialog(shell);
  // The second value is the window's height minus the content's, so 0 means that nothing is cut
  // off and no space is left over.
  const shown = "[document.body.innerText, innerHeight - document.body.scrollHeight]";
  await expect
    .poll(() => evaluate(dialog, shown))
    .toEqual(["!\nPush by force?\n\nThis rewrites <b>main</b>.\n\nOthers may lose work.\n\nCancel\nPush", 0]);
  // Closing the page sends no button index, so the box falls back to `cancelIndex`.
  dialog.close();
  expect(await answered).toBe(1);
});

test("a box is as high as its text", async () => {
  // 750 characters of detail wrap over many lines, so the box can't keep the height it was
  // requested with.
  const answered = ask({ ...question, detail: "word ".repeat(150), window });
  const dialog = await openedDialog(shell);
  const emptyHeight = "innerHeight - document.querySelector('[role=alertdialog]').offsetHeight";
  await expect.poll(() => evaluate(dialog, emptyHeight)).toBe(0);
  dialog.close();
  await answered;
});

test("in a language that is read from the right, a command is still shown in its own order", async () => {
  setLocale("ar");
  const answered = ask({ ...question, detail: "rm -rf src/", window });
  const dialog = await openedDialog(shell);
  // The locale is shared by the whole module and is only needed while the box opens. Left on
  // Arabic, it would carry over into later tests.
  setLocale("en");
  // Measures one character of the detail. Index 0 is the "r" of "rm" and index 10 the final slash,
  // which has no direction of its own and would move to the left end in a right-to-left paragraph.
  const leftOf = (index: number) => `(() => {
    const range = new Range();
    range.setStart(document.querySelector("p").firstChild, ${index});
    range.setEnd(range.startContainer, ${index + 1});
    return range.getBoundingClientRect().left;
  })()`;
  await expect.poll(() => evaluate(dialog, `${leftOf(0)} < ${leftOf(10)}`)).toBe(true);
  dialog.close();
  await answered;
});

test("closing the window that a box belongs to says no", async () => {
  // A window of its own, since destroying the shared one would break the other tests.
  const other = await shell.open("/");
  const answered = ask({ ...question, window: other });
  await openedDialog(shell);
  other.destroy();
  expect(await answered).toBe(1);
});
