import { expect, test } from "vitest";
import { defaultPreferences } from "../../../../shared/settings/preferences.ts";
import {
  defaultQuickPrompts,
  findDuplicates,
  maxQuickPrompts,
  promptsToSave,
  quickPromptsForDisplay,
} from "./quick-prompts.ts";

const stored = defaultPreferences.quickPrompts;
const full = Array.from({ length: maxQuickPrompts }, (_, index) => `Prompt ${index}`);

test.each([
  [stored, defaultQuickPrompts()],
  [
    [...stored, "Mine"],
    [...stored, "Mine"],
  ],
  [stored.toReversed(), stored.toReversed()],
  [[], []],
])("%j is shown as %j", (prompts, shown) => {
  expect(quickPromptsForDisplay(prompts)).toEqual(shown);
});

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
