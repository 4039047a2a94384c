/** What lives in the person's part of the registry: the login item, and light or dark. */
import { Emitter } from "../../shared/emitter.ts";
import type { Desktop } from "../desktop.ts";
import { commandLine } from "./open.ts";
import type { MessageWindow } from "./win32/message-window.ts";
import type { Win32 } from "./win32/win32.ts";

/** HKEY_CURRENT_USER, with its sign extended. */
const currentUser = -0x7fffffff;
const runKey = "Software\\Microsoft\\Windows\\CurrentVersion\\Run";
const themeKey = "Software\\Microsoft\\Windows\\CurrentVersion\\Themes\\Personalize";
const [textType, onlyNumbers, notFound] = [1, 0x10, 2];

export function openLoginItem(
  { call }: Win32,
  name: string,
  command: readonly string[] | undefined,
): Desktop["loginItem"] {
  const add = () => {
    if (command === undefined) throw new Error("This application can't be started by itself");
    // Windows expects the terminator to be stored too, and the length passed below counts bytes,
    // not characters.
    const value = Buffer.from(`${commandLine(command)}\0`, "utf16le");
    return call.RegSetKeyValueW(currentUser, runKey, name, textType, value, value.length);
  };
  return {
    isAvailable: command !== undefined,
    async set(isOn) {
      const code = isOn ? add() : call.RegDeleteKeyValueW(currentUser, runKey, name);
      // Turning off what is already off succeeds. The same code while turning on is an error.
      if (code === 0 || (!isOn && code === notFound)) return;
      throw new Error(`The login item could not be changed (code ${code})`);
    },
  };
}

export function openColourScheme(win32: Win32, window: MessageWindow): Desktop["colourScheme"] {
  const changed = new Emitter();
  // A missing value reads as undefined, which counts as light.
  const read = () => readTheme(win32, "AppsUseLightTheme") === 0;
  let isDark = read();
  // The message comes for other settings as well, so listeners hear of it only when the value
  // differs from the remembered one. That one is updated first, so a listener that reads isDark
  // gets the new state.
  window.on("settingChanged", () => {
    if (read() === isDark) return;
    isDark = !isDark;
    changed.emit();
  });
  return {
    get isDark() {
      return isDark;
    },
    onChange: changed.subscribe,
  };
}

/** The taskbar has a setting of its own. It was dark before there was one. */
export const isTaskbarLight = (win32: Win32): boolean => readTheme(win32, "SystemUsesLightTheme") === 1;

/**
 * The array of one element receives the number, and the 4 is its size in bytes. Any failure gives
 * undefined, so callers that compare with 0 or 1 get false.
 */
function readTheme({ call }: Win32, name: string): number | undefined {
  const value = new Uint32Array(1);
  const code = call.RegGetValueW(currentUser, themeKey, name, onlyNumbers, null, value, Uint32Array.of(4));
  return code === 0 ? value[0] : undefined;
}
