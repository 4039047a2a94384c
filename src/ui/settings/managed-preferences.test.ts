/*
 * Checks how an organisation's policy changes the default of a preference, whether a value counts
 * as default, and which preferences are locked. One policy with an open and a locked entry feeds
 * the first test, and the second narrows it further.
 */
import { expect, test } from "vitest";
import { emptyPolicy, policySummary } from "../../shared/settings/policy.ts";
import { defaultPreferences } from "../../shared/settings/preferences.ts";
import type { PublicSettings } from "../../shared/settings/public-settings.ts";
import { effectiveDefault, isAtDefault, isPrefLocked } from "./managed-preferences.ts";

const entry = <Value>(value: Value, locked: boolean) => ({ value, locked, source: "global" as const });
const policy = {
  ...emptyPolicy,
  settings: { maxRaceModels: entry(3, false), effort: entry("low" as const, true) },
};
const status = { fetchedAt: null, stale: false, device: false };
const managed = policySummary(policy, "1.0.0", status);
/**
 * The person's values are the built-in defaults, so maxRaceModels differs from the organisation's
 * 3 and isn't at its default.
 */
const settings = { ...defaultPreferences, managed } as unknown as PublicSettings;

test("the organisation's start value is the default, and its locks are known", () => {
  expect(effectiveDefault(settings, "maxRaceModels")).toBe(3);
  expect(isAtDefault(settings, "maxRaceModels")).toBe(false);
  expect(isAtDefault(settings, "quickPrompts")).toBe(true);
  expect([isPrefLocked(settings, "effort"), isPrefLocked(settings, "maxRaceModels")]).toEqual([true, false]);
});

test("what the organisation forbids is no default", () => {
  // With two modes and no models allowed, the mode must come out as "ask" and the model as null.
  const strict = policySummary(
    { ...policy, allowedModes: ["ask", "plan"], allowedModels: [] },
    "1.0.0",
    status,
  );
  expect(effectiveDefault({ ...settings, managed: strict }, "mode")).toBe("ask");
  expect(effectiveDefault({ ...settings, managed: strict }, "computerModel")).toBeNull();
});
