/*
 * Drives real browser windows on an X display and checks them from two sides: the window object's
 * flags and events, and what the page itself reports through `evaluate`. One shell serves all the
 * tests, so the hook after each test destroys the windows and empties the log that the next test
 * will read. Where input must come from outside the program, `xdotool` sends it to whichever
 * window has focus, so such tests start with a window that is visible and focused. Expected events
 * are subscribed to before the action that causes them, and values that settle late are polled.
 */
import { execFile } from "node:child_process";
import { promisify } from "node:util";
import { queryObjects } from "node:v8";
import { afterAll, afterEach, beforeAll, expect, test, vi } from "vitest";
import {
  evaluate,
  happened,
  openShell,
  showForInput,
  type TestShell,
} from "../../../tests/support/open-shell.ts";
import { X11Window } from "../linux/x11-window.ts";
import type { ChromiumWindow } from "./chromium-window.ts";

const run = promisify(execFile);
let shell: TestShell;

beforeAll(async () => {
  shell = await openShell();
  shell.pages.set("/", "<title>The page's own title</title><p>Hello</p>");
});

// The log is emptied after the windows are destroyed, because closing the last one can itself add
// an entry. Setting the length keeps the same array, so anything that holds it goes on writing to
// the right one.
afterEach(() => {
  for (const window of shell.shell.windows) window.destroy();
  shell.log.length = 0;
});

afterAll(() => shell.close());

/** Opens a window and waits until it is visible and takes input. */
async function openVisible(path = "/", options?: Parameters<TestShell["open"]>[1]): Promise<ChromiumWindow> {
  const window = await shell.open(path, options);
  await showForInput(window);
  return window;
}

/**
 * The keys go to whatever has the X focus, not to a given window, so a test must have focus where
 * it wants it first.
 */
const press = (...keys: string[]) => run("xdotool", ["key", "--delay", "30", ...keys]);
/**
 * The sizes are in the page's own pixels, so they shrink as zoom grows.
 */
const state = (window: ChromiumWindow) =>
  evaluate(window, "[innerWidth, innerHeight, document.visibilityState, document.title]");

test("a window is hidden until it is shown, and has its size and title", async () => {
  // `xdotool search` exits with an error when nothing matches, which rejects the promise. Here
  // that is the expected outcome, so it is turned into an ordinary result.
  const { stdout: before } = await run("xdotool", ["search", "--onlyvisible", "--class", "Sample"]).catch(
    () => ({ stdout: "" }),
  );
  expect(before).toBe("");
  const window = await openVisible("/", { title: "Mine", width: 700, height: 500 });
  await expect.poll(() => state(window)).toEqual([700, 500, "visible", "Mine"]);
  await evaluate(window, "document.title = 'Yours'");
  await expect.poll(() => state(window)).toContain("Mine");
  // The title travels through the page's `document.title`, which collapses runs of spaces, so the
  // two spaces arrive as one in the window's name.
  window.setTitle("A  new one");
  const focused = async () => (await run("xdotool", ["getwindowfocus", "getwindowname"])).stdout.trim();
  await expect.poll(focused).toBe("A new one");
});

test("a window that is too large for the screen fits in it with its title bar, whatever its least size", async () => {
  const window = await openVisible("/", { width: 1520, height: 940, minWidth: 1400, minHeight: 900 });
  // The screen is 1280 by 800, so even the least size of 1400 by 900 exceeds it. The limits of -1
  // and 1281 allow one pixel on either side. `frame` is undefined while the window is hidden,
  // which merely makes the poll try again.
  const isOnScreen = async () => {
    const area = await window.frame?.readOuterArea();
    // The frame's thin border may lie outside.
    return area && area.x >= -1 && area.y >= 0 && area.x + area.width <= 1281;
  };
  await expect.poll(isOnScreen).toBe(true);
});

test("closed windows leave nothing in memory", async () => {
  // The window is never stored in a variable here, since a reference left in the test would itself
  // keep the object alive.
  const openAndClose = async () => (await shell.open("/")).destroy();
  for (let round = 1; round <= 3; round++) await openAndClose();
  await expect.poll(() => queryObjects(X11Window)).toBe(0);
});

test("a hidden page lives on, and comes back as it was", async () => {
  const window = await openVisible();
  // A value on `window` lasts as long as the document does, so finding it later proves that the
  // page was not reloaded.
  await evaluate(window, "window.kept = 1");
  window.hide();
  // `hide` changes both flags before it returns, so they need no polling; the page learns of it
  // later.
  expect([window.isVisible, window.isFocused]).toEqual([false, false]);
  await expect.poll(() => state(window)).toContain("hidden");
  shell.shell.push([window], "while hidden");
  await expect.poll(() => evaluate(window, "heard")).toEqual(["while hidden"]);
  const focused = happened(window, "focused");
  window.focus();
  await focused;
  expect(await evaluate(window, "[kept, document.visibilityState]")).toEqual([1, "visible"]);
});

test("full screen, minimising and resizing are noticed, whoever does them", async () => {
  const window = await openVisible("/", { width: 600, height: 400 });
  const entered = happened(window, "entered-full-screen");
  window.setFullScreen(true);
  await entered;
  // The size is recorded before the event is emitted, in the same reading of the frame's state, so
  // it can be checked at once.
  expect(window.size).toEqual({ width: 1280, height: 800 });
  const left = happened(window, "left-full-screen");
  window.setFullScreen(false);
  await left;
  await run("xdotool", ["getwindowfocus", "windowsize", "640", "480"]);
  await expect.poll(() => window.size).toEqual({ width: 640, height: 480 });
});

test("a window that was minimised takes keys again when the person brings it back", async () => {
  const window = await openVisible();
  await evaluate(window, "window.keys = []; addEventListener('keydown', ({ key }) => keys.push(key))");
  // The id is noted now because a minimised window has lost the focus and `getwindowfocus` would
  // no longer find it.
  const { stdout: id } = await run("xdotool", ["getwindowfocus"]);
  await run("xdotool", ["windowminimize", id.trim()]);
  await expect.poll(() => [window.isMinimised, window.isFocused]).toEqual([true, false]);
  const focused = happened(window, "focused");
  await run("xdotool", ["windowactivate", id.trim()]);
  await focused;
  await press("a");
  await expect.poll(() => evaluate(window, "keys")).toEqual(["a"]);
  expect(window.isMinimised).toBe(false);
});

test("zoom makes the page's own pixels larger, also after a resize and a reload", async () => {
  const window = await openVisible("/", { width: 900, height: 600 });
  window.setZoom(1.5);
  await expect.poll(() => state(window)).toContain(600);
  await run("xdotool", ["getwindowfocus", "windowsize", "750", "600"]);
  // 750 pixels at a zoom of 1.5 give the page a width of 500; back at a zoom of 1 it is 750 again.
  await expect.poll(() => state(window)).toContain(500);
  window.page?.reload();
  await happened(window, "finished-loading");
  expect(await state(window)).toContain(500);
  window.setZoom(1);
  await expect.poll(() => state(window)).toContain(750);
});

test("the theme reaches open pages and later ones", async () => {
  const isDark = "matchMedia('(prefers-color-scheme: dark)').matches";
  const window = await shell.open("/");
  expect(await evaluate(window, isDark)).toBe(false);
  // The listener must be in the page before the theme changes. The final `then` replaces the event
  // object with a plain number that can be returned from the page.
  const change = evaluate(
    window,
    "new Promise((resolve) => matchMedia('(prefers-color-scheme: dark)').addEventListener('change', resolve)).then(() => 1)",
  );
  shell.shell.setTheme("dark");
  await change;
  expect(await evaluate(await shell.open("/"), isDark)).toBe(true);
  // The theme belongs to the shared shell, so it would otherwise carry over into later tests.
  shell.shell.setTheme("system");
});

test("a page can't lead its window elsewhere", async () => {
  const window = await openVisible("/?here");
  await evaluate(window, "window.kept = 1");
  for (const address of [
    "https://example.invalid/",
    "http://127.0.0.1:9/",
    "/other",
    "about:blank",
    "data:text/html,x",
    "file:///etc/passwd",
  ]) {
    await evaluate(window, `void (location = ${JSON.stringify(address)})`);
  }
  await evaluate(window, "void (location = URL.createObjectURL(new Blob(['x'], { type: 'text/html' })))");
  // Nothing signals a navigation that doesn't happen, so the test gives one time to take effect.
  await evaluate(window, "new Promise((resolve) => setTimeout(resolve, 300))");
  expect(await evaluate(window, "[kept, location.search]")).toEqual([1, "?here"]);

  // Reloading itself is still allowed to the page, and the new document has lost `kept`.
  const listening = happened(window, "listening");
  await evaluate(window, "location.reload()");
  await listening;
  expect(await evaluate(window, "typeof kept")).toBe("undefined");
});

test("what leaves the application's pages all the same is called back", async () => {
  const window = await shell.open("/?here");
  const listening = happened(window, "listening");
  // The command comes from the browser's side, not from a script in the page, so it does reach
  // `about:blank`; the window must then return to its own address, query included.
  await window.page?.session.send("Page.navigate", { url: "about:blank" });
  await listening;
  expect(await evaluate(window, "location.search")).toBe("?here");
});

test("new windows are refused, and web addresses open in the person's browser", async () => {
  // Without a margin, the 40-pixel links cover heights 0 to 40, 40 to 80 and 80 to 120, so clicks
  // at 20, 60 and 100 land in their middles.
  shell.pages.set(
    "/links",
    `<style>a { display: block; height: 40px; }</style><body style="margin: 0">
     <a target="_blank" href="https://example.invalid/blank">blank</a>
     <a href="https://example.invalid/plain">plain</a>
     <a target="_blank" href="mailto:someone@example.invalid">mail</a>`,
  );
  const window = await openVisible("/links");
  const click = (x: number, y: number, ...more: string[]) =>
    run("xdotool", ["getwindowfocus", "mousemove", "--window", "%1", String(x), String(y), ...more]);
  await click(10, 20, "click", "1");
  await click(10, 60, "click", "2");
  await click(10, 60, "keydown", "ctrl", "click", "1", "keyup", "ctrl");
  await click(10, 60, "click", "1");
  await click(10, 100, "click", "1");
  expect(await evaluate(window, "String(window.open('https://example.invalid/script'))")).toBe("null");
  // The second link is clicked three times but logged twice: the middle click and the Ctrl click
  // ask for a new tab, while the plain click would navigate the window itself and is refused. The
  // mail link leaves no entry.
  await expect
    .poll(() => shell.log)
    .toEqual([
      "open https://example.invalid/blank",
      "open https://example.invalid/plain",
      "open https://example.invalid/plain",
      "open https://example.invalid/script",
    ]);
  const { targetInfos } = (await window.page?.session.send("Target.getTargets")) ?? { targetInfos: [] };
  expect(targetInfos.filter(({ type }) => type === "page")).toHaveLength(1);
});

test("a page that has something to lose can stay open, unless it is destroyed", async () => {
  const window = await openVisible();
  // Chromium lets `beforeunload` hold a page only after the person has interacted with it, hence
  // the key press.
  await press("a");
  await evaluate(window, "void addEventListener('beforeunload', (event) => event.preventDefault())");
  window.close();
  await evaluate(window, "new Promise((resolve) => setTimeout(resolve, 300))");
  expect(window.isOpen).toBe(true);
  // `destroy` emits `closed` before it returns and then drops all listeners, so a later
  // subscription would wait forever.
  const closed = happened(window, "closed");
  window.destroy();
  await closed;
  expect(shell.log).toEqual(["all windows closed"]);
  const next = await shell.open("/");
  expect(next.isOpen).toBe(true);
});

test("a dialog stands in front of its window, which waits for it, and closes with it", async () => {
  shell.pages.set("/ask", "<button autofocus>Yes</button>");
  const window = await openVisible("/", { width: 900, height: 600 });
  const dialog = shell.shell.createDialog(
    { title: "Question", width: 300, height: 200, background: "#ffffff", address: "dialog://ask/ask" },
    window.host,
    window,
  );
  await happened(dialog, "listening");
  const focused = happened(dialog, "focused");
  dialog.focus();
  await focused;
  // Dialogs are not listed among the shell's windows.
  expect([...shell.shell.windows]).toEqual([window]);
  // A centred dialog shares its middle with the window, whatever their sizes, so the two points
  // can be compared directly.
  const middle = "[screenX + outerWidth / 2, screenY + outerHeight / 2].map(Math.round)";
  // Pages learn their window's position with a delay.
  await expect.poll(() => evaluate(dialog, middle)).toEqual(await evaluate(window, middle));

  const closed = happened(dialog, "closed");
  window.close();
  await closed;
  expect(shell.log).toEqual(["all windows closed"]);
});

test("a window takes input again after its dialog", async () => {
  const window = await openVisible();
  await evaluate(window, "window.keys = []; addEventListener('keydown', ({ key }) => keys.push(key))");
  const dialog = shell.shell.createDialog(
    { title: "Question", width: 300, height: 200, background: "#ffffff", address: "dialog://ask/ask" },
    window.host,
    window,
  );
  await happened(dialog, "listening");
  await press("a");
  const closed = happened(dialog, "closed");
  dialog.close();
  await closed;
  // The page handles this only after it has been unblocked.
  expect(await evaluate(window, "keys")).toEqual([]);
  await press("b");
  // The earlier "a" is absent, so keys pressed during the dialog are dropped and not delivered
  // late.
  await expect.poll(() => evaluate(window, "keys")).toEqual(["b"]);
});

test("pages have the permissions that they were granted, and no others", async () => {
  const window = await openVisible();
  const ask = (name: string) =>
    evaluate(window, `navigator.permissions.query({ name: "${name}" }).then(({ state }) => state)`);
  const names = ["microphone", "notifications", "clipboard-write", "camera", "geolocation", "clipboard-read"];
  expect(await Promise.all(names.map(ask))).toEqual([
    "granted",
    "granted",
    "granted",
    "denied",
    "denied",
    "denied",
  ]);
  // A chooser closed without a choice would give `NotFoundError`, so `SecurityError` means the
  // request ended before that.
  const device = "navigator.usb.requestDevice({ filters: [] }).catch((error) => error.name)";
  expect(await evaluate(window, device)).toBe("SecurityError");
});

test("a page that crashes is reported and loaded again", async () => {
  const window = await shell.open("/");
  const listening = happened(window, "listening");
  // Posted without waiting for an answer, which a crashed page may not give. The reload follows
  // because this is the window's first crash; another within ten seconds would be reported as
  // `crashed-again` and not reloaded.
  window.page?.session.post("Page.crash");
  await listening;
  expect(shell.log).toEqual(["crashed"]);
});

test("when the browser crashes, its windows open again", async () => {
  const say = vi.spyOn(console, "error").mockImplementation(() => {});
  const window = await openVisible("/?kept", { title: "Mine" });
  window.setZoom(1.25);
  const listening = happened(window, "listening");
  window.page?.session.post("Browser.crash");
  await listening;
  // The window object outlives the browser and applies its recorded title, zoom and visibility to
  // the new one. The 640 by 480 shows that zoom returned too: it is 800 by 600 divided by 1.25.
  await expect.poll(() => state(window)).toEqual([640, 480, "visible", "Mine"]);
  expect(window.isOpen).toBe(true);
  expect(shell.log).toEqual(["browser-crashed"]);
  expect(say).toHaveBeenCalledWith(expect.stringContaining("has crashed"));
});
