/*
 * Drives the menu bar of a real window: xdotool sends it keys and clicks, and scripts run by
 * evaluate read the bar's state from the page. The tests share one window and one menu, set up
 * once, so a test that replaces the menu has to put it back. What was chosen is read from
 * shell.log, which is emptied before each test. The input takes effect outside the test's own
 * process, so its outcomes are polled for.
 */
import { execFile } from "node:child_process";
import { promisify } from "node:util";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { evaluate, openShell, showForInput, type TestShell } from "../../../tests/support/open-shell.ts";
import { waitFor } from "../../../tests/support/wait-for.ts";
import type { MenuEntry } from "../desktop.ts";
import type { ChromiumWindow } from "./chromium-window.ts";

const run = promisify(execFile);
let shell: TestShell;
let window: ChromiumWindow;

const command = (label: string, more: object = {}): MenuEntry => ({
  kind: "command",
  label,
  run: () => {},
  ...more,
});
const menu: readonly MenuEntry[] = [
  {
    kind: "submenu",
    label: "File",
    entries: [
      command("New", { accelerator: "CmdOrCtrl+N" }),
      command("Old", { isDisabled: true }),
      command("Unseen", { isHidden: true }),
      { kind: "separator" },
      command("Open"),
    ],
  },
  { kind: "submenu", label: "Edit", entries: [{ kind: "role", role: "select-all", label: "All" }] },
];

beforeAll(async () => {
  shell = await openShell();
  shell.pages.set("/", "<style>body { margin: 0; height: 100%; }</style><textarea autofocus>text</textarea>");
  shell.shell.setMenu(menu);
  window = await shell.open("/", { width: 800, height: 600 });
  await showForInput(window);
  // The bar joins the page only after the first contentful paint, or a second after load, so an
  // open page may still lack it.
  await waitFor("the bar", () => evaluate(window, "document.querySelector('shell-menu-bar') !== null"));
});

beforeEach(() => {
  shell.log.length = 0;
});

afterAll(() => shell.close());

const press = (...keys: string[]) => run("xdotool", ["key", "--delay", "30", ...keys]);
/** The bar opens only after the page has left the key unhandled, so the next key could overtake it. */
const openByKey = async () => {
  await press("F10");
  await isOpen();
};
const isOpen = () =>
  expect.poll(() => evaluate(window, `${bar}.querySelectorAll(":popover-open").length`)).toBe(1);
/**
 * Source text, not an element: it is spliced into the expressions that run in the page.
 */
const bar = "document.querySelector('shell-menu-bar').shadowRoot";

test("the bar shows what can be chosen, with its keys, and the page begins below it", async () => {
  const shown = `[...${bar}.querySelectorAll("[role=menubar] [role=menu] button")].map((item) => item.textContent)`;
  // The hidden entry is left out and the disabled one stays. "All" names no accelerator, so its
  // role's default supplies Ctrl+A.
  expect(await evaluate(window, shown)).toEqual(["NewCtrl+N", "Old", "Open", "AllCtrl+A"]);
  const places = `[${bar}.host.getBoundingClientRect().bottom, document.body.getBoundingClientRect().top,
    document.documentElement.scrollHeight - innerHeight]`;
  expect(await evaluate(window, places)).toEqual([28, 28, 0]);
});

test("a menu opens at a click, and a second one chooses", async () => {
  const clickOn = async (selector: string) => {
    const middle = `(({ x, y, width, height }) => [x + width / 2, y + height / 2])(
      ${bar}.querySelector("${selector}").getBoundingClientRect())`;
    const [x, y] = (await evaluate(window, middle)) as [number, number];
    // "%1" is the window that getwindowfocus found, so the coordinates count from its corner, not
    // the screen's.
    await run("xdotool", [
      "getwindowfocus",
      "mousemove",
      "--window",
      "%1",
      String(x),
      String(y),
      "click",
      "1",
    ]);
  };
  await clickOn("[role=menubar] > button");
  await isOpen();
  await clickOn("[role=menu] button:last-of-type");
  await expect.poll(() => shell.log).toEqual(["Open"]);
});

test("the keyboard gets through the menus, and goes back to where it was", async () => {
  await evaluate(window, "window.heard = []; addEventListener('keydown', ({ key }) => heard.push(key))");
  await openByKey();
  await press("Down", "Return");
  await expect.poll(() => shell.log).toEqual(["Open"]);
  await openByKey();
  // From File, Right leads to Edit and a second Right wraps round to File, with "New" focused. The
  // letter then finds "Open", because "Old" is disabled and not among the items.
  await press("Right", "Right", "o", "Return");
  await expect.poll(() => shell.log).toEqual(["Open", "Open"]);
  await openByKey();
  await press("Escape", "x");
  await expect.poll(() => evaluate(window, "document.querySelector('textarea').value")).toContain("x");
  // The page hears F10 while the bar is still closed. The keys pressed in an open menu, including
  // Escape, are stopped before this listener.
  expect(await evaluate(window, "heard")).toEqual(["F10", "F10", "F10", "x"]);
});

test("a menu that is longer than the window ends within it", async () => {
  const entries = Array.from({ length: 60 }, (_, index) => command(`Entry ${index}`));
  shell.shell.setMenu([{ kind: "submenu", label: "Long", entries }]);
  await openByKey();
  // The list starts at 28 px and is at most 600 - 36 = 564 px high, so 60 entries end at 592 px
  // and scroll.
  const room = `innerHeight - ${bar}.querySelector(":popover-open").getBoundingClientRect().bottom`;
  expect(await evaluate(window, room)).toBeGreaterThan(0);
  await press("Escape");
  // The next test presses a key of the shared menu.
  shell.shell.setMenu(menu);
});

test("a window may do without the bar, but not without the menu's keys", async () => {
  const plain = await shell.open("/", { hasMenuBar: false });
  await showForInput(plain);
  expect(await evaluate(plain, "document.querySelector('shell-menu-bar')")).toBe(null);
  await press("ctrl+n");
  await expect.poll(() => shell.log).toEqual(["New"]);
  plain.destroy();
});
