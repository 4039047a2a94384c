/*
 * Turns accelerators into Windows hot keys and runs their actions when the message window reports
 * a press. Each registration gets a number, which Windows sends back with the press and by which
 * the action is found. The map from accelerator to number and action is shared by registering,
 * unregistering and the press handler.
 */
import { parseAccelerator } from "../../shared/settings/accelerators.ts";
import type { GlobalShortcuts } from "../desktop.ts";
import type { MessageWindow } from "./win32/message-window.ts";
import type { Win32 } from "./win32/win32.ts";

const modifiers = { alt: 1, control: 2, shift: 4, noRepeat: 0x4000 };
const firstFunctionKey = 0x70;
const namedKeys: Readonly<Record<string, number>> = {
  Backspace: 0x08,
  Tab: 0x09,
  Enter: 0x0d,
  Escape: 0x1b,
  Space: 0x20,
  PageUp: 0x21,
  PageDown: 0x22,
  End: 0x23,
  Home: 0x24,
  Left: 0x25,
  Up: 0x26,
  Right: 0x27,
  Down: 0x28,
  Delete: 0x2e,
  Plus: 0xbb,
};

/** Windows refuses keys that are taken, by this application or by another one. */
export function openGlobalShortcuts(win32: Win32, window: MessageWindow): GlobalShortcuts {
  const shortcuts = new Map<string, { readonly id: number; readonly action: () => void }>();
  // Numbers are not used again, so a late press of a removed shortcut finds no action.
  let lastId = 0;
  window.on("hotKey", (pressed) => [...shortcuts.values()].find(({ id }) => id === pressed)?.action());

  const unregister = (accelerator: string) => {
    const shortcut = shortcuts.get(accelerator);
    shortcuts.delete(accelerator);
    if (shortcut) void window.call.UnregisterHotKey(window.handle, shortcut.id);
  };
  return {
    isAvailable: true,
    async register(accelerator, action) {
      const wanted = parseAccelerator(accelerator);
      const key = wanted && virtualKey(wanted.key, win32);
      if (!wanted || !key || shortcuts.has(accelerator)) return false;
      // Ctrl+Shift+Space gives 2 | 4 = 6, and so does CmdOrCtrl+Shift+Space.
      const held =
        (wanted.alt ? modifiers.alt : 0) |
        (wanted.ctrl || wanted.cmdOrCtrl ? modifiers.control : 0) |
        (wanted.shift ? modifiers.shift : 0);
      const shortcut = { id: ++lastId, action };
      // Entered before the wait, so that a second call for the same accelerator is refused
      // meanwhile.
      shortcuts.set(accelerator, shortcut);
      if (await window.call.RegisterHotKey(window.handle, shortcut.id, held | modifiers.noRepeat, key))
        return true;
      // During the wait the entry may have been removed and replaced by a newer one, which has to
      // stay.
      if (shortcuts.get(accelerator) === shortcut) shortcuts.delete(accelerator);
      return false;
    },
    unregister,
    unregisterAll() {
      for (const accelerator of [...shortcuts.keys()]) unregister(accelerator);
    },
  };
}

/** Returns undefined for a sign that the keyboard's layout lacks. */
function virtualKey(key: string, { call }: Win32): number | undefined {
  // Longer names missing from the table count as function keys: F12 gives 0x70 + 12 - 1 = 0x7b.
  if (key.length > 1) return namedKeys[key] ?? firstFunctionKey + Number(key.slice(1)) - 1;
  if (/[A-Z\d]/.test(key)) return key.charCodeAt(0);
  // The low byte is the key and the high byte its shift state, which is dropped: 0x0137 becomes
  // 0x37.
  const found = call.VkKeyScanW(key.charCodeAt(0));
  return found === -1 ? undefined : found & 0xff;
}
