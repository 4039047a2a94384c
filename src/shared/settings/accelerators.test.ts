import { expect, test } from "vitest";
import {
  acceleratorFromEvent,
  formatAccelerator,
  type KeyPress,
  matchesShortcut,
  normalizeAccelerator,
} from "./accelerators.ts";

test.each([
  ["⌘⇧k", "CmdOrCtrl+Shift+K"],
  ["⇧⌘K", "CmdOrCtrl+Shift+K"],
  ["Command + Shift + K", "CmdOrCtrl+Shift+K"],
  ["Shift+Meta+K", "CmdOrCtrl+Shift+K"],
  ["Option+Command+P", "CmdOrCtrl+Alt+P"],
  ["ctrl+arrowleft", "Ctrl+Left"],
  ["CmdOrCtrl++", "CmdOrCtrl+Plus"],
  ["⌘+", "CmdOrCtrl+Plus"],
  ["F13", "F13"],
  ["Shift+f5", "Shift+F5"],
  ["Shift+A", undefined],
  ["A", undefined],
  ["+", undefined],
  ["Ctrl+A+B", undefined],
  ["Ctrl+", undefined],
  ["Ctrl+del", undefined],
  ["F25", undefined],
  [`Ctrl+${" ".repeat(60)}A`, undefined],
  [5, undefined],
])("%j is stored as %s", (value, expected) => {
  expect(normalizeAccelerator(value)).toBe(expected);
});

const press = (keys: string, key: string, code = ""): KeyPress => ({
  key,
  code,
  metaKey: keys.includes("meta"),
  ctrlKey: keys.includes("ctrl"),
  altKey: keys.includes("alt"),
  shiftKey: keys.includes("shift"),
});

test.each<[KeyPress, NodeJS.Platform, string | undefined]>([
  [press("meta shift", "P", "KeyP"), "darwin", "CmdOrCtrl+Shift+P"],
  [press("ctrl", "Tab", "Tab"), "darwin", "Ctrl+Tab"],
  [press("ctrl", "Tab", "Tab"), "linux", "CmdOrCtrl+Tab"],
  [press("ctrl", "ф", "KeyA"), "linux", "CmdOrCtrl+A"],
  [press("ctrl", "'", "KeyW"), "linux", "CmdOrCtrl+W"],
  [press("ctrl", "a", "KeyQ"), "linux", "CmdOrCtrl+A"],
  [press("ctrl alt", "a", "KeyQ"), "linux", "CmdOrCtrl+Alt+A"],
  [press("ctrl shift", "Z", "KeyY"), "linux", "CmdOrCtrl+Shift+Z"],
  [press("ctrl", ",", "KeyM"), "linux", "CmdOrCtrl+,"],
  [press("ctrl", "-", "Slash"), "linux", "CmdOrCtrl+-"],
  [press("ctrl", "&", "Digit1"), "linux", "CmdOrCtrl+1"],
  [press("ctrl shift", "/", "Digit7"), "linux", "CmdOrCtrl+Shift+7"],
  [press("alt", "å", "KeyA"), "darwin", "Alt+A"],
  [press("", "F5", "F5"), "linux", "F5"],
  [press("ctrl", "ArrowLeft"), "linux", "CmdOrCtrl+Left"],
  [press("shift", "A", "KeyA"), "linux", undefined],
  [press("ctrl", "Control", "ControlLeft"), "linux", undefined],
  [press("meta", "k", "KeyK"), "linux", undefined],
])("a press of %j on %s reads %s", (event, platform, expected) => {
  expect(acceleratorFromEvent(event, platform)).toBe(expected);
});

test.each<[string, KeyPress, NodeJS.Platform, boolean]>([
  ["CmdOrCtrl+K", press("ctrl", "k", "KeyK"), "linux", true],
  ["Ctrl+K", press("ctrl", "k", "KeyK"), "linux", true],
  ["CmdOrCtrl+K", press("ctrl", "k", "KeyK"), "darwin", false],
  ["CmdOrCtrl+Plus", press("meta", "=", "Equal"), "darwin", true],
  ["CmdOrCtrl+Plus", press("meta shift", "+", "Equal"), "darwin", false],
  ["", press("ctrl", "k", "KeyK"), "linux", false],
])("%j is run by %j on %s: %s", (accelerator, event, platform, expected) => {
  expect(matchesShortcut(event, accelerator, platform)).toBe(expected);
});

test.each([
  ["CmdOrCtrl+Shift+F", "⌘⇧F", "Ctrl+Shift+F"],
  ["Ctrl+Alt+Left", "⌃⌥←", "Ctrl+Alt+←"],
  ["CmdOrCtrl+Plus", "⌘+", "Ctrl++"],
  ["", "", ""],
  ["no keys", "no keys", "no keys"],
])("%j is shown as %j on macOS and %j elsewhere", (accelerator, mac, other) => {
  expect(formatAccelerator(accelerator, "darwin")).toBe(mac);
  expect(formatAccelerator(accelerator, "linux")).toBe(other);
});
