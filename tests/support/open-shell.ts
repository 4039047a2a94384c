/*
 * Runs the real browser shell against pages and handlers that live in the test's memory. A test
 * fills `pages` and `channels`, opens a window, and then looks at the page through `evaluate` or
 * at `log` for what happened outside of it. Both maps are consulted at the time of each request or
 * call, so entries may change while a window is open. `happened` underlies the waiting for
 * windows, and `close` takes everything down again.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { BrowserProcess } from "../../src/desktop/chromium/browser-process.ts";
import { ChromiumShell } from "../../src/desktop/chromium/chromium-shell.ts";
import type { ChromiumWindow } from "../../src/desktop/chromium/chromium-window.ts";
import { findBrowser } from "../../src/desktop/chromium/find-browser.ts";
import type { MenuAction } from "../../src/desktop/chromium/menu-keys.ts";
import type { PageCall, PageHost, WindowEvent, WindowOptions } from "../../src/desktop/desktop.ts";
import { X11Display } from "../../src/desktop/linux/x11-display.ts";
import { openWindowSystem } from "../../src/desktop/linux/x11-windows.ts";
import { openPrivateDisplay, type PrivateDisplay } from "./private-display.ts";
import { waitFor } from "./wait-for.ts";

/** A shell on a display of its own, with pages that the test writes. */
export interface TestShell {
  readonly shell: ChromiumShell;
  readonly display: PrivateDisplay;
  /** An empty folder that is removed with the shell. */
  readonly folder: string;
  /** The documents of the scheme, by path. */
  readonly pages: Map<string, string>;
  /** The handlers for the pages' calls, by channel; each test adds its own. */
  readonly channels: Map<string, (call: PageCall) => unknown>;
  /** What happened outside of pages: opened addresses, chosen menu entries, lost pages. */
  readonly log: string[];
  /** Opens a window and waits until its page listens. */
  open(path: string, options?: Partial<WindowOptions>): Promise<ChromiumWindow>;
  close(): Promise<void>;
}

/**
 * Exposes the transport to expressions passed to `evaluate`, and collects incoming messages in
 * `heard`, where a test can read them later.
 */
const bridgeScript = `
  window.bridge = transport;
  window.heard = [];
  transport.subscribe((message) => heard.push(message));
`;

export async function openShell({
  hasWindowSystem = true,
  onForeignWindow = () => {},
} = {}): Promise<TestShell> {
  const display = await openPrivateDisplay();
  // Must precede `X11Display.open`, which is given this environment. It applies to the whole
  // process, so a second shell opened in it replaces the value.
  process.env.DISPLAY = display.name;
  const x11 = hasWindowSystem ? await X11Display.open(process.env) : undefined;
  const folder = await mkdtemp(join(tmpdir(), "shell-"));
  const pages = new Map<string, string>();
  const channels: TestShell["channels"] = new Map();
  const log: string[] = [];
  const host: PageHost = {
    async serve({ address }) {
      const { pathname } = new URL(address);
      const page = pages.get(pathname);
      const type = pathname.endsWith(".js") ? "text/javascript" : "text/html";
      const headers = { "content-type": `${type}; charset=utf-8` };
      // Compared with undefined, so that an empty document is still served with 200.
      return { status: page === undefined ? 404 : 200, headers, body: Buffer.from(page ?? "Not found") };
    },
    async answer(call) {
      const channel = channels.get(call.channel);
      // Rejects the call, so a test that forgot its handler gets an error with the channel's name.
      if (!channel) throw new Error(`Nobody answers ${call.channel}`);
      return channel(call);
    },
    // Unlike `answer`, a message without a handler is dropped silently, and a handler's result is
    // ignored.
    receive: (call) => void channels.get(call.channel)?.(call),
    bridgeScript,
    grantedPermissions: ["audio", "notifications", "clipboard-write"],
  };
  const program = findBrowser() ?? "chromium";
  // The profile lies in the temporary folder, so each shell starts with a new one.
  const browser = { applicationName: "Sample", profileFolder: join(folder, "browser"), locale: "en" };
  const shell = new ChromiumShell(await BrowserProcess.start(program, browser), {
    ...browser,
    program,
    icon: "<svg/>",
    windowSystem: x11 && openWindowSystem(x11),
    isDarkSystem: () => false,
    openAddress: (address) => log.push(`open ${address}`),
    runAction: (action: MenuAction) => log.push(action.label),
    pickFiles: async () => [],
    onPageGone: (_, reason) => log.push(reason),
    onBrowserFailed: (reason) => log.push(`failed: ${reason}`),
    onAllWindowsClosed: () => log.push("all windows closed"),
    onForeignWindow,
  });
  return {
    shell,
    display,
    folder,
    pages,
    channels,
    log,
    async open(path, options) {
      const window = shell.createWindow(
        {
          title: "Sample",
          width: 800,
          height: 600,
          background: "#f7f7f5",
          address: `app://main${path}`,
          ...options,
        },
        host,
      );
      // Nothing is awaited between creating the window and subscribing here, so an event from a
      // later turn is not missed.
      await happened(window, "listening");
      return window;
    },
    async close() {
      // The shell goes first, because it still uses the X11 connection and the display. The folder
      // goes last, because it holds the browser's profile.
      await shell.dispose();
      x11?.close();
      await display.close();
      await rm(folder, { recursive: true, force: true });
    },
  };
}

/**
 * Settles at the next such event and then unsubscribes. Earlier events do not count, so call it
 * before whatever triggers the event.
 */
export function happened(window: ChromiumWindow, event: WindowEvent): Promise<void> {
  return new Promise((resolve) => {
    const stop = window.on(event, () => {
      stop();
      resolve();
    });
  });
}

/** Shows a window, and waits until it takes keys and clicks. The browser drops clicks before the first frame. */
export async function showForInput(window: ChromiumWindow): Promise<void> {
  // Subscribed before `focus()`, or the event could pass unheard and the wait would never end.
  const focused = happened(window, "focused");
  window.focus();
  await focused;
  // A frame's callbacks run before it is painted; the second callback belongs to the following
  // frame, when the first has had its turn.
  const drawn = "new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)))";
  await evaluate(window, `${drawn}.then(() => undefined)`);
}

/** Waits until a dialog takes keys. */
export const openedDialog = ({ shell }: TestShell): Promise<ChromiumWindow> =>
  waitFor("a dialog", () => [...shell.dialogs.keys()].find(({ isFocused }) => isFocused));

/** Evaluates an expression in the page of a window. */
export async function evaluate(window: ChromiumWindow, expression: string): Promise<unknown> {
  const page = window.page;
  if (!page) throw new Error("The window has no page");
  const { result, exceptionDetails } = await page.session.send("Runtime.evaluate", {
    expression,
    awaitPromise: true,
    returnByValue: true,
    userGesture: true,
  });
  // An exception in the page arrives as part of a successful reply, so it has to be thrown here
  // for the test to fail.
  if (exceptionDetails) throw new Error(exceptionDetails.exception?.description ?? exceptionDetails.text);
  return result.value;
}
