import { join } from "node:path";
import type { ServiceOptions, SystemServices } from "../operating-system.ts";
import { Releases } from "../releases.ts";
import { Bus } from "./bus.ts";
import { sessionBusAddress } from "./bus-address.ts";
import { openClipboard } from "./clipboard.ts";
import { openColourScheme } from "./colour-scheme.ts";
import { openGlobalShortcuts } from "./global-shortcuts.ts";
import { openLoginItem } from "./login-item.ts";
import { correctMenuEntry } from "./menu-entry.ts";
import { openNotifications } from "./notifications.ts";
import { openAddress, openLink, openPath, revealPath } from "./open.ts";
import { openScreen } from "./screen.ts";
import { openSecrets } from "./secrets.ts";
import { canKeepAwake, keepAwake } from "./sleep-inhibitor.ts";
import { trash } from "./trash.ts";
import { canShowTray, createTray } from "./tray.ts";
import { isWaylandSession, X11Display } from "./x11-display.ts";
import { openWindowSystem } from "./x11-windows.ts";

/**
 * The Linux desktop's services other than page rendering: the session bus, the X11 display, and helper
 * programs. Each may be missing; what depends on it is then unavailable.
 */
export async function openLinuxServices(options: ServiceOptions): Promise<SystemServices> {
  const { name, folders, env, runRole } = options;
  const busAddress = sessionBusAddress(env);
  const [bus, display] = await Promise.all([Bus.open(busAddress ?? ""), X11Display.open(env)]);
  const mayUnlock = (await options.hasSecrets?.(folders)) ?? true;
  const [colourScheme, secrets, notifications] = await Promise.all([
    openColourScheme(bus),
    openSecrets(bus, name, mayUnlock),
    openNotifications(bus, name),
  ]);
  const dataFolder = env.XDG_DATA_HOME || join(folders.home, ".local/share");
  const trashFolder = join(dataFolder, "Trash");
  if (options.startCommand) {
    correctMenuEntry(dataFolder, name, options.startCommand).catch((error: unknown) => console.error(error));
  }

  const releases = new Releases();
  const connectScreenControl = async () => {
    const own = isWaylandSession(env) ? undefined : await X11Display.open(env);
    if (own === undefined) return undefined;
    releases.add(() => own.close());
    return (await import("./control/screen-control.ts")).createScreenControl(own);
  };
  let screenControl: ReturnType<typeof connectScreenControl> | undefined;
  const openScreenControl = () => (screenControl ??= connectScreenControl());
  return {
    desktop: {
      openAddress: (address) => openAddress(address, env),
      openPath: (path) => openPath(path, env),
      openLink: (address) => openLink(address, env),
      openApplication: async (application, target) =>
        (await import("./desktop-entries.ts")).openApplication(application, target, env),
      openScreenReader: openScreenControl,
      openScreenControl,
      revealPath: (path) => revealPath(path, bus, env),
      trash: (path) => trash(path, trashFolder),
      clipboard: openClipboard(display),
      secrets,
      notifications,
      globalShortcuts: openGlobalShortcuts(display, env),
      screen: openScreen(display),
      colourScheme,
      loginItem: openLoginItem(folders.applicationData, name, options.startCommand),
      keepAwake: (reason) => releases.add(keepAwake(bus, { application: name, reason, env })),
      canKeepAwake: () => canKeepAwake(bus),
      canShowTray: () => canShowTray(bus),
      createTray(trayOptions) {
        const tray = createTray(trayOptions, { busAddress, env, colourScheme, runRole });
        return { ...tray, destroy: releases.add(tray.destroy) };
      },
    },
    windowSystem: display && openWindowSystem(display),
    dispose() {
      releases.releaseAll();
      bus?.close();
      display?.close();
    },
  };
}
