import type { Platform } from "../system/platform.ts";
import { formatAccelerator } from "./accelerators.ts";
import { effectiveShortcut, type ShortcutOverrides, shortcutCommands } from "./shortcuts.ts";

/**
 * Texts such as "Hide (Ctrl+J)" name the default keys of commands. Returns the text with the keys that the
 * person chose instead. A command without keys loses its brackets, or is named by its title.
 */
export function nameCurrentKeys(text: string, overrides: ShortcutOverrides, platform: Platform): string {
  if (text.search(keyCombination) < 0) return text;
  const labelOf = (accelerator: string) => formatAccelerator(accelerator, platform);
  const changes = shortcutCommands
    .filter(({ id, defaultShortcut }) => defaultShortcut && Object.hasOwn(overrides, id))
    .map(({ id, defaultShortcut, title }) => {
      const keys = labelOf(effectiveShortcut(id, overrides));
      return [labelOf(defaultShortcut), { keys, title }] as const;
    });
  if (changes.length === 0) return text;

  const changeOf = new Map(changes);
  // Texts write "⌘−" with a minus sign, accelerators with a hyphen.
  const find = (keys: string) => changeOf.get(keys.replace("−", "-"));
  return text
    .replace(inBrackets, (bracket, keys: string) => (find(keys)?.keys === "" ? "" : bracket))
    .replace(keyCombination, (keys) => {
      const change = find(keys);
      return change ? change.keys || change.title : keys;
    });
}

const keyCombination = /(?:(?:Ctrl|Alt|Shift)\+|[⌘⌃⌥⇧])+(?:F?\d+|[A-Z][a-z]*|\S)|\bF\d+\b/gu;
const inBrackets = new RegExp(`\\s*[(（](${keyCombination.source})[^()（）]*[)）]`, "gu");
