/*
 * Checks the way of a policy from raw JSON to the one that applies. The first tests read an
 * administrator's document and a stored policy, the later ones merge a device document into the
 * organisation's policy. Most merge tests build the device side by hand, since mergeDevicePolicy
 * takes a document that has been validated already.
 */
import { expect, test } from "vitest";
import { emptyPolicy, type ManagedPolicy } from "./policy.ts";
import { loadStoredPolicy, mergeDevicePolicy, validatePolicyDocument } from "./policy-document.ts";

/**
 * Fills the fields a test doesn't name from emptyPolicy, so each test shows only what matters to
 * it.
 */
const organisation = (fields: Partial<ManagedPolicy>): ManagedPolicy => ({ ...emptyPolicy, ...fields });

// Each field breaks another rule. A "locked" that is not true and an unknown "level" fall back
// without an issue.
test("a document keeps its valid fields and says what is wrong with the others", () => {
  const { doc, issues } = validatePolicyDocument({
    settings: {
      auditLog: { value: true },
      effort: { value: "low", locked: "yes", rollout: 50 },
      mode: { value: "everything" },
      maxRaceModels: { value: 2.5 },
      defaultModel: { value: " " },
      voiceInput: { value: false, rollout: 0 },
      theme: { value: "dark" },
      telemetry: 1,
    },
    allowedModes: ["ask", "sometimes"],
    allowedModels: null,
    blockedCommands: [...Array(250).keys()].map((index) => ` command ${index} `),
    orgRules: 5,
    announcement: { text: " Hello ", url: "http://example.org", until: "soon", level: "loud" },
    killSwitch: { enabled: "yes" },
    minVersion: { version: "2.0.0-beta.1" },
  });
  // The order counts: it follows the readers, not the input, so the list "blockedCommands" comes
  // last although it stands before "orgRules".
  expect(issues).toEqual([
    { path: "settings.mode.value", code: "unknown_value" },
    { path: "settings.maxRaceModels.value", code: "out_of_range" },
    { path: "settings.defaultModel.value", code: "invalid_type" },
    { path: "settings.voiceInput.rollout", code: "out_of_range" },
    { path: "settings.theme", code: "unknown_key" },
    { path: "settings.telemetry", code: "unknown_key" },
    { path: "allowedModes", code: "unknown_value" },
    { path: "orgRules", code: "invalid_type" },
    { path: "announcement.url", code: "invalid_type" },
    { path: "announcement.until", code: "invalid_type" },
    { path: "killSwitch", code: "invalid_type" },
    { path: "minVersion", code: "invalid_type" },
    { path: "blockedCommands", code: "too_long" },
  ]);
  // "voiceInput" is gone although its value was valid, because a rollout of 0 drops the whole
  // entry. Of 250 commands 200 stay, trimmed.
  expect(doc).toEqual({
    settings: {
      auditLog: { value: true, locked: false },
      effort: { value: "low", locked: false, rollout: 50 },
    },
    allowedModes: ["ask"],
    allowedModels: null,
    blockedCommands: expect.objectContaining({ length: 200, 0: "command 0" }),
    announcement: { id: expect.stringMatching(/^a[0-9a-f]{8}$/), level: "info", text: "Hello" },
  });
  // An array is no document; the empty path stands for the whole of it.
  expect(validatePolicyDocument([]).issues).toEqual([{ path: "", code: "invalid_type" }]);
});

// Loading reports nothing: the invalid "mode" just vanishes, and a kill switch that is off becomes
// null in spite of its message.
test("a stored policy is read back complete, and a policy of another kind not at all", () => {
  const policy = loadStoredPolicy({
    schema: 1,
    revision: "r".repeat(40),
    settings: { effort: { value: "low", locked: true, source: "plan" }, mode: { value: "no" } },
    killSwitch: { enabled: false, message: "later" },
    minVersion: { version: " v1.2 " },
  });
  expect(policy).toEqual({
    ...emptyPolicy,
    revision: "r".repeat(32),
    settings: { effort: { value: "low", locked: true, source: "plan" } },
    minVersion: { version: "v1.2" },
  });
  expect(loadStoredPolicy({ schema: 2 })).toBeNull();
});

// "locked: false" in the file must not survive the merge.
test("what the file on the machine sets is locked, whatever it says", () => {
  const device = validatePolicyDocument({ settings: { auditLog: { value: true, locked: false } } }).doc;
  const merged = mergeDevicePolicy(organisation({ revision: "from gateway" }), device);
  expect(merged.settings.auditLog).toEqual({ value: true, locked: true, source: "device" });
  // The merge derives a new revision from the result; without a device document the old one stays.
  expect(merged.revision).toMatch(/^[0-9a-f]{8}$/);
  expect(mergeDevicePolicy(organisation({ revision: "from gateway" }), null).revision).toBe("from gateway");
});

// An empty list in the file means no restriction, and lists with nothing in common leave the
// file's own.
test.each([
  { name: "both", organisation: ["a", "b", "c"], device: ["c", "d"], expected: ["c"] },
  { name: "nothing in common", organisation: ["a", "b"], device: ["d"], expected: ["d"] },
  { name: "all allowed so far", organisation: null, device: ["d"], expected: ["d"] },
  { name: "no list in the file", organisation: ["a"], device: [], expected: ["a"] },
])("allowed models narrow down: $name", ({ organisation: allowedModels, device, expected }) => {
  const merged = mergeDevicePolicy(organisation({ allowedModels }), { allowedModels: device });
  expect(merged.allowedModels).toEqual(expected);
});

// As text "1.9.5" would sort after "1.10.0", so this fails if versions are compared as strings.
// "rm" is in both lists and must appear once.
test("the stricter minimum version and both rule texts hold", () => {
  const own = organisation({
    minVersion: { version: "1.10.0" },
    orgRules: "Be kind.",
    blockedCommands: ["rm"],
  });
  const device = { minVersion: { version: "1.9.5" }, orgRules: " Be brief. ", blockedCommands: ["dd", "rm"] };
  expect(mergeDevicePolicy(own, device)).toMatchObject({
    minVersion: { version: "1.10.0" },
    orgRules: "Be kind.\n\nBe brief.",
    blockedCommands: ["rm", "dd"],
  });
});
