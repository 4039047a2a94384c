import type { Platform } from "../system/platform.ts";
import { formatAccelerator } from "./accelerators.ts";
import { effectiveShortcut, type ShortcutCommandId, type ShortcutOverrides } from "./shortcuts.ts";

const inBrackets = /\s*[(（][^()（）]*[)）]/u;

/**
 * Texts such as "Hide (Ctrl+J)" name a command's default keys. Returns the text with those that the person
 * chose instead, or without the bracket when the command has none.
 */
export function nameCurrentKeys(
  text: string,
  command: ShortcutCommandId,
  overrides: ShortcutOverrides,
  platform: Platform,
): string {
  const keysWith = (chosen: ShortcutOverrides) =>
    formatAccelerator(effectiveShortcut(command, chosen), platform);
  const keys = keysWith(overrides);
  return keys ? text.replace(keysWith({}), () => keys) : text.replace(inBrackets, "");
}
