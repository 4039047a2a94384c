import { access } from "node:fs";
import { openDesktop, reportFailedStart } from "../desktop/open-desktop.ts";
import { brandIcon } from "../shared/brand-mark.ts";
import { errorMessage } from "../shared/errors.ts";
import { applicationName, applicationVersion, isPackaged } from "./core/build-settings.ts";
import { migrateLegacyDataFolder } from "./core/migrate-data.ts";
import { extendSearchPath } from "./core/search-path.ts";
import { StartupLog } from "./core/startup-log.ts";
import { hasStoredSecrets } from "./core/store/has-stored-secrets.ts";

const { env, platform } = process;
const log = new StartupLog();
reserveFileThreads();
env.PATH = extendSearchPath(env.PATH ?? "", platform);

const ownDataFolder = isPackaged ? undefined : env.TAVRINO_USER_DATA || env.ORVANE_USER_DATA || undefined;

/** The browser takes longest to start, so the rest of the application is loaded only once that has begun. */
const loadApplication = () => import("./main.ts");

const opening = openDesktop({
  onBrowserStarting: () => void loadApplication().then(() => log.mark("main module loaded")),
  name: applicationName,
  version: applicationVersion,
  isPackaged,
  icon: brandIcon,
  ...(ownDataFolder && { userData: ownDataFolder }),
  hasTestPort: env.TAVRINO_TEST_PORT === "1",
  ...(isPackaged && process.argv[1] && { startCommand: [process.execPath, process.argv[1]] }),
  hasSecrets: ({ userData }) => hasStoredSecrets(userData),
  prepareData({ applicationData, userData }) {
    if (ownDataFolder) return;
    const { from, copied, error } = migrateLegacyDataFolder(applicationData, userData);
    if (error) console.error(`Could not copy the data folder from ${from}: ${error}`);
    else if (copied) process.stdout.write(`Copied the data folder from ${from} to ${userData}\n`);
  },
});

/**
 * Each call to a drive that has stopped answering holds one of Node's threads for files, which are only four. Node
 * reads their number at the first such call. Child processes must not inherit it.
 */
function reserveFileThreads(): void {
  const { UV_THREADPOOL_SIZE: given } = env;
  env.UV_THREADPOOL_SIZE = "16";
  access("/", () => {});
  if (given === undefined) delete env.UV_THREADPOOL_SIZE;
  else env.UV_THREADPOOL_SIZE = given;
}

// No top-level await: the program is built as CommonJS.
void opening
  .then(async (desktop) => {
    // The application runs already, and has been told of this start.
    if (!desktop) process.exit();
    const { startApplication } = await loadApplication();
    log.mark("shell ready");
    await startApplication(desktop, log);
  })
  .catch((error: unknown) =>
    // The browser ends with this process.
    reportFailedStart(applicationName, errorMessage(error)).finally(() => process.exit(1)),
  );
