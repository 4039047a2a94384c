import { join } from "node:path";
import { BrowserProcess } from "./chromium/browser-process.ts";
import { browserVariable, findBrowser } from "./chromium/find-browser.ts";
import type { Desktop, DesktopFolders } from "./desktop.ts";
import { linux } from "./linux/linux.ts";
import type { OperatingSystem } from "./operating-system.ts";
import { SecondStarts } from "./second-start.ts";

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
  /**
   * Whether the person's data holds anything that was encrypted with the desktop's keychain. Only then does the start
   * ask the person to unlock that.
   */
  hasSecrets?(folders: DesktopFolders): Promise<boolean>;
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
  const { name, isPackaged } = options;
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

  const secondStarts = new SecondStarts();
  const instance = await os.claimSingleInstance({
    name,
    userData: folders.userData,
    env,
    onSecondStart: secondStarts.receive,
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

  // Whatever this file imports statically delays the browser.
  const { createDesktop } = await import("./create-desktop.ts");
  return createDesktop(options, { os, folders, instance, secondStarts, program, browser, firstBrowser });
}

/** Prints why the application could not start. Without a terminal, the desktop shows it. */
export async function reportFailedStart(name: string, reason: string): Promise<void> {
  console.error(`${name} could not start: ${reason}`);
  if (process.stderr.isTTY) return;
  const os = await loadOperatingSystem();
  await os.showFailedStart?.(name, reason, process.env);
}

async function loadOperatingSystem(): Promise<OperatingSystem> {
  if (process.platform === "darwin") return (await import("./macos/macos.ts")).macos;
  if (process.platform === "win32") return (await import("./windows/load-windows.ts")).loadWindows();
  return linux;
}
