import { stat } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import type { InstanceClaim, OperatingSystem } from "../operating-system.ts";
import { claimSocketLock } from "../socket-lock.ts";
import { desktopFolders, systemLocale } from "./facts.ts";

export const linux: OperatingSystem = {
  folders: desktopFolders,
  locale: async (env) => systemLocale(env),
  claimSingleInstance: async (claim) => claimSocketLock(await socketFolder(claim), claim),
  // Loaded only now, so that the browser starts first.
  openServices: async (options) => (await import("./linux-services.ts")).openLinuxServices(options),
  showFailedStart: async (...failure) => (await import("./failed-start.ts")).showFailedStart(...failure),
};

/** Must be the same for every instance, however it was launched. */
async function socketFolder({ name, env }: InstanceClaim): Promise<string> {
  const userId = process.getuid?.();
  for (const base of [env.XDG_RUNTIME_DIR, `/run/user/${userId}`]) {
    // After a change of user the variable may still name somebody else's folder.
    if (base && (await stat(base).catch(() => undefined))?.uid === userId) return join(base, name);
  }
  return join(homedir(), ".cache", name, "run");
}
