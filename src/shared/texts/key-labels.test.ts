/*
 * Runs each text on both platforms: elsewhere the symbols become words joined by "+", while macOS
 * gets the text back unchanged.
 */
import { expect, test } from "vitest";
import { platformKeyLabels } from "./key-labels.ts";

test.each([
  ["Search (⌘⇧F)", "Search (Ctrl+Shift+F)"],
  ["⌘⌃Space", "Ctrl+Space"],
  ["Allow (⌘↵)", "Allow (Ctrl+Enter)"],
  ["⌘+ and ⌘−", "Ctrl++ and Ctrl+−"],
  ["one of ⌘, ⌃ or ⌥.", "one of Ctrl, Ctrl or Alt."],
  ["⌘⇧Пробіл", "Ctrl+Shift+Пробіл"],
  ["⌥스페이스", "Alt+스페이스"],
  ["⌫", "⌫"],
])("off macOS %j reads %j", (text, expected) => {
  expect(platformKeyLabels(text, "linux")).toBe(expected);
  expect(platformKeyLabels(text, "darwin")).toBe(text);
});
