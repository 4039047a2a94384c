import { homedir, tmpdir } from "node:os";
import { join } from "node:path";
import type { Tray } from "../desktop.ts";
import type { OperatingSystem, ServiceOptions, SystemServices } from "../operating-system.ts";
import { Releases } from "../releases.ts";
import { openSealedSecrets } from "../sealed-secrets.ts";
import { claimSocketLock } from "../socket-lock.ts";
import { withoutClipboard, withoutShortcuts } from "../unavailable.ts";
import { hideOtherApplications, openNotifications, openScreen, trash } from "./automation.ts";
import { keepAwake } from "./keep-awake.ts";
import { fetchKeyFromKeychain } from "./keychain.ts";
import { openLoginItem } from "./login-item.ts";
import { createOpeners } from "./open.ts";
import { openColourScheme, readLocale } from "./preferences.ts";

export const macos: OperatingSystem = {
  folders(name, env) {
    const home = env.HOME || homedir();
    const applicationData = join(home, "Library/Application Support");
    return { home, applicationData, userData: join(applicationData, name), temporary: tmpdir() };
  },
  locale: readLocale,
  // A socket's path may have 103 bytes here, which leaves no room for a folder in the temporary one.
  claimSingleInstance: (claim) =>
    claimSocketLock(join(claim.env.HOME || homedir(), ".cache", claim.name), claim),
  openServices,
};

/**
 * Everything here goes through programs that come with macOS. A status item and global shortcuts need a
 * process with a Cocoa event loop, and are unavailable. Windows are hidden by minimising them.
 */
async function openServices({ name, folders, env, startCommand }: ServiceOptions): Promise<SystemServices> {
  const releases = new Releases();
  const fetchKey = () => fetchKeyFromKeychain(name, env);
  const [colourScheme, secrets] = await Promise.all([
    openColourScheme(folders.home, env, releases),
    openSealedSecrets({ find: fetchKey, findOrCreate: fetchKey }),
  ]);
  return {
    desktop: {
      ...createOpeners(env),
      // Computer use reaches screen, input and pasteboard through programs of its own.
      openScreenReader: async () => undefined,
      openScreenControl: async () => undefined,
      clipboard: withoutClipboard,
      trash: (path) => trash(path, env),
      secrets,
      notifications: openNotifications(env),
      globalShortcuts: withoutShortcuts,
      screen: openScreen(env),
      colourScheme,
      loginItem: openLoginItem(folders.home, name, startCommand),
      keepAwake: () => releases.add(keepAwake(env)),
      canKeepAwake: async () => true,
      canShowTray: async () => false,
      createTray: () => invisibleTray,
    },
    windowSystem: undefined,
    hideOtherApplications: (ownProcessIds) => hideOtherApplications(ownProcessIds, env),
    dispose: () => releases.releaseAll(),
  };
}

const invisibleTray: Tray = { setTitle() {}, setMenu() {}, destroy() {} };
