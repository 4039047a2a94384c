import { openDesktop } from "../desktop/open-desktop.ts";
import { brandIcon } from "../shared/brand-mark.ts";
import { applicationName, applicationVersion, isPackaged } from "./core/build-settings.ts";
import { migrateLegacyDataFolder } from "./core/migrate-data.ts";
import { extendSearchPath } from "./core/search-path.ts";
import { StartupLog } from "./core/startup-log.ts";

const { env, platform } = process;
export const log = new StartupLog();
env.PATH = extendSearchPath(env.PATH ?? "", platform);

const ownDataFolder = isPackaged ? undefined : env.TAVRINO_USER_DATA || env.ORVANE_USER_DATA || undefined;

/**
 * The desktop that the application runs on. Its browser takes longest to start, so that everything else is
 * loaded only when that has begun. Where the application runs already, and has been told, the process ends.
 */
export const opening = openDesktop({
  onBrowserStarting: () => void import("./main.ts"),
  name: applicationName,
  version: applicationVersion,
  isPackaged,
  icon: brandIcon,
  ...(ownDataFolder && { userData: ownDataFolder }),
  hasTestPort: env.TAVRINO_TEST_PORT === "1",
  ...(isPackaged && process.argv[1] && { startCommand: [process.execPath, process.argv[1]] }),
  prepareData({ applicationData, userData }) {
    if (ownDataFolder) return;
    const { from, copied, error } = migrateLegacyDataFolder(applicationData, userData);
    if (error) console.error(`Could not copy the data folder from ${from}: ${error}`);
    else if (copied) process.stdout.write(`Copied the data folder from ${from} to ${userData}\n`);
  },
}).then((desktop) => desktop ?? process.exit());
