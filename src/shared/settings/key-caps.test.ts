import { expect, test } from "vitest";
import { keyCaps } from "./key-caps.ts";

test.each<[string, NodeJS.Platform, readonly string[]]>([
  ["⌘⇧F", "darwin", ["⌘", "⇧", "F"]],
  ["⌘⇧F", "linux", ["Ctrl", "Shift", "F"]],
  ["⌘,", "linux", ["Ctrl", ","]],
  ["⌃⌥←", "linux", ["Ctrl", "Alt", "←"]],
  ["⌘↵", "linux", ["Ctrl", "Enter"]],
  ["Ctrl++", "linux", ["Ctrl", "+"]],
  ["Ctrl+Shift+F", "linux", ["Ctrl", "Shift", "F"]],
  ["⌫", "linux", ["⌫"]],
])("%s on %s has the keys %j", (combination, platform, expected) => {
  expect(keyCaps(combination, platform).map(({ text }) => text)).toEqual(expected);
});

test("modifiers have a name to be read aloud", () => {
  expect(keyCaps("⌥K", "linux")).toEqual([{ text: "Alt", modifier: "option" }, { text: "K" }]);
});
