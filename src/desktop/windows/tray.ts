/*
 * Puts an icon in the taskbar's notification area and opens a menu from it. The tray keeps one
 * look, made of picture and tooltip; a change replaces it and hands the whole to the icon. A click
 * event goes to the options, while a menu event builds a native menu from the latest entries,
 * waits for the choice and runs it. Pictures are native handles, which destroy frees.
 */
import { PNG } from "pngjs";
import type { MenuEntry, MenuRole, Tray, TrayOptions } from "../desktop.ts";
import type { NotifyIcons } from "./notify-icons.ts";
import { isTaskbarLight } from "./registry.ts";
import { readPointer } from "./screen.ts";
import type { MessageWindow } from "./win32/message-window.ts";
import type { Win32 } from "./win32/win32.ts";

export interface TrayHost {
  readonly win32: Win32;
  readonly window: MessageWindow;
  readonly icons: NotifyIcons;
  runRole(role: MenuRole): void;
}

/** Windows has no text beside an icon, so the title goes into the tooltip. */
export function createTray(options: TrayOptions, host: TrayHost): Tray {
  const { win32, window, icons } = host;
  let entries: readonly MenuEntry[] = [];
  let isLight = isTaskbarLight(win32);
  let look = { picture: createPicture(options, isLight, win32), tooltip: options.tooltip };
  const icon = icons.add(look, (event) => {
    if (event === "click") options.onClick();
    if (event === "menu") showMenu(entries, host).catch((error: unknown) => console.error(error));
  });
  // Holds the replaced pictures too, so that destroy can free them.
  const pictures = [look.picture];
  const stopFollowing = window.on("settingChanged", () => {
    // Windows reports many kinds of settings with this message, so a new picture is made only when
    // the taskbar has changed between light and dark.
    if (isTaskbarLight(win32) === isLight) return;
    isLight = !isLight;
    look = { ...look, picture: createPicture(options, isLight, win32) };
    pictures.push(look.picture);
    icon.update(look);
  });
  return {
    setTitle(title) {
      look = { ...look, tooltip: `${options.tooltip}${title}` };
      icon.update(look);
    },
    setMenu(wanted) {
      entries = wanted;
    },
    destroy() {
      stopFollowing();
      // The icon goes first, because it still uses its picture. splice empties the list, so a
      // second destroy frees nothing twice.
      void icon.remove().then(() => {
        for (const picture of pictures.splice(0)) win32.call.DestroyIcon(picture);
      });
    },
  };
}

function createPicture({ icon, isTemplate }: TrayOptions, isLightTaskbar: boolean, { call }: Win32): number {
  const picture = PNG.sync.read(Buffer.from(icon));
  if (isTemplate && !isLightTaskbar) {
    // Overwrites red, green and blue but not alpha: a pixel of 0, 0, 0, 128 becomes 255, 255, 255,
    // 128, which is white in the same shape.
    for (let at = 0; at < picture.data.length; at += 4) picture.data.fill(255, at, at + 3);
  }
  const bytes = PNG.sync.write(picture);
  const formatVersion = 0x30000;
  return call.CreateIconFromResourceEx(
    bytes,
    bytes.length,
    1,
    formatVersion,
    picture.width,
    picture.height,
    0,
  );
}

const itemFlags = { greyed: 0x1, submenu: 0x10, separator: 0x800 };
const returnChoice = 0x100;

/** The menu stays as it was when it opened, so that a click does what the person saw. */
async function showMenu(entries: readonly MenuEntry[], { win32, window, runRole }: TrayHost): Promise<void> {
  const { call } = win32;
  const actions: (() => void)[] = [];
  // Ids come from push, which returns the new length, so they start at 1 and run on through
  // submenus. With A, a submenu of B and C, then D, they are 1 to 4 in that order.
  const build = (list: readonly MenuEntry[]): number => {
    const menu = call.CreatePopupMenu();
    for (const entry of list) {
      // One ampersand would underline the letter after it.
      const label = entry.kind === "separator" ? null : entry.label.replaceAll("&", "&&");
      if (entry.kind === "separator") call.AppendMenuW(menu, itemFlags.separator, 0, null);
      else if (entry.kind === "submenu")
        call.AppendMenuW(menu, itemFlags.submenu, build(entry.entries), label);
      else if (entry.kind === "role")
        call.AppendMenuW(
          menu,
          0,
          actions.push(() => runRole(entry.role)),
          label,
        );
      else if (!entry.isHidden) {
        const id = actions.push(() => entry.run(undefined));
        call.AppendMenuW(menu, entry.isDisabled ? itemFlags.greyed : 0, id, label);
      }
    }
    return menu;
  };
  const menu = build(entries);
  const { x, y } = readPointer(win32) ?? { x: 0, y: 0 };
  // Otherwise a click elsewhere would not close the menu.
  await window.call.SetForegroundWindow(window.handle);
  const chosen = await window.call.TrackPopupMenu(menu, returnChoice, x, y, 0, window.handle, null);
  call.DestroyMenu(menu);
  // Without a choice the result is 0, which looks up index -1 and runs nothing. Id 3 runs
  // actions[2].
  actions[chosen - 1]?.();
}
