/*
 * Tells pages about the app and its system, and opens the logs folder, where a failure becomes
 * `false` instead of an error.
 */
import { mkdir } from "node:fs/promises";
import { arch, release } from "node:os";
import type { Handlers } from "../../bridge/operations.ts";
import type { Desktop } from "../../desktop/desktop.ts";

export const aboutHandlers = (desktop: Desktop, logsFolder: string): Handlers<"about"> => ({
  aboutInfo: () => {
    const { facts } = desktop;
    return {
      version: facts.version,
      shellVersion: facts.versions.shell,
      engineVersion: facts.versions.browser,
      runtimeVersion: facts.versions.runtime,
      platform: process.platform,
      arch: arch(),
      osRelease: release(),
      userData: facts.folders.userData,
      logs: logsFolder,
      packaged: facts.isPackaged,
    };
  },

  async openLogs() {
    try {
      // The folder may not exist yet, and `recursive` accepts one that does. The mode applies only
      // to a folder created here and admits its owner alone.
      await mkdir(logsFolder, { recursive: true, mode: 0o700 });
      await desktop.openPath(logsFolder);
      return true;
    } catch {
      return false;
    }
  },
});
