/*
 * Pins down how a managed policy combines with a person's preferences, and when it stops work. The
 * policy cases spread a few fields over `emptyPolicy`, pass the result to the policy functions and
 * compare with literal values, so each expected outcome shows which side wins. The table at the
 * end fixes the version comparison on which `policyBlock` relies.
 */
import { expect, test } from "vitest";
import { compareAppVersions } from "./app-version.ts";
import {
  activeAnnouncement,
  applyPolicyToPrefs,
  dropLockedPrefs,
  emptyPolicy,
  type ManagedPolicy,
  policyBlock,
  policyRevision,
  policySummary,
  policyViolation,
} from "./policy.ts";
import { type AgentMode, defaultPreferences, type Preferences } from "./preferences.ts";

const withPolicy = (fields: Partial<ManagedPolicy>): ManagedPolicy => ({ ...emptyPolicy, ...fields });

/**
 * `changed` names the keys that the person has set. Left empty, an unlocked policy default wins
 * even over a value given in `own`.
 */
const apply = (own: Partial<Preferences>, policy: Partial<ManagedPolicy>, changed: readonly string[] = []) =>
  applyPolicyToPrefs({ ...defaultPreferences, ...own }, withPolicy(policy), new Set(changed));

test("a policy makes the application stricter and never looser", () => {
  // Three of these entries would loosen something: full mode against "ask", the audit log off,
  // browser tools on. Only `blockOutsideProject` tightens, so it alone changes the result.
  const settings: ManagedPolicy["settings"] = {
    mode: { value: "full", locked: true, source: "global" },
    auditLog: { value: false, locked: true, source: "global" },
    blockOutsideProject: { value: true, locked: true, source: "global" },
    browserTools: { value: true, locked: true, source: "global" },
  };
  const effective = apply({ mode: "ask", browserTools: false }, { settings });
  expect(effective).toMatchObject({
    mode: "ask",
    auditLog: true,
    blockOutsideProject: true,
    browserTools: false,
  });
  // `mode` is dropped although its value had no effect above: the lock comes from the entry, not
  // from whether its value was applied.
  const change = { mode: "full", theme: "dark" } as const;
  expect(dropLockedPrefs(change, withPolicy({ settings }))).toEqual({ theme: "dark" });
});

test("a default holds until the person chooses", () => {
  // The schema's default effort is "auto", so "high" can only come from the policy.
  const settings = { effort: { value: "high", locked: false, source: "user" } } as const;
  expect(apply({}, { settings }).effort).toBe("high");
  expect(apply({ effort: "low" }, { settings }, ["effort"]).effort).toBe("low");
  expect(policySummary(withPolicy({ settings }), "1.0.0", status)).toMatchObject({
    locked: {},
    defaults: { effort: "high" },
  });
});

/**
 * A test above reads this constant, which works because test callbacks run after the module has
 * been evaluated.
 */
const status = { fetchedAt: null, stale: false, device: false };

// Starting from "auto", "ask" is preferred where it is allowed. Without it the first allowed mode
// in the order of `agentModes` is taken, so ["edits", "plan"] gives "plan".
test.each<[readonly AgentMode[], AgentMode]>([
  [["ask", "plan"], "ask"],
  [["edits", "plan"], "plan"],
  [["auto"], "auto"],
  [["full", "auto"], "auto"],
])("with the modes %j allowed, smart approval becomes %s", (allowedModes, mode) => {
  const isFullLocked = !allowedModes.includes("full");
  expect(apply({ mode: "auto" }, { allowedModes })).toMatchObject({ mode, fullAccessLocked: isFullLocked });
  const summary = policySummary(withPolicy({ allowedModes }), "1.0.0", status);
  expect(summary.locked).toEqual(isFullLocked ? { fullAccessLocked: "global" } : {});
  expect(dropLockedPrefs({ fullAccessLocked: false }, withPolicy({ allowedModes }))).toEqual(
    isFullLocked ? {} : { fullAccessLocked: false },
  );
});

test("models outside the allowed ones are left, and the organisation's blocked entries added", () => {
  // "x" is not allowed: as the default model it becomes "a", the first allowed one, while as the
  // fallback it becomes null. `computerModel` is null because its schema default isn't in the list
  // either.
  const own = { defaultModel: "x", fallbackModel: "x", reviewModel: "b", blockedCommands: ["rm"] };
  const policy = { allowedModels: ["a", "b"], blockedCommands: ["dd", "rm"] };
  expect(apply(own, policy)).toMatchObject({
    defaultModel: "a",
    computerModel: null,
    fallbackModel: null,
    reviewModel: "b",
    blockedCommands: ["rm", "dd"],
  });
  // Null means no model was named and is skipped, and "b" is allowed, so "x" is reported.
  expect(policyViolation(withPolicy(policy), { modelIds: [null, "b", "x"] })).toEqual({
    kind: "model",
    model: "x",
  });
  expect(policyViolation(withPolicy({ allowedModes: ["ask"] }), { mode: "auto" })).toEqual({
    kind: "mode",
    mode: "auto",
  });
  expect(policyViolation(emptyPolicy, { modelIds: ["x"], mode: "full" })).toBeNull();
});

test("new work stops for the kill switch first, then for an old version", () => {
  const minVersion = { version: "2.0", message: "Please update." };
  expect(policyBlock(withPolicy({ minVersion }), "1.9.9")).toEqual({ kind: "update", ...minVersion });
  // A beta of the required version counts as that version and isn't blocked.
  expect(policyBlock(withPolicy({ minVersion }), "2.0.0-beta.1")).toBeNull();
  expect(policyBlock(withPolicy({ minVersion, killSwitch: { enabled: true } }), "1.0.0")).toEqual({
    kind: "stopped",
  });
});

test("an announcement ends with its date", () => {
  // A date without a time is parsed as midnight UTC, so the announcement ends as that day begins.
  const announcement = { id: "a", level: "info", text: "Hello", until: "2026-01-01" } as const;
  const policy = withPolicy({ announcement });
  expect(activeAnnouncement(policy, Date.parse("2025-12-31"))).toBe(announcement);
  expect(activeAnnouncement(policy, Date.parse("2026-01-02"))).toBeNull();
});

test("the revision follows the content, not the order of its fields", () => {
  // The two policies differ in `revision` and in field order, neither of which may reach the hash.
  const first = withPolicy({ revision: "old", killSwitch: { enabled: true, message: "Stop" } });
  const second = { ...first, revision: "other", killSwitch: { message: "Stop", enabled: true } as const };
  expect(policyRevision(first).revision).toMatch(/^[0-9a-f]{8}$/);
  expect(policyRevision(second).revision).toBe(policyRevision(first).revision);
  expect(policyRevision(withPolicy({ revision: "old" })).revision).toBe("none");
});

// Missing parts count as zero, parts compare as numbers (10 is above 9), and text without a
// version compares as equal.
test.each([
  ["1.2", "1.2.0", 0],
  ["1.10.0", "1.9.5", 1],
  ["v1.0.0", "1.0.1", -1],
  ["2.0.0-beta.1", "2.0.0", 0],
  ["latest", "1.0", 0],
])("version %s against %s: %d", (first, second, sign) => {
  expect(Math.sign(compareAppVersions(first, second))).toBe(sign);
});
