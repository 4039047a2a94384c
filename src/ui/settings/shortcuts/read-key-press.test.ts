/*
 * Checks how single key presses are read on Linux; each press is laid over a base with all
 * modifiers released, so a case names only the keys that matter.
 */
import { expect, test } from "vitest";
import { readKeyPress } from "./read-key-press.ts";

const released = { metaKey: false, ctrlKey: false, altKey: false, shiftKey: false };
const keys = (accelerator: string) => ({ kind: "accelerator", accelerator });

// Shift does not count as a modifier here: with Backspace it still erases, and with a letter it is
// not enough.
test.each([
  [{ key: "Escape", ctrlKey: true }, { kind: "cancel" }],
  [{ key: "Backspace", shiftKey: true }, keys("")],
  [{ key: "Backspace", ctrlKey: true }, keys("CmdOrCtrl+Backspace")],
  [{ key: "F5" }, keys("F5")],
  [{ key: "A", shiftKey: true }, { kind: "modifier-missing" }],
  [{ key: "Shift", shiftKey: true }, { kind: "modifier-only" }],
])("the recorder reads %o as %o", (press, meaning) => {
  expect(readKeyPress({ ...released, ...press }, "linux")).toEqual(meaning);
});
