/*
 * Checks how typed settings text is parsed, with tables that pair a preference and its raw input
 * with the expected value or message. The messages are compared in English and carry the schema's
 * limits, so changing either affects these rows.
 */
import { expect, test } from "vitest";
import type { PreferenceKey } from "../../shared/settings/preferences.ts";
import { readNumber, readText } from "./read-field.ts";

// "1,000" is read as "1.000", hence 1, while "1,000.5" becomes "1.000.5", which is no number.
test.each<[PreferenceKey, string, unknown]>([
  ["lowBalanceUsd", " 1,5 ", { value: 1.5 }],
  ["lowBalanceUsd", "1,000", { value: 1 }],
  ["lowBalanceUsd", "1,000.5", { error: "Enter a number." }],
  ["lowBalanceUsd", "", { error: "Enter a number." }],
  ["maxRaceModels", "2.0", { value: 2 }],
  ["maxRaceModels", "2.5", { error: "Enter a whole number." }],
  ["budgetWarnPercent", "100", { error: "Must be between 0 and 99." }],
  ["dailyLimitUsd", "0", { error: "Must be between 0.01 and 100000." }],
])("for %s %j is %j", (key, typed, expected) => {
  expect(readNumber(key, typed)).toEqual(expected);
});

// Thirty equal lines pass because repeats are dropped before counting.
test.each<[PreferenceKey, string, unknown]>([
  ["excludedFolders", " b \n\na\r\nb", { value: ["b", "a"] }],
  ["quickPrompts", "a\n".repeat(30), { value: ["a"] }],
  [
    "quickPrompts",
    Array.from({ length: 21 }, (_, index) => `${index}\n\n`).join(""),
    { error: "Up to 20 lines, 500 characters per line." },
  ],
  ["customInstructions", " as typed\n", { value: " as typed\n" }],
  ["customInstructions", "x".repeat(6001), { error: "Maximum 6000 characters (6001)." }],
])("the text for %s is read", (key, typed, expected) => {
  expect(readText(key, typed)).toEqual(expected);
});
