/*
 * Checks that an application's windows can be taken off the screen and brought back as they were.
 * Each test wraps the shared shell in its own createOwnWindows, and compares what that reports
 * with what xdotool and xprop see on the X display. Windows are destroyed or left at the end, so
 * the first test waits for an empty screen before the second one counts again.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { openedDialog, openShell, type TestShell } from "../../../tests/support/open-shell.ts";
import { x11Programs } from "../../../tests/support/x11-programs.ts";
import { createMessageBoxes } from "./dialogs/message-boxes.ts";
import { createOwnWindows } from "./own-windows.ts";

let testShell: TestShell;
beforeAll(async () => {
  testShell = await openShell();
  testShell.pages.set("/", "<p>Hello");
});
afterAll(() => testShell.close());

const run = (program: string, ...args: string[]) => x11Programs(testShell.display.name).run(program, ...args);
/**
 * Splitting empty output gives one empty string, which would count as a window without the filter.
 */
const onScreen = async () =>
  (await run("xdotool", "search", "--onlyvisible", "--class", "Sample")).split("\n").filter(Boolean);

test("a window and its message box leave the screen together, and come back together", async () => {
  const own = createOwnWindows(testShell.shell);
  const window = await testShell.open("/");
  window.focus();
  await expect.poll(onScreen).toHaveLength(1);
  const box = { kind: "info", message: "Sure?", buttons: ["OK"], defaultIndex: 0, cancelIndex: 0 } as const;
  // Not awaited yet: the answer is due only once the dialog is gone, which happens near the end of
  // the test.
  const answer = createMessageBoxes(testShell.shell)({ ...box, window });
  const dialog = await openedDialog(testShell);
  // Read while both are showing, to compare the places after the return.
  const [areas, ids] = [await own.readAreas(), await onScreen()];
  expect([areas.length, await own.hasKeyboard()]).toEqual([2, true]);
  expect(own.processIds()).toContain(Number(await run("xdotool", "getwindowpid", ids[0] ?? "")));

  own.putAway();
  await expect.poll(onScreen).toEqual([]);
  expect([own.areShowing, await own.readAreas(), await own.hasKeyboard()]).toEqual([false, [], false]);

  // As a second start of the application does.
  window.focus();
  await expect.poll(onScreen).toHaveLength(2);
  await expect.poll(() => own.readAreas()).toEqual(areas);
  dialog.destroy();
  await answer;
  window.destroy();
  await expect.poll(onScreen).toEqual([]);
});

test("a maximised window comes back maximised", async () => {
  const own = createOwnWindows(testShell.shell);
  const window = await testShell.open("/");
  window.focus();
  await expect.poll(onScreen).toHaveLength(1);
  // The state has to be reached before the window is put away, hence the poll for the full width.
  window.frame?.setState("maximized");
  await expect.poll(() => own.readAreas()).toMatchObject([{ width: 1280 }]);
  const [id = ""] = await onScreen();
  own.putAway();
  await expect.poll(onScreen).toEqual([]);
  own.bringBack();
  await expect.poll(() => run("xprop", "-id", id, "_NET_WM_STATE")).toContain("MAXIMIZED_VERT");
  // The same id shows that the X window itself came back, not a new one in its place.
  await expect.poll(onScreen).toEqual([id]);
  await expect.poll(() => own.readAreas()).toMatchObject([{ width: 1280 }]);
});
