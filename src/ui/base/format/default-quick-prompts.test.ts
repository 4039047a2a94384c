/*
 * Checks that only a list equal to the stored defaults, in the same order, is replaced by the
 * translated prompts; added, reordered or empty lists come back unchanged.
 */
import { expect, test } from "vitest";
import { defaultPreferences } from "../../../shared/settings/preferences.ts";
import { defaultQuickPrompts, quickPromptsForDisplay } from "./default-quick-prompts.ts";

const stored = defaultPreferences.quickPrompts;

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
