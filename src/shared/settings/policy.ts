/*
 * Combines an organisation's policy with a person's preferences and answers what is locked,
 * refused or blocked. `applyPolicyToPrefs` yields the effective preferences: settings first, then
 * added list entries, then `limitToAllowed`. `dropLockedPrefs` filters a change before it is kept,
 * `policyViolation` judges a single request, and `policySummary` gathers the state for the
 * interface. The functions return new objects or parts of their input and leave the policy
 * unchanged.
 */
import { isRecord } from "../is-record.ts";
import { compareAppVersions } from "./app-version.ts";
import { type PolicySettingKey, policySettingKeys, policyValueTakesEffect } from "./policy-settings.ts";
import { type AgentMode, agentModes, type Preferences, validatePreference } from "./preferences.ts";

/**
 * What an organisation decides for its people. It comes from the gateway for the signed-in account and
 * from a file that an administrator installs on the machine; the file can only make it stricter.
 */
export interface ManagedPolicy {
  readonly schema: 1;
  /** Identity of the content; "none" without any. */
  readonly revision: string;
  /**
   * A missing key means that the policy has no say on that preference.
   */
  readonly settings: { readonly [Key in PolicySettingKey]?: PolicySettingEntry };
  /** Null: all. */
  readonly allowedModels: readonly string[] | null;
  /**
   * Null: all. A list without "full" also locks full access, through `forbidsFullAccess`.
   */
  readonly allowedModes: readonly AgentMode[] | null;
  readonly blockedCommands: readonly string[];
  readonly browserBlockedSites: readonly string[];
  readonly orvaneIgnorePatterns: readonly string[];
  /** Added to every prompt. */
  readonly orgRules: string;
  readonly announcement: PolicyAnnouncement | null;
  /**
   * `enabled` can only be true, so the presence of the object is the switch and `policyBlock`
   * tests nothing else.
   */
  readonly killSwitch: { readonly enabled: true; readonly message?: string } | null;
  readonly minVersion: { readonly version: string; readonly message?: string } | null;
}

export interface PolicySettingEntry {
  /**
   * The type allows a value of one preference under the key of another, which is why
   * `applyPolicyToPrefs` validates it against its key.
   */
  readonly value: Preferences[PolicySettingKey];
  /** The person can't change it. Otherwise it is a default that yields to the person's own choice. */
  readonly locked: boolean;
  readonly source: PolicySource;
}

export const policySources = ["plan", "user", "device", "global"] as const;
type PolicySource = (typeof policySources)[number];

export interface PolicyAnnouncement {
  readonly id: string;
  readonly level: "info" | "warning";
  readonly text: string;
  readonly url?: string;
  /**
   * Absent: no end. Text that `Date.parse` can't read gives NaN, which is never below the current
   * time, so the announcement stays.
   */
  readonly until?: string;
}

/** Why no new work may start. */
export type PolicyBlock =
  | { readonly kind: "stopped"; readonly message?: string }
  | { readonly kind: "update"; readonly version: string; readonly message?: string };

/** The lists to which a policy adds its own entries. */
export const unionedListPreferences = [
  "blockedCommands",
  "browserBlockedSites",
  "orvaneIgnorePatterns",
] as const;
type UnionedListPreference = (typeof unionedListPreferences)[number];

/** What the interface learns of the policy. */
export interface PolicySummary extends PolicyStatus {
  readonly revision: string;
  /**
   * Holds who set the lock, not the locked value; `defaults` holds values.
   */
  readonly locked: { readonly [Key in PolicySettingKey]?: PolicySource };
  readonly defaults: { readonly [Key in PolicySettingKey]?: Preferences[Key] };
  readonly allowedModels: readonly string[] | null;
  readonly allowedModes: readonly AgentMode[] | null;
  /**
   * Only the policy's own entries, before they are joined with the person's.
   */
  readonly added: Readonly<Record<UnionedListPreference, readonly string[]>>;
  readonly orgRules: string;
  readonly announcement: PolicyAnnouncement | null;
  readonly block: PolicyBlock | null;
}

export interface PolicyStatus {
  readonly fetchedAt: number | null;
  /** The last attempt to fetch the policy failed. */
  readonly stale: boolean;
  /** A policy file on this machine is in force. */
  readonly device: boolean;
}

/**
 * The neutral value of each field. `policyRevision` compares against it to recognise a policy
 * without content, so a new field needs its neutral value here too.
 */
export const emptyPolicy: ManagedPolicy = {
  schema: 1,
  revision: "none",
  settings: {},
  allowedModels: null,
  allowedModes: null,
  blockedCommands: [],
  browserBlockedSites: [],
  orvaneIgnorePatterns: [],
  orgRules: "",
  announcement: null,
  killSwitch: null,
  minVersion: null,
};

export function activeAnnouncement(policy: ManagedPolicy, now = Date.now()): PolicyAnnouncement | null {
  // Without an announcement `until` is undefined as well, and the null in the policy is returned.
  const until = policy.announcement?.until;
  return until !== undefined && Date.parse(until) < now ? null : policy.announcement;
}

export function policyBlock(policy: ManagedPolicy, runningVersion: string): PolicyBlock | null {
  // The kill switch comes first because an update wouldn't lift it.
  if (policy.killSwitch) return { kind: "stopped", ...messageOf(policy.killSwitch) };
  const required = policy.minVersion;
  // Zero or less means that the running version is new enough: a required "2.0" blocks "1.9.9" but
  // not "2.0.0".
  if (!required || compareAppVersions(required.version, runningVersion) <= 0) return null;
  return { kind: "update", version: required.version, ...messageOf(required) };
}

/**
 * Leaves the key out when there is no message, instead of carrying an undefined one.
 */
const messageOf = ({ message }: { readonly message?: string }) => (message === undefined ? {} : { message });

export function policySummary(
  policy: ManagedPolicy,
  runningVersion: string,
  status: PolicyStatus,
): PolicySummary {
  // Returning an empty array for a missing entry removes the key, and the rest keep the order of
  // `policySettingKeys`.
  const entries = policySettingKeys.flatMap((key) => {
    const entry = policy.settings[key];
    return entry ? [{ key, ...entry }] : [];
  });
  const locked = entries.filter((entry) => entry.locked).map((entry) => [entry.key, entry.source]);
  const defaults = entries.filter((entry) => !entry.locked).map((entry) => [entry.key, entry.value]);
  // The ban on full mode is reported as a lock with the source "global"; a locked entry under the
  // same key is spread later and replaces that source. `allowedModes` is put in the order of
  // `agentModes`, which also drops duplicates.
  return {
    revision: policy.revision,
    locked: {
      ...(forbidsFullAccess(policy) && { fullAccessLocked: "global" }),
      ...Object.fromEntries(locked),
    },
    defaults: Object.fromEntries(defaults),
    allowedModels: policy.allowedModels,
    allowedModes: policy.allowedModes && agentModes.filter((mode) => policy.allowedModes?.includes(mode)),
    added: {
      blockedCommands: policy.blockedCommands,
      browserBlockedSites: policy.browserBlockedSites,
      orvaneIgnorePatterns: policy.orvaneIgnorePatterns,
    },
    orgRules: policy.orgRules,
    announcement: activeAnnouncement(policy),
    block: policyBlock(policy, runningVersion),
    fetchedAt: status.fetchedAt,
    stale: status.stale,
    device: status.device,
  };
}

/**
 * Shared by the summary, `limitToAllowed` and `dropLockedPrefs`, so that what is shown as locked
 * is also enforced and refused.
 */
const forbidsFullAccess = ({ allowedModes }: Pick<ManagedPolicy, "allowedModes">): boolean =>
  allowedModes !== null && !allowedModes.includes("full");

/** The preferences that every service reads. `changedByPerson` holds the keys whose defaults no longer apply. */
export function applyPolicyToPrefs(
  own: Preferences,
  policy: ManagedPolicy,
  changedByPerson: ReadonlySet<string>,
): Preferences {
  // A shallow copy, so that the assignments below don't reach `own`.
  const preferences: { -readonly [Key in keyof Preferences]: Preferences[Key] } = { ...own };
  for (const key of policySettingKeys) {
    const entry = policy.settings[key];
    // A locked entry goes on even if the person has chosen; an unlocked one yields.
    if (!entry || (!entry.locked && changedByPerson.has(key))) continue;
    const value = validatePreference(key, entry.value);
    // A valid value can still be skipped: a policy's "full" doesn't replace a person's "ask", even
    // when locked.
    if (value !== undefined && policyValueTakesEffect(key, value))
      Object.assign(preferences, { [key]: value });
  }
  for (const key of unionedListPreferences) preferences[key] = union(own[key], policy[key]);
  // Must come last, since an entry applied above may have set a mode that the allowed list
  // excludes.
  return limitToAllowed(preferences, policy);
}

/** Choices that the organisation doesn't allow give way to the nearest that it does. */
export function limitToAllowed(
  given: Preferences,
  { allowedModes, allowedModels }: Pick<ManagedPolicy, "allowedModes" | "allowedModels">,
): Preferences {
  const preferences: { -readonly [Key in keyof Preferences]: Preferences[Key] } = { ...given };
  // Only ever set to true; a lock that the person chose stays when the policy allows full mode.
  if (forbidsFullAccess({ allowedModes })) preferences.fullAccessLocked = true;
  // An empty list offers nothing to change to, so the mode stays, while `policyViolation` still
  // refuses it.
  if (allowedModes?.length && !allowedModes.includes(preferences.mode)) {
    // "ask" is tested first because "plan" stands before it in `agentModes` and would otherwise
    // win.
    preferences.mode = allowedModes.includes("ask")
      ? "ask"
      : (agentModes.find((mode) => allowedModes.includes(mode)) ?? preferences.mode);
  }
  if (allowedModels) {
    const allowed = (model: string | null) =>
      model !== null && allowedModels.includes(model) ? model : null;
    // Null already means the first model of the list and is left alone.
    if (preferences.defaultModel !== null) {
      preferences.defaultModel = allowed(preferences.defaultModel) ?? allowedModels[0] ?? null;
    }
    // These become null when not allowed, rather than moving to another model as the default does.
    preferences.computerModel = allowed(preferences.computerModel);
    preferences.fallbackModel = allowed(preferences.fallbackModel);
    preferences.reviewModel = allowed(preferences.reviewModel);
  }
  return preferences;
}

/** A change without what the person can't change. */
export function dropLockedPrefs(change: Partial<Preferences>, policy: ManagedPolicy): Partial<Preferences> {
  // `fullAccessLocked` can be locked without an entry of its own, when the allowed modes leave out
  // "full".
  const isLocked = (key: string) =>
    policy.settings[key as PolicySettingKey]?.locked ||
    (key === "fullAccessLocked" && forbidsFullAccess(policy));
  return Object.fromEntries(Object.entries(change).filter(([key]) => !isLocked(key)));
}

export type PolicyViolation =
  { readonly kind: "model"; readonly model: string } | { readonly kind: "mode"; readonly mode: AgentMode };

export function policyViolation(
  policy: ManagedPolicy,
  request: { readonly modelIds?: readonly (string | null | undefined)[]; readonly mode?: AgentMode },
): PolicyViolation | null {
  const { allowedModels, allowedModes } = policy;
  // Null, undefined and empty ids are skipped. The first model outside the list is reported,
  // before the mode is looked at.
  const model = allowedModels && request.modelIds?.find((id) => id && !allowedModels.includes(id));
  if (model) return { kind: "model", model };
  const { mode } = request;
  return mode && allowedModes && !allowedModes.includes(mode) ? { kind: "mode", mode } : null;
}

/**
 * The first list keeps its order and new entries follow: ["rm"] with ["dd", "rm"] gives ["rm",
 * "dd"]. With nothing to add, the first array itself is returned.
 */
export const union = (first: readonly string[], second: readonly string[]): readonly string[] =>
  second.length === 0 ? first : [...new Set([...first, ...second])];

/** Gives the policy the identity of its content, whatever the order in which its fields were written. */
export function policyRevision(policy: ManagedPolicy): ManagedPolicy {
  // The old revision is left out, so applying this twice gives the same result.
  const content = canonicalJson({ ...policy, revision: undefined });
  const isEmpty = content === canonicalJson({ ...emptyPolicy, revision: undefined });
  return { ...policy, revision: isEmpty ? "none" : fnv1aHex(content) };
}

/** Fields stand in alphabetical order, absent ones not at all. */
function canonicalJson(value: unknown): string {
  // Arrays keep their order, so reordering a list of models changes the revision.
  if (Array.isArray(value)) return `[${value.map(canonicalJson).join(",")}]`;
  if (!isRecord(value)) return JSON.stringify(value);
  const fields = Object.keys(value)
    .filter((key) => value[key] !== undefined)
    .sort()
    .map((key) => `${JSON.stringify(key)}:${canonicalJson(value[key])}`);
  return `{${fields.join(",")}}`;
}

/** FNV-1a over the text's UTF-16 code units, as 8 hexadecimal digits. */
export function fnv1aHex(text: string): string {
  let hash = 0x811c9dc5;
  for (let index = 0; index < text.length; index++) {
    // `Math.imul` keeps the low 32 bits exactly; an ordinary product can exceed what a number
    // holds precisely.
    hash = Math.imul(hash ^ text.charCodeAt(index), 0x01000193);
  }
  // The hash may be negative as a signed integer: -1 becomes "ffffffff". Padding keeps small
  // values at eight digits.
  return (hash >>> 0).toString(16).padStart(8, "0");
}
