import type { Protocol } from "devtools-protocol";
import { Emitter } from "../../shared/emitter.ts";
import { errorMessage } from "../../shared/errors.ts";
import type { KeyPress } from "../../shared/settings/accelerators.ts";
import type {
  DesktopWindow,
  MenuEntry,
  PageHost,
  PermissionRequest,
  PushOptions,
  WindowOptions,
} from "../desktop.ts";
import type { SystemWindow, WindowSystem } from "../window-system.ts";
import { toWebAddress } from "./app-address.ts";
import type { BrowserOptions } from "./browser-flags.ts";
import { BrowserProcess } from "./browser-process.ts";
import { ChromiumWindow, type WindowOwner } from "./chromium-window.ts";
import { type DevToolsSession, ignoreRefusal } from "./devtools-pipe.ts";
import {
  editingMenu,
  findByKeyPress,
  isEditingAction,
  type MenuAction,
  menuActions,
  menuKeys,
  shownMenus,
} from "./menu-keys.ts";
import { PageConnection } from "./page-connection.ts";
import { answerRequests } from "./page-requests.ts";
import { ReplacingPush } from "./page-stream.ts";
import { PreparedMessage } from "./prepared-message.ts";
import { WindowFrame } from "./window-frame.ts";

export interface ShellOptions extends BrowserOptions {
  /** The path of the browser. */
  readonly program: string;
  /** An SVG. */
  readonly icon: string;
  /** Undefined where the system has no such service. */
  readonly windowSystem: WindowSystem | undefined;
  isDarkSystem(): boolean;
  openAddress(address: string): void;
  /** Called when a built-in menu entry, such as "quit", is chosen by its shortcut. */
  runAction(action: MenuAction, window: ChromiumWindow): void;
  /** A page's file field was clicked. Resolves with no paths when the person cancels. */
  pickFiles(window: ChromiumWindow, isMultiple: boolean): Promise<readonly string[]>;
  onPageGone(window: ChromiumWindow, reason: string): void;
  onBrowserFailed(reason: string): void;
  onAllWindowsClosed(): void;
  /** The browser opened a window by itself; the shell closes it again. */
  onForeignWindow?(): void;
}

const openingMs = 15_000;
const findingMs = 3_000;
/** Above this many crashes within the period below, the browser is not restarted. */
const maxCrashes = 3;
const crashPeriodMs = 30_000;

const noMenu = new PreparedMessage({
  kind: "menu",
  keys: [],
  menus: [],
  editing: { label: "", entries: [] },
});

/** The windows of the application, and the browser that draws them. */
export class ChromiumShell {
  readonly windows = new Set<ChromiumWindow>();
  /** Maps each dialog to its parent window. */
  readonly dialogs = new Map<ChromiumWindow, ChromiumWindow | undefined>();
  private readonly options: ShellOptions;
  private browser: Promise<BrowserProcess> | undefined;
  readonly pages = new Map<string, PageConnection>();
  readonly files = new Map<string, readonly PreparedMessage[]>();
  readonly feeds = new Map<string, () => Promise<Buffer>>();
  readonly hosts = new Map<string, PageHost>();
  private expected: { readonly url: string; accept(target: Target): void } | undefined;
  private lastOpening: Promise<void> = Promise.resolve();
  private lastWindowId = 0;
  /** Such as "Chrome/156.0.1.2"; empty until the browser has started. */
  browserVersion = "";
  /** Undefined while no browser runs. */
  browserProcessId: number | undefined;
  private readonly windowShown = new Emitter<[ChromiumWindow]>();
  readonly onWindowShown = this.windowShown.subscribe;
  private theme: "system" | "light" | "dark" = "system";
  private menu: readonly MenuEntry[] = [];
  private menuBar = noMenu;
  private menuKeys = noMenu;
  private crashTimes: readonly number[] = [];
  private isEnding = false;

  constructor(firstBrowser: BrowserProcess, options: ShellOptions) {
    this.options = options;
    this.browser = this.prepare(firstBrowser);
    // A failure is reported when a window is opened.
    this.browser.catch(() => {});
  }

  createWindow(options: WindowOptions, host: PageHost): ChromiumWindow {
    const window: ChromiumWindow = new ChromiumWindow(++this.lastWindowId, options, host, {
      ...this.services,
      menu: () => (options.hasMenuBar === false ? this.menuKeys : this.menuBar),
      onKey: (press) => this.onKey(window, press),
      onMenu: (id) => this.run(menuActions(this.menu)[id], window),
      pickFiles: (isMultiple) => this.options.pickFiles(window, isMultiple),
      onPageGone: (reason) => this.options.onPageGone(window, reason),
      onClosed: () => {
        this.windows.delete(window);
        this.closeDialogsOf(window);
        if (this.windows.size === 0 && !this.isEnding) this.options.onAllWindowsClosed();
      },
    });
    this.windows.add(window);
    window.on("shown", () => this.windowShown.emit(window));
    this.open(window);
    return window;
  }

  /**
   * A dialog doesn't count as an application window: it does not keep the application open, and menu
   * shortcuts do nothing in it. It blocks input to its parent, and closes when the parent does.
   */
  createDialog(options: WindowOptions, host: PageHost, parent?: ChromiumWindow): ChromiumWindow {
    const unblock = parent?.block();
    const dialog: ChromiumWindow = new ChromiumWindow(++this.lastWindowId, options, host, {
      ...this.services,
      menu: () => noMenu,
      onKey: () => {},
      onMenu: () => {},
      pickFiles: async () => [],
      // The caller must not wait forever on a dialog whose page is gone.
      onPageGone: () => dialog.destroy(),
      onClosed: () => {
        this.dialogs.delete(dialog);
        this.closeDialogsOf(dialog);
        unblock?.();
      },
    });
    this.dialogs.set(dialog, parent);
    dialog.on("shown", () => this.windowShown.emit(dialog));
    this.open(dialog);
    return dialog;
  }

  /** Starts the browser again if it has ended. */
  runningBrowser(): Promise<BrowserProcess> {
    this.browser ??= BrowserProcess.start(this.options.program, this.options).then(this.prepare);
    return this.browser;
  }

  /** A dialog may belong to another one. */
  findWindow(wanted: DesktopWindow | undefined): ChromiumWindow | undefined {
    return [...this.windows, ...this.dialogs.keys()].find((window) => window === wanted);
  }

  push(windows: Iterable<ChromiumWindow>, message: unknown, { replaces }: PushOptions = {}): void {
    const listening = [...windows].filter((window) => window.isListening);
    if (listening.length === 0) return;
    const prepared =
      replaces === undefined
        ? new PreparedMessage({ kind: "push", value: message })
        : new ReplacingPush(replaces, message);
    for (const window of listening) window.push(prepared);
  }

  setMenu(menu: readonly MenuEntry[]): void {
    this.menu = menu;
    const keys = menuKeys(menu, process.platform);
    const editing = editingMenu(menu, process.platform);
    this.menuKeys = new PreparedMessage({ kind: "menu", keys, menus: [], editing });
    const menus = shownMenus(menu, process.platform);
    this.menuBar = new PreparedMessage({ kind: "menu", keys, menus, editing });
    for (const window of this.windows) window.refreshMenu();
  }

  /** Whether the menu acts on the key press. Editing keys are left to whatever has the focus. */
  isMenuKey(press: KeyPress): boolean {
    const action = findByKeyPress(this.menu, press, process.platform);
    return action !== undefined && !isEditingAction(action);
  }

  setTheme(theme: "system" | "light" | "dark"): void {
    this.theme = theme;
    this.refreshColours();
  }

  /** Brings all windows up to date after a change of the theme or the system's colours. */
  refreshColours(): void {
    for (const window of [...this.windows, ...this.dialogs.keys()]) window.applyColours();
  }

  get colourScheme(): "light" | "dark" {
    if (this.theme !== "system") return this.theme;
    return this.options.isDarkSystem() ? "dark" : "light";
  }

  /** Ends the browser with all windows. No page is asked. */
  async dispose(): Promise<void> {
    this.isEnding = true;
    for (const window of [...this.dialogs.keys(), ...this.windows]) window.onClosed();
    // A browser that never started has been reported by the window that needed it.
    await (await this.browser?.catch(() => undefined))?.dispose();
  }

  private readonly services: Pick<WindowOwner, "colourScheme" | "onNewWindow"> = {
    colourScheme: () => this.colourScheme,
    onNewWindow: (address) => {
      if (/^https?:\/\//.test(address)) this.options.openAddress(address);
    },
  };

  private closeDialogsOf(window: ChromiumWindow): void {
    for (const [dialog, parent] of this.dialogs) if (parent === window) dialog.destroy();
  }

  private onKey(window: ChromiumWindow, press: KeyPress): void {
    const action = findByKeyPress(this.menu, press, process.platform);
    if (action && press.key === "Process") window.page?.cancelInput();
    this.run(action, window);
  }

  private run(action: MenuAction | undefined, window: ChromiumWindow): void {
    if (action) this.options.runAction(action, window);
  }

  /** Windows are opened one at a time, so that each new target can be matched to its window. */
  private open(window: ChromiumWindow): void {
    this.lastOpening = this.lastOpening
      .then(() => this.openNow(window))
      .catch((error: unknown) => {
        console.error("A window could not be opened.", error);
        window.onClosed();
      });
  }

  private async openNow(window: ChromiumWindow): Promise<void> {
    const browser = await this.runningBrowser().catch((error: unknown) => this.giveUp(errorMessage(error)));
    if (!browser || !window.isOpen) return;
    const url = new URL(toWebAddress(window.options.address));
    this.admit(url.origin, window.host, browser.pipe.browser);
    const finding = AbortSignal.timeout(findingMs);
    const system = Promise.resolve(this.options.windowSystem?.catchNext(browser.processId, finding));
    const opened = new Promise<void>((resolve, reject) => {
      const timer = setTimeout(() => reject(new Error("The browser did not open it")), openingMs);
      const accept = (target: Target) => {
        clearTimeout(timer);
        this.expected = undefined;
        this.fill(window, target, system);
        resolve();
      };
      this.expected = { url: url.href, accept };
    });
    await browser.openWindow(url.href);
    const found = opened.then(async () => {
      // `browser.ended` keeps the result of every race that it takes part in, so there is none.
      await system;
    });
    // When the browser ends first, the window is opened again in the next one.
    await Promise.race([found, browser.ended]);
  }

  /** From now on the host serves this origin's pages, with the permissions that it grants. */
  private admit(origin: string, host: PageHost, browser: DevToolsSession): void {
    if (this.hosts.has(origin)) return;
    this.hosts.set(origin, host);
    const permissions = host.grantedPermissions.flatMap((permission) => permissionTypes[permission]);
    browser.post("Browser.grantPermissions", { origin, permissions });
  }

  private fill(window: ChromiumWindow, target: Target, system: Promise<SystemWindow | undefined>): void {
    const { session, targetId, browser } = target;
    const { host, options } = window;
    const page = new PageConnection(
      {
        session,
        browser,
        targetId,
        address: options.address,
        icon: `data:image/svg+xml,${encodeURIComponent(this.options.icon)}`,
        host,
        files: this.files,
        call: async (channel, args, sender) => host.answer({ window, ...sender, channel, args }),
        receive: (channel, args, sender) => host.receive({ window, ...sender, channel, args }),
      },
      window,
    );
    this.pages.set(targetId, page);
    session.on("Target.detachedFromTarget", () => this.pages.delete(targetId));
    const parent = this.dialogs.get(window)?.frame;
    if (window.isOpen) window.open({ page, frame: new WindowFrame(session, system, options, parent) });
    else page.destroy();
  }

  private readonly prepare = async (browser: BrowserProcess): Promise<BrowserProcess> => {
    this.browserProcessId = browser.processId;
    const session = browser.pipe.browser;
    session.on("Target.attachedToTarget", ({ sessionId, targetInfo: { targetId, type, url } }) => {
      // A hidden page is attached by the code that opens it.
      if (type === "other") return;
      const target = { targetId, session: browser.pipe.session(sessionId), browser: session };
      if (this.expected?.url === url) this.expected.accept(target);
      else if (url.startsWith("devtools:")) target.session.post("Runtime.runIfWaitingForDebugger");
      else {
        // Close windows that we did not open.
        session.post("Target.closeTarget", { targetId });
        this.options.onForeignWindow?.();
      }
    });
    session.post("Target.setAutoAttach", {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: "page" }, { exclude: true }],
    });
    session.post("Browser.setDownloadBehavior", { behavior: "deny" });
    // Windows are opened over a different channel than this pipe, and must not overtake these commands.
    const answers = await Promise.race([
      Promise.all([session.send("Browser.getVersion"), answerRequests(session, this)]).catch(ignoreRefusal),
      browser.ended.then(() => undefined),
    ]);
    if (!answers) {
      await browser.dispose();
      throw new Error(await browser.describeEnd());
    }
    this.browserVersion = answers[0].product.replace(/^.*\//, "");
    void browser.ended.then((reason) => this.onBrowserEnded(browser, reason));
    return browser;
  };

  /** After a browser crash the application keeps running, and its windows are reopened. */
  private onBrowserEnded(browser: BrowserProcess, reason: "closed" | "crashed"): void {
    this.browser = undefined;
    this.browserProcessId = undefined;
    this.pages.clear();
    this.files.clear();
    this.hosts.clear();
    for (const dialog of this.dialogs.keys()) dialog.onClosed();
    const windows = [...this.windows];
    if (this.isEnding || windows.length === 0) return;
    for (const window of windows) window.lose();
    if (reason === "closed") {
      for (const window of windows) window.onClosed();
      return;
    }
    const now = performance.now();
    this.crashTimes = [...this.crashTimes.filter((time) => now - time < crashPeriodMs), now];
    if (this.crashTimes.length > maxCrashes) {
      void browser.describeEnd().then((description) => this.giveUp(description));
      return;
    }
    console.error("The browser that draws the windows has crashed; its windows are opened again.");
    for (const window of windows) {
      this.options.onPageGone(window, "browser-crashed");
      this.open(window);
    }
  }

  private giveUp(reason: string): undefined {
    if (!this.isEnding) this.options.onBrowserFailed(reason);
    this.isEnding = true;
  }
}

interface Target {
  readonly targetId: string;
  readonly session: DevToolsSession;
  readonly browser: DevToolsSession;
}

const permissionTypes: {
  readonly [Name in PermissionRequest["permission"]]: readonly Protocol.Browser.PermissionType[];
} = {
  audio: ["audioCapture"],
  video: ["videoCapture"],
  notifications: ["notifications"],
  "clipboard-write": ["clipboardSanitizedWrite"],
  "clipboard-read": ["clipboardReadWrite"],
  other: [],
};
