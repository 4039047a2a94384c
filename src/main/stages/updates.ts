import { join } from "node:path";
import { type Lazy, lazy } from "../../shared/lazy.ts";
import { isPackaged, packageSettings } from "../core/build-settings.ts";
import type { Updates } from "../core/updates/open-updates.ts";
import type { Core } from "./core.ts";
import type { QuitSteps } from "./quit-steps.ts";
import type { Workspace } from "./workspace.ts";

/** The updater is loaded when a window first checks for a new version. */
export function startUpdates(core: Core, { threads }: Workspace, quit: QuitSteps): Lazy<Updates> {
  const { desktop, settings, broadcast } = core;
  const updates = lazy(async () => {
    const { openUpdates } = await import("../core/updates/open-updates.ts");
    return openUpdates({
      platform: packageSettings.updaterPlatform ?? process.platform,
      build: packageSettings,
      // Packaged code lies in "versions/VERSION/main".
      installationFolder: isPackaged ? join(import.meta.dirname, "../../..") : undefined,
      userData: desktop.facts.folders.userData,
      gatewayUrl: settings.gatewayUrl,
      wantsBeta: () => settings.prefs().betaUpdates,
      onStatus: (status) => broadcast({ type: "app-update", status }),
      runningTasks: () => threads.running().length,
      quit: () => desktop.quit(),
    });
  });
  quit.add("inputs", async () => (await updates.peek())?.updater.beginQuit());
  quit.add("files", async () => (await updates.peek())?.updater.finishInstall());
  return updates;
}
