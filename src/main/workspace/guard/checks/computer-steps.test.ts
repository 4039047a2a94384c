/*
 * Checks when a step that was judged by one name must be judged again once its real name is known,
 * for the labels of clicks as well as for menu paths.
 */
import { expect, test } from "vitest";
import { hasUnjudgedWords } from "./computer-steps.ts";

test.each([
  ["click", undefined, "Buy now", true],
  ["click", undefined, "Move to Trash", true],
  ["click", undefined, "Save", false],
  ["click", "Delete", "Buy now", true],
  ["menu", "Del", "Delete", true],
  ["menu", "Send", "Send and Close", true],
  ["menu", "Empty", "Empty Trash", true],
  ["menu", "close", "Close Window", false],
  ["menu", "Sav", "Save As…", false],
])("%s, judged as %j and really %j, must be judged again: %s", (action, judged, real, expected) => {
  // In a click, an undefined name stands for a step without a label.
  const step = (name?: string) =>
    action === "menu" ? { action, path: ["File", name] } : { action, label: name };
  expect(hasUnjudgedWords(step(judged), step(real))).toBe(expected);
});
