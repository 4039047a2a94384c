/*
 * Assembles the Windows side of the operating system layer from the modules beside it. The
 * folders, the display language and the single-instance claim need no message window;
 * `openServices` awaits one and shares it among the clipboard, shortcuts, colour scheme, notify
 * icons and tray. Notifications and the tray also share one `NotifyIcons`. Disposal goes against
 * the order of construction: first the keep-awake holds, then the icons, and last the window they
 * were built with.
 */
import { homedir, tmpdir } from "node:os";
import { win32 as path } from "node:path";
import type { OperatingSystem, ServiceOptions, SystemServices } from "../operating-system.ts";
import { Releases } from "../releases.ts";
import { openClipboard } from "./clipboard.ts";
import { openGlobalShortcuts } from "./global-shortcuts.ts";
import { createKeepAwake } from "./keep-awake.ts";
import { openNotifications } from "./notifications.ts";
import { NotifyIcons } from "./notify-icons.ts";
import { createOpeners } from "./open.ts";
import { claimPipeLock } from "./pipe-lock.ts";
import { openColourScheme, openLoginItem } from "./registry.ts";
import { createScreenReader, openScreen } from "./screen.ts";
import { openSecrets } from "./secrets.ts";
import { trash } from "./trash.ts";
import { createTray } from "./tray.ts";
import type { MessageWindow } from "./win32/message-window.ts";
import type { Win32 } from "./win32/win32.ts";
import { openWindowSystem } from "./window-system.ts";

export function createWindows(
  win32: Win32,
  openWindow: (win32: Win32) => Promise<MessageWindow>,
): OperatingSystem {
  return {
    folders(name, env) {
      // `||` lets an empty variable count as unset too. Without APPDATA, a home of C:\Users\a and
      // the name "X" give C:\Users\a\AppData\Roaming\X as `userData`.
      const home = env.USERPROFILE || homedir();
      const applicationData = env.APPDATA || path.join(home, "AppData", "Roaming");
      return { home, applicationData, userData: path.join(applicationData, name), temporary: tmpdir() };
    },
    locale: async () => displayLanguage(win32),
    claimSingleInstance: (claim) => claimPipeLock(claim, win32),
    openServices: async (options) => openServices(options, win32, await openWindow(win32)),
  };
}

/** Node's own locale is the regional format, which is often another language's. */
function displayLanguage({ call }: Win32): string {
  // Room for 85 UTF-16 units. The call takes the size in characters, hence the division by 2
  // below.
  const name = Buffer.alloc(170);
  const length = call.LCIDToLocaleName(call.GetUserDefaultUILanguage(), name, name.length / 2, 0);
  // The length includes the closing null: "de-DE" returns 6, so 2 * 5 = 10 bytes are decoded. A
  // failed call returns 0 and falls back to English.
  return length > 1 ? name.toString("utf16le", 0, 2 * (length - 1)) : "en";
}

function openServices(options: ServiceOptions, win32: Win32, window: MessageWindow): SystemServices {
  const releases = new Releases();
  const icons = new NotifyIcons(win32, window);
  const keepAwake = createKeepAwake(win32);
  return {
    desktop: {
      ...createOpeners(win32, options.env),
      openScreenReader: async () => createScreenReader(win32),
      // Computer use sends input through a helper of its own.
      openScreenControl: async () => undefined,
      trash: (target) => trash(target, win32),
      clipboard: openClipboard(win32, window),
      secrets: openSecrets(win32),
      notifications: openNotifications(win32, icons, options.name),
      globalShortcuts: openGlobalShortcuts(win32, window),
      screen: openScreen(win32),
      colourScheme: openColourScheme(win32, window),
      loginItem: openLoginItem(win32, options.name, options.startCommand),
      keepAwake: () => releases.add(keepAwake()),
      canKeepAwake: async () => true,
      canShowTray: async () => icons.hasTaskbar,
      createTray: (tray) => createTray(tray, { win32, window, icons, runRole: options.runRole }),
    },
    windowSystem: openWindowSystem(win32),
    dispose() {
      releases.releaseAll();
      icons.dispose();
      window.dispose();
    },
  };
}
