/*
 * Drives a shell window with real X key presses and mouse clicks, and checks which reach the menu,
 * the page or neither. One shell, window and page serve all the tests, so whatever a test changes
 * in them carries over to the next unless it is undone. A menu action shows up in `shell.log`,
 * typed text in the page's textarea. Both change some time after xdotool has exited, so the tests
 * poll for the result before they compare the rest.
 */
import { execFile } from "node:child_process";
import { promisify } from "node:util";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { evaluate, openShell, showForInput, type TestShell } from "../../../tests/support/open-shell.ts";
import type { MenuEntry } from "../desktop.ts";
import type { ChromiumWindow } from "./chromium-window.ts";

const run = promisify(execFile);
let shell: TestShell;
let window: ChromiumWindow;

/**
 * `run` does nothing, as the tests look only for the label in `shell.log`. The label "hidden" also
 * sets the flag, so renaming that entry would make it an ordinary one.
 */
const entry = (label: string, accelerator: string): MenuEntry => ({
  kind: "command",
  label,
  accelerator,
  isHidden: label === "hidden",
  run: () => {},
});

const menu: readonly MenuEntry[] = [
  {
    kind: "submenu",
    label: "File",
    entries: [
      entry("new tab", "CmdOrCtrl+T"),
      entry("zoom in", "CmdOrCtrl+Plus"),
      entry("hidden", "CmdOrCtrl+1"),
      entry("sidebar", "CmdOrCtrl+Alt+B"),
      entry("next tab", "Ctrl+Tab"),
      entry("go to definition", "F12"),
      entry("word left", "Ctrl+Left"),
      entry("unread", "CmdOrCtrl+Shift+U"),
      { kind: "role", role: "quit", label: "quit" },
      { kind: "role", role: "full-screen", label: "full screen" },
    ],
  },
];

beforeAll(async () => {
  shell = await openShell();
  shell.pages.set("/", "<body><textarea autofocus></textarea><div><input></div>");
  shell.shell.setMenu(menu);
  window = await shell.open("/");
  await showForInput(window);
});

// Emptying the log in place keeps the array that the shell holds. Focus, clipboard and page
// listeners are not reset here.
beforeEach(async () => {
  shell.log.length = 0;
  await evaluate(window, "document.querySelector('textarea').value = ''");
});

afterAll(() => shell.close());

const press = (...keys: string[]) => run("xdotool", ["key", "--delay", "8", ...keys]);
/**
 * `getwindowfocus` puts the focused window on xdotool's stack and `%1` refers to it, so the
 * coordinates count from that window's corner. Further xdotool commands run in the same call,
 * after the move.
 */
const pointTo = (x: number, y: number, ...more: string[]) =>
  run("xdotool", ["getwindowfocus", "mousemove", "--window", "%1", String(x), String(y), ...more]);
const text = () => evaluate(window, "document.querySelector('textarea').value");

test("the menu's keys act, hidden entries and usual keys of roles included", async () => {
  // Three different chords must all reach "zoom in": with plus, with equal, and with shift and
  // equal. That makes 7 log entries here and 4 from the next line, 11 in all.
  await press("ctrl+t", "ctrl+plus", "ctrl+equal", "ctrl+shift+equal", "ctrl+1", "ctrl+alt+b", "ctrl+Tab");
  await press("F12", "ctrl+Left", "ctrl+q", "F11");
  await expect.poll(() => shell.log).toHaveLength(11);
  const zooms = ["zoom in", "zoom in", "zoom in"];
  const others = ["next tab", "go to definition", "word left", "quit", "full screen"];
  expect(shell.log).toEqual(["new tab", ...zooms, "hidden", "sidebar", ...others]);
  expect(await text()).toBe("");
});

test("on a French keyboard, where A and Q have changed places, Ctrl+A selects and Ctrl+Q quits", async () => {
  await run("setxkbmap", ["fr"]);
  try {
    // Ctrl+A selects "ha" and "m" replaces it. Had the chord been read by its place on a US
    // keyboard, "quit" would be in the log.
    await press("h", "a", "ctrl+a", "m");
    await expect.poll(() => text()).toBe("m");
    expect(shell.log).toEqual([]);
    await press("ctrl+q");
    await expect.poll(() => shell.log).toEqual(["quit"]);
  } finally {
    // The layout belongs to the whole display, so it must be restored even after a failure, or
    // later tests would type other letters.
    await run("setxkbmap", ["us"]);
  }
});

test("a key that also begins to write a character does not write it", async () => {
  await press("h", "ctrl+shift+u");
  await expect.poll(() => shell.log).toEqual(["unread"]);
  // Both are hexadecimal digits, so a composition still waiting for a character code would swallow
  // them instead of leaving "ha4".
  await press("a", "4");
  await expect.poll(() => text()).toBe("ha4");
});

test("a key that the page takes does nothing else, wherever the page stops it", async () => {
  await evaluate(
    window,
    `(() => {
      window.seen = [];
      const take = (event) => {
        seen.push([event.key, event.defaultPrevented]);
        if (event.key === "t") event.preventDefault();
        if (event.key === "1") event.stopImmediatePropagation();
        seen.push(event.defaultPrevented);
      };
      document.body.addEventListener("keydown", take);
      window.stopTaking = () => document.body.removeEventListener("keydown", take);
    })()`,
  );
  // Only a prevented default keeps a key from the menu: "t" is held back, while "1", whose
  // propagation merely stops, still triggers "hidden".
  await press("ctrl+t", "ctrl+1");
  await expect.poll(() => shell.log).toEqual(["hidden"]);
  const seen = (await evaluate(window, "stopTaking(); seen")) as unknown[];
  const isControl = (item: unknown) => Array.isArray(item) && item[0] === "Control";
  // Each keydown adds a pair and then a boolean. Pressing Ctrl itself adds both too, so its pair
  // and the item after it are dropped, which leaves four items for "t" and "1".
  const others = seen.filter((item, index) => !isControl(item) && !isControl(seen[index - 1]));
  expect(others).toEqual([["t", false], true, ["1", false], false]);
});

test("the browser's own shortcuts do nothing", async () => {
  await evaluate(window, "window.kept = 1");
  // T and Q are missing because the menu has them and would fill the log.
  const letters = "bdefghijklmnoprsw"
    .split("")
    .flatMap((letter) => [`ctrl+${letter}`, `ctrl+shift+${letter}`]);
  await press(...letters, "ctrl+shift+c", "ctrl+shift+Tab", "ctrl+Prior", "ctrl+9", "ctrl+0");
  await press(
    "F1",
    "F3",
    "F5",
    "ctrl+F5",
    "F6",
    "F7",
    "F10",
    "shift+Escape",
    "alt+Left",
    "alt+Home",
    "alt+d",
  );
  // Button 4 is the wheel turning up; with Ctrl held, a browser would zoom in and change
  // `devicePixelRatio`.
  await pointTo(300, 300, "keydown", "ctrl", "click", "4", "click", "4", "keyup", "ctrl");
  await press("x");
  await expect.poll(() => text()).toBe("x");
  // `kept` would be gone after a reload or a navigation.
  expect(await evaluate(window, "[kept, devicePixelRatio, document.hasFocus()]")).toEqual([1, 1, true]);
  const { targetInfos = [] } = (await window.page?.session.send("Target.getTargets")) ?? {};
  expect(targetInfos.filter(({ type }) => type === "page")).toHaveLength(1);
  expect(shell.log).toEqual([]);
});

test("text fields keep their own keys, and the menu's entries do the same", async () => {
  await run("xdotool", ["type", "--delay", "10", "Some words @{[]}"]);
  // The copied text is pasted once, Ctrl+Backspace deletes a word, Ctrl+Z brings it back, and
  // Shift+Insert pastes again: three copies.
  await press("ctrl+a", "ctrl+c", "End", "ctrl+v", "ctrl+BackSpace", "ctrl+z", "shift+Insert");
  await expect.poll(() => text()).toBe("Some words @{[]}Some words @{[]}Some words @{[]}");
  await evaluate(window, "document.querySelector('textarea').value = 'x'");
  // Cutting "x" empties the field and fills the clipboard, so two pastes give "xx".
  for (const command of ["selectAll", "cut", "paste", "paste"] as const) window.page?.edit(command);
  await expect.poll(() => text()).toBe("xx");
});

test("a right click opens no menu of the browser, but the page hears of it", async () => {
  await evaluate(
    window,
    "addEventListener('contextmenu', (event) => { window.asked = event.defaultPrevented })",
  );
  await pointTo(20, 20, "click", "3");
  // `asked` stays undefined until the event arrives, so false proves both that the page heard it
  // and that nothing had prevented it by then.
  await expect.poll(() => evaluate(window, "window.asked")).toBe(false);
  await press("y");
  // An open menu would have taken the key.
  await expect.poll(() => text()).toBe("y");
});
