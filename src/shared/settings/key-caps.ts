import type { Platform } from "../system/platform.ts";
import { modifierLabels } from "../texts/key-labels.ts";

/** A key as it is drawn. Modifiers have a name to be read aloud, under "wb.keys". */
export interface KeyCap {
  readonly text: string;
  readonly modifier?: "command" | "control" | "option" | "shift";
}

const modifiers: Readonly<Record<string, KeyCap["modifier"]>> = {
  "⌘": "command",
  "⌃": "control",
  "⌥": "option",
  "⇧": "shift",
  Ctrl: "control",
  Alt: "option",
  Shift: "shift",
};

/** The keys of "⌘⇧F" or "Ctrl+Shift+F". Off macOS the symbols of a Mac keyboard get their labels here. */
export function keyCaps(combination: string, platform: Platform): readonly KeyCap[] {
  return keyTexts(combination, platform).map((text) => {
    const modifier = modifiers[text];
    return modifier ? { text, modifier } : { text };
  });
}

function keyTexts(combination: string, platform: Platform): readonly string[] {
  if (platform === "darwin") return combination.match(/[⌘⌃⌥⇧]|[^⌘⌃⌥⇧]+/g) ?? [];
  const [symbols = ""] = /^[⌘⌃⌥⇧]*/.exec(combination) ?? [];
  // The last "+" of "Ctrl++" is a key.
  if (symbols === "") return combination.split(/\+(?=.)/);
  const key = combination.slice(symbols.length);
  return [...modifierLabels(symbols), ...(key === "" ? [] : [key === "↵" ? "Enter" : key])];
}

/** "⌘1 – ⌘8" is shown as two combinations. */
export const keyCombinations = (sequence: string): readonly string[] => sequence.split(" – ");
