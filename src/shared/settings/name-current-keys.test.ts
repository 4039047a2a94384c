/*
 * Checks nameCurrentKeys row by row, mainly with the labels of Linux.
 */
import { expect, test } from "vitest";
import { nameCurrentKeys } from "./name-current-keys.ts";

// The zoom row swaps two defaults: text that was just put in must not be replaced again, and "−"
// must match the hyphen.
test.each([
  ["Hide (Ctrl+J)", {}, "Hide (Ctrl+J)"],
  ["Hide (Ctrl+J)", { "toggle-terminal": "CmdOrCtrl+Alt+T" }, "Hide (Ctrl+Alt+T)"],
  ["Hide (Ctrl+J)", { "toggle-terminal": "" }, "Hide"],
  ["隠す（Ctrl+J）", { "toggle-terminal": "" }, "隠す"],
  ["Files (Ctrl+P quick open)", { "quick-open": "" }, "Files"],
  ["Only with Ctrl+S", { "save-file": "" }, "Only with Save file"],
  ["Ctrl+S로만", { "save-file": "F6" }, "F6로만"],
  ["Ctrl++ and Ctrl+−.", { "zoom-in": "CmdOrCtrl+-", "zoom-out": "CmdOrCtrl+Plus" }, "Ctrl+- and Ctrl++."],
  ["References (Shift+F12)", { "go-to-definition": "F6" }, "References (Shift+F12)"],
  ["Steer (Ctrl+Enter)", { "find-references": "" }, "Steer (Ctrl+Enter)"],
])("%s with %o reads %s", (text, overrides, expected) => {
  // The platform is fixed, since labels depend on it.
  expect(nameCurrentKeys(text, overrides, "linux")).toBe(expected);
});

test("on a Mac the symbols are replaced", () => {
  // Without an entry for "zoom-in", "⌘+" stays. "CmdOrCtrl" becomes ⌘, a plain "Ctrl" becomes ⌃.
  const overrides = { "command-palette": "CmdOrCtrl+Shift+K", "zoom-out": "Ctrl+-" };
  expect(nameCurrentKeys("⌘+, ⌘− (⌘K)", overrides, "darwin")).toBe("⌘+, ⌃- (⌘⇧K)");
});
