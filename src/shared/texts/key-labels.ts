import type { Platform } from "../system/platform.ts";

const labels: Readonly<Record<string, string>> = { "⌘": "Ctrl", "⌃": "Ctrl", "⇧": "Shift", "⌥": "Alt" };

// The key after the symbols may be named in any script: "⌥스페이스".
const keyCombination = /([⌘⇧⌥⌃]+)(↵|Enter|Space|Tab|[\p{L}\d`+\-−=[\]\\/;'.,])?/gu;

/** Texts name keys with the symbols of a Mac keyboard; elsewhere "Search (⌘⇧F)" reads "Search (Ctrl+Shift+F)". */
export function platformKeyLabels(text: string, platform: Platform): string {
  if (platform === "darwin" || !/[⌘⇧⌥⌃]/.test(text)) return text;
  return text.replace(keyCombination, (_, symbols: string, key = "") => {
    const modifiers = modifierLabels(symbols).join("+");
    const isPunctuation = key === "," || key === "." || key === ";";
    if (key === "" || isPunctuation) return modifiers + key;
    return `${modifiers}+${key === "↵" ? "Enter" : key}`;
  });
}

export const modifierLabels = (symbols: string): readonly string[] => [
  ...new Set([...symbols].map((symbol) => labels[symbol] ?? symbol)),
];
