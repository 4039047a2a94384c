/*
 * Wires an already spawned browser and the system's services into the one `Desktop` object that
 * the application uses. Services open first, then the shell takes over the browser, and the
 * returned object forwards calls to one or the other. Events travel the opposite way, through
 * emitters that the shell fires and the application subscribes to. Both ways of quitting end in
 * the same `Quitting`, and `secondStarts.isEnding` tells them apart from a shutdown already under
 * way. The dialogs, hidden page and web profile modules are imported on first use.
 */
import { Emitter } from "../shared/emitter.ts";
import type { BrowserOptions } from "./chromium/browser-flags.ts";
import type { BrowserProcess } from "./chromium/browser-process.ts";
import { ChromiumShell } from "./chromium/chromium-shell.ts";
import type { ChromiumWindow } from "./chromium/chromium-window.ts";
import type { Dialogs } from "./chromium/dialogs/open-dialogs.ts";
import { createOwnWindows } from "./chromium/own-windows.ts";
import { runMenuAction } from "./chromium/run-menu-action.ts";
import type { Desktop, DesktopFolders, DesktopWindow, PageHost } from "./desktop.ts";
import type { DesktopOptions } from "./open-desktop.ts";
import type { OperatingSystem, SingleInstance } from "./operating-system.ts";
import { Quitting } from "./quitting.ts";
import type { SecondStarts } from "./second-start.ts";

/** What exists once the browser has been spawned. */
interface Started {
  readonly os: OperatingSystem;
  readonly folders: DesktopFolders;
  readonly instance: SingleInstance;
  readonly secondStarts: SecondStarts;
  /** The browser's program. */
  readonly program: string;
  readonly browser: BrowserOptions;
  readonly firstBrowser: BrowserProcess;
}

/** Joins the starting browser and the system's services into a desktop. */
export async function createDesktop(options: DesktopOptions, started: Started): Promise<Desktop> {
  const { env } = process;
  const { name, version, isPackaged } = options;
  const { os, folders, instance, secondStarts, program, browser, firstBrowser } = started;
  const { locale } = browser;

  const system = await os.openServices({
    name,
    folders,
    env,
    startCommand: options.startCommand,
    hasSecrets: options.hasSecrets,
    // `menuTarget` is a constant declared further down, so a role can run only after this function
    // has got that far; earlier access would throw.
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
    ...(process.platform === "darwin" && { onForeignWindow: secondStarts.receive }),
  });
  system.desktop.colourScheme.onChange(() => shell.refreshColours());

  // The order matters: the browser's shell has finished before the services it uses go, and the
  // single instance is held until last.
  const quitting = new Quitting(async () => {
    await shell.dispose();
    system.dispose();
    instance.dispose();
  });
  quitting.onBefore(() => {
    secondStarts.isEnding = true;
    // Undefined means that this listener doesn't delay quitting.
    return undefined;
  });
  /** Signals end the application without a question: nobody may be there to answer it. */
  const saveAndQuit = async () => {
    // All pages save at the same time, and quitting starts after the last one is done.
    await Promise.all([...shell.windows].map((window) => window.letPageSave()));
    await quitting.quit();
  };
  // With a listener, Node no longer ends the process on these signals by itself; the exit depends
  // on `saveAndQuit`.
  for (const signal of ["SIGTERM", "SIGINT", "SIGHUP"] as const) process.on(signal, saveAndQuit);
  const askAndQuit = async () => {
    // Windows are asked one at a time, from a copy because the set can change during the wait.
    // With three windows, a refusal by the second leaves the third unasked and nothing quits. Once
    // the end has begun the list is empty, so nobody is asked again.
    for (const window of secondStarts.isEnding ? [] : [...shell.windows])
      if (!(await window.mayLeave("quit"))) return;
    await quitting.quit();
  };
  let openingDialogs: Promise<Dialogs> | undefined;
  const dialogs = () => {
    // The promise is stored, not its result, so calls that arrive during the import share one set
    // of dialogs.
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
      // With a single button, closing the box gives the same index as pressing it.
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
        // A getter, so that each read asks the shell for its present value instead of keeping the
        // one from startup.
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
      // `answerPages` must come first, since the host is passed to the shell with each window.
      if (!pages) throw new Error("Nobody answers the pages of this window");
      return shell.createWindow(windowOptions, pages);
    },
    push: (windows, message, pushOptions) =>
      shell.push(windows as Iterable<ChromiumWindow>, message, pushOptions),
    async openWebProfile(host) {
      const { ChromiumWebProfile } = await import("./chromium/web/chromium-web-profile.ts");
      // The function is passed on without its object, so it must work without `this`.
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
    onSecondStart: secondStarts.subscribe,
    onAllWindowsClosed: (listener) => allWindowsClosed.subscribe(listener),
    onPageGone: (listener) => pageGone.subscribe(listener),
    onBrowserFailed: browserFailed.subscribe,
    quit: askAndQuit,
  };
}
