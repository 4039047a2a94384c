import { join } from "node:path";
import { Emitter } from "../shared/emitter.ts";
import { BrowserProcess } from "./chromium/browser-process.ts";
import { ChromiumShell } from "./chromium/chromium-shell.ts";
import type { ChromiumWindow } from "./chromium/chromium-window.ts";
import type { Dialogs } from "./chromium/dialogs/open-dialogs.ts";
import { browserVariable, findBrowser } from "./chromium/find-browser.ts";
import { createOwnWindows } from "./chromium/own-windows.ts";
import { runMenuAction } from "./chromium/run-menu-action.ts";
import type { Desktop, DesktopFolders, DesktopWindow, PageHost } from "./desktop.ts";
import { linux } from "./linux/linux.ts";
import type { OperatingSystem } from "./operating-system.ts";
import { Quitting } from "./quitting.ts";

export interface DesktopOptions {
  readonly name: string;
  readonly version: string;
  readonly isPackaged: boolean;
  /** The windows' icon, as SVG. */
  readonly icon: string;
  /** Instead of the usual folder, such as "~/.config/Name". */
  readonly userData?: string;
  /** Called once this is the only running application with this data folder, and before anything is written there. */
  prepareData?(folders: DesktopFolders): void;
  /** The browser that draws the windows has begun to start, which takes longer than everything else. */
  onBrowserStarting?(): void;
  /** The command that starts the application; undefined where there is none. */
  readonly startCommand?: readonly string[];
  /**
   * Development builds only: opens a DevTools port for tests, whose number the browser writes to
   * "browser/DevToolsActivePort" in the folder of the person's data.
   */
  readonly hasTestPort?: boolean;
}

/**
 * Opens the desktop that the application runs on. Returns undefined when another instance is running, after
 * notifying it. Rejects when there is no browser to draw windows.
 */
export async function openDesktop(options: DesktopOptions): Promise<Desktop | undefined> {
  const { env } = process;
  const { name, version, isPackaged } = options;
  const os = await loadOperatingSystem();
  const usualFolders = os.folders(name, env);
  const folders = { ...usualFolders, userData: options.userData ?? usualFolders.userData };
  const locale = await os.locale(env);
  const program = findBrowser();
  if (program === undefined) {
    throw new Error(
      `${name} needs Chromium, Chrome or Edge to draw its windows. Install one of them, or name its program in ${browserVariable}.`,
    );
  }

  let isEnding = false;
  const secondStart = new Emitter<[]>();
  const onSecondStart = () => {
    if (!isEnding) secondStart.emit();
    return !isEnding;
  };
  const instance = await os.claimSingleInstance({
    name,
    userData: folders.userData,
    env,
    onSecondStart,
  });
  if (instance === undefined) return undefined;
  options.prepareData?.(folders);

  const browser = {
    applicationName: name,
    profileFolder: join(folders.userData, "browser"),
    locale,
    hasTestPort: options.hasTestPort === true && !isPackaged,
  };
  const firstBrowser = await BrowserProcess.start(program, browser);
  options.onBrowserStarting?.();

  const system = await os.openServices({
    name,
    folders,
    env,
    startCommand: options.startCommand,
    runRole: (role) => runMenuAction({ kind: "role", role, label: "" }, undefined, menuTarget),
  });
  const allWindowsClosed = new Emitter<[]>();
  const pageGone = new Emitter<[DesktopWindow, string]>();
  const browserFailed = new Emitter<[reason: string]>();
  const shell = new ChromiumShell(firstBrowser, {
    ...browser,
    program,
    icon: options.icon,
    windowSystem: system.windowSystem,
    isDarkSystem: () => system.desktop.colourScheme.isDark,
    openAddress: (address) => {
      system.desktop.openAddress(address).catch((error: unknown) => console.error(error));
    },
    runAction: (action, window) => runMenuAction(action, window, menuTarget),
    pickFiles: async (window, isMultiple) =>
      (await dialogs()).pickPaths({ window, kind: "file", isMultiple }),
    onPageGone: (window, reason) => pageGone.emit(window, reason),
    onBrowserFailed: browserFailed.emit,
    onAllWindowsClosed: () => allWindowsClosed.emit(),
    // A click on the browser's Dock icon opens such a window.
    ...(process.platform === "darwin" && { onForeignWindow: onSecondStart }),
  });
  system.desktop.colourScheme.onChange(() => shell.refreshColours());

  const quitting = new Quitting(async () => {
    await shell.dispose();
    system.dispose();
    instance.dispose();
  });
  quitting.onBefore(() => {
    isEnding = true;
    return undefined;
  });
  for (const signal of ["SIGTERM", "SIGINT", "SIGHUP"] as const) process.on(signal, quitting.quit);
  /** Signals end the application without a question: nobody may be there to answer it. */
  const askAndQuit = async () => {
    for (const window of isEnding ? [] : [...shell.windows]) if (!(await window.mayLeave("quit"))) return;
    await quitting.quit();
  };
  let openingDialogs: Promise<Dialogs> | undefined;
  const dialogs = () => {
    openingDialogs ??= import("./chromium/dialogs/open-dialogs.ts").then(({ openDialogs }) =>
      openDialogs(shell, folders.home),
    );
    return openingDialogs;
  };
  const ownWindows = createOwnWindows(shell);
  const menuTarget = {
    windows: shell.windows,
    isPackaged,
    quit: () => void askAndQuit(),
    hideOtherApplications() {
      system.hideOtherApplications?.(ownWindows.processIds()).catch((error: unknown) => console.error(error));
    },
    async showAbout() {
      const buttons = { buttons: ["OK"], defaultIndex: 0, cancelIndex: 0 };
      await (await dialogs()).showMessage({ kind: "info", message: name, detail: version, ...buttons });
    },
  };

  let pages: PageHost | undefined;
  return {
    ...system.desktop,
    facts: {
      name,
      version,
      isPackaged,
      locale,
      versions: {
        shell: version,
        get browser() {
          return shell.browserVersion;
        },
        runtime: process.versions.node,
      },
      folders,
    },
    windows: shell.windows,
    ownWindows,
    async openHiddenPage(html) {
      const { openHiddenPage } = await import("./chromium/hidden-page.ts");
      return openHiddenPage(await shell.runningBrowser(), html);
    },
    answerPages(host) {
      pages = host;
    },
    createWindow(windowOptions) {
      if (!pages) throw new Error("Nobody answers the pages of this window");
      return shell.createWindow(windowOptions, pages);
    },
    push: (windows, message, pushOptions) =>
      shell.push(windows as Iterable<ChromiumWindow>, message, pushOptions),
    async openWebProfile(host) {
      const { ChromiumWebProfile } = await import("./chromium/web/chromium-web-profile.ts");
      const copyText = system.desktop.clipboard.writeText;
      const { userData } = folders;
      return new ChromiumWebProfile({
        program,
        applicationName: name,
        userData,
        locale,
        shell,
        host,
        copyText,
      });
    },
    setMenu: (entries) => shell.setMenu(entries),
    setTheme: (theme) => shell.setTheme(theme),
    showMessage: async (message) => (await dialogs()).showMessage(message),
    pickPaths: async (pickOptions) => (await dialogs()).pickPaths(pickOptions),
    pickSavePath: async (saveOptions) => (await dialogs()).pickSavePath(saveOptions),
    onBeforeQuit: (listener) => quitting.onBefore(listener),
    onSecondStart: (listener) => secondStart.subscribe(listener),
    onAllWindowsClosed: (listener) => allWindowsClosed.subscribe(listener),
    onPageGone: (listener) => pageGone.subscribe(listener),
    onBrowserFailed: browserFailed.subscribe,
    quit: askAndQuit,
  };
}

async function loadOperatingSystem(): Promise<OperatingSystem> {
  if (process.platform === "darwin") return (await import("./macos/macos.ts")).macos;
  if (process.platform === "win32") return (await import("./windows/load-windows.ts")).loadWindows();
  return linux;
}
