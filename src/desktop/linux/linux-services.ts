import { join } from "node:path";
import type { Desktop, DesktopFolders, MenuRole } from "../desktop.ts";
import type { WindowSystem } from "../window-system.ts";
import { Bus } from "./bus.ts";
import { sessionBusAddress } from "./bus-address.ts";
import { openClipboard } from "./clipboard.ts";
import { openColourScheme } from "./colour-scheme.ts";
import { openGlobalShortcuts } from "./global-shortcuts.ts";
import { openLoginItem } from "./login-item.ts";
import { openNotifications } from "./notifications.ts";
import { openAddress, openLink, openPath, revealPath } from "./open.ts";
import { openScreen } from "./screen.ts";
import { openSecrets } from "./secrets.ts";
import { canKeepAwake, keepAwake } from "./sleep-inhibitor.ts";
import { trash } from "./trash.ts";
import { canShowTray, createTray } from "./tray.ts";
import { isWaylandSession, X11Display } from "./x11-display.ts";
import { openWindowSystem } from "./x11-windows.ts";

export interface LinuxOptions {
  readonly name: string;
  readonly folders: DesktopFolders;
  readonly env: NodeJS.ProcessEnv;
  /** Program and arguments that start the application; none while it can't be started by itself. */
  readonly startCommand: readonly string[] | undefined;
  /** An entry of the shell's own, such as "quit", was chosen in a menu that the desktop draws. */
  runRole(role: MenuRole): void;
}

export interface LinuxServices {
  readonly desktop: Pick<
    Desktop,
    | "openAddress"
    | "openPath"
    | "openLink"
    | "openApplication"
    | "openScreenControl"
    | "revealPath"
    | "trash"
    | "clipboard"
    | "secrets"
    | "notifications"
    | "globalShortcuts"
    | "screen"
    | "colourScheme"
    | "loginItem"
    | "keepAwake"
    | "createTray"
    | "canKeepAwake"
    | "canShowTray"
  >;
  readonly windowSystem: WindowSystem | undefined;
  dispose(): void;
}

/**
 * Everything of a Linux desktop but what the windows show: services on the session's message bus, the
 * X11 display, and small programs. Each of them may be missing; what needs it is then unavailable.
 */
export async function openLinuxServices(options: LinuxOptions): Promise<LinuxServices> {
  const { name, folders, env, runRole } = options;
  const busAddress = sessionBusAddress(env);
  const [bus, display] = await Promise.all([Bus.open(busAddress ?? ""), X11Display.open(env)]);
  const [colourScheme, secrets, notifications] = await Promise.all([
    openColourScheme(bus),
    openSecrets(bus, name),
    openNotifications(bus, name),
  ]);
  const trashFolder = join(env.XDG_DATA_HOME || join(folders.home, ".local/share"), "Trash");

  // What the application may have left open when it ends.
  const held = new Set<() => void>();
  const hold = (release: () => void) => {
    const releaseOnce = () => {
      if (held.delete(releaseOnce)) release();
    };
    held.add(releaseOnce);
    return releaseOnce;
  };
  const connectScreenControl = async () => {
    const own = isWaylandSession(env) ? undefined : await X11Display.open(env);
    if (own === undefined) return undefined;
    hold(() => own.close());
    return (await import("./control/screen-control.ts")).createScreenControl(own);
  };
  let screenControl: ReturnType<typeof connectScreenControl> | undefined;
  return {
    desktop: {
      openAddress: (address) => openAddress(address, env),
      openPath: (path) => openPath(path, env),
      openLink: (address) => openLink(address, env),
      openApplication: async (application, target) =>
        (await import("./desktop-entries.ts")).openApplication(application, target, env),
      openScreenControl: () => (screenControl ??= connectScreenControl()),
      revealPath: (path) => revealPath(path, bus, env),
      trash: (path) => trash(path, trashFolder),
      clipboard: openClipboard(display),
      secrets,
      notifications,
      globalShortcuts: openGlobalShortcuts(display, env),
      screen: openScreen(display),
      colourScheme,
      loginItem: openLoginItem(folders.applicationData, name, options.startCommand),
      keepAwake: (reason) => hold(keepAwake(bus, { application: name, reason, env })),
      canKeepAwake: () => canKeepAwake(bus),
      canShowTray: () => canShowTray(bus),
      createTray(trayOptions) {
        const tray = createTray(trayOptions, { busAddress, env, colourScheme, runRole });
        return { ...tray, destroy: hold(tray.destroy) };
      },
    },
    windowSystem: display && openWindowSystem(display),
    dispose() {
      for (const release of [...held]) release();
      bus?.close();
      display?.close();
    },
  };
}
