/*
 * Checks how rows and typed text become the saved list, and that duplicates are matched by exact
 * text.
 */
import { expect, test } from "vitest";
import { findDuplicates, maxQuickPrompts, promptsToSave } from "./quick-prompts.ts";

/**
 * Already at the limit, so typed text finds no room.
 */
const full = Array.from({ length: maxQuickPrompts }, (_, index) => `Prompt ${index}`);

test.each([
  [[" a ", "  ", "b"], "", ["a", "b"]],
  [["a"], " typed ", ["a", "typed"]],
  [full, "one too many", full],
])("%j with %j typed is saved as %j", (rows, typed, saved) => {
  expect(promptsToSave(rows, typed)).toEqual(saved);
});

test("prompts that differ in case are no duplicates", () => {
  expect([...findDuplicates(["a", "A", "b", "a"])]).toEqual(["a"]);
});
