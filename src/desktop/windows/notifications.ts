import type { Notifications } from "../desktop.ts";
import type { NotifyIcon, NotifyIcons } from "./notify-icons.ts";
import type { Win32 } from "./win32/win32.ts";

const informationIcon = 32516;

/**
 * A notification is the balloon of a tray icon, which Windows shows as a toast. That needs no entry in the
 * Start menu. The icon stays as long as its balloon, and a new notification replaces the one before.
 */
export function openNotifications({ call }: Win32, icons: NotifyIcons, application: string): Notifications {
  let current: NotifyIcon | undefined;
  return {
    get isAvailable() {
      return icons.hasTaskbar;
    },
    show({ onClick, ...balloon }) {
      void current?.remove();
      const icon = icons.add(
        { picture: call.LoadIconW(0, informationIcon), tooltip: application },
        (event) => {
          void icon.remove();
          if (event === "balloon-clicked" || event === "click") onClick();
        },
      );
      current = icon;
      void icon.showBalloon(balloon).then((isShown) => (isShown ? undefined : icon.remove()));
    },
  };
}
