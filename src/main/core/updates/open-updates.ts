/*
 * Puts together the two halves of updating: an updater that downloads and installs, and the checks
 * that find releases and receive that updater. Whether this build can install is decided once, by
 * giving the updater a client or none. The seed for staged rollouts is read from the user's data
 * before the checks are created.
 */
import { spawn } from "node:child_process";
import { join } from "node:path";
import type { Platform } from "../../../shared/system/platform.ts";
import type { PackageSettings } from "../build-settings.ts";
import { readOrCreateId } from "../stored-id.ts";
import { AppUpdater, type AppUpdaterOptions } from "./app-updater.ts";
import { createReleaseChecks, type ReleaseCheckOptions } from "./release-checks.ts";
import { createUpdateClient } from "./update-client.ts";

export interface UpdatesOptions
  extends Pick<AppUpdaterOptions, "onStatus" | "runningTasks" | "quit">,
    Pick<ReleaseCheckOptions, "gatewayUrl" | "wantsBeta"> {
  readonly platform: Platform;
  readonly build: PackageSettings;
  /** Absent in a development build. */
  readonly installationFolder: string | undefined;
  readonly userData: string;
}

export type Updates = Awaited<ReturnType<typeof openUpdates>>;

/** Packaged builds on macOS and Windows install updates themselves. All others only learn of them. */
export async function openUpdates(options: UpdatesOptions) {
  const { platform, installationFolder: folder } = options;
  const { version: runningVersion, updatePublicKey: publicKey, isStoreBuild = false } = options.build;
  // Each condition is needed: a folder to install into, a key to verify the feed with, and no
  // store in charge of updates. Without a client the updater ignores offers and handles answers
  // false.
  const canInstall = folder && publicKey && !isStoreBuild && (platform === "darwin" || platform === "win32");
  const updater = new AppUpdater({
    ...options,
    client: canInstall ? createUpdateClient({ folder, runningVersion, publicKey }) : undefined,
    relaunch: () => folder && launchAtExit(folder),
  });
  // The seed is kept on disk so that the installation has the same bucket for a version after each
  // restart.
  const rolloutSeed = await readOrCreateId(join(options.userData, "update-rollout-seed"));
  const checks = createReleaseChecks({ ...options, runningVersion, isStoreBuild, rolloutSeed, updater });
  return { updater, checks };
}

/** Not sooner: this process holds the single-instance lock and the browser's profile until then. */
function launchAtExit(folder: string): void {
  // An exit handler can do only synchronous work, which is enough because spawn starts the child
  // at once. Detached and without shared streams, the child can outlive this process.
  process.once("exit", () => {
    spawn(process.execPath, [join(folder, "launch.cjs")], { detached: true, stdio: "ignore" }).unref();
  });
}
