/*
 * Turns unknown values into policies and combines them. validatePolicyDocument keeps the valid
 * fields of an administrator's document and gathers issues; loadStoredPolicy reads a complete
 * policy through the same readers, but takes its settings apart and drops the issues.
 * mergeDevicePolicy then lays a validated document over the organisation's policy and checks no
 * values itself. The readers share one report callback, and return undefined for a field that is
 * to be left out, while null is content of its own.
 */
import { isRecord } from "../is-record.ts";
import { compareAppVersions, isAppVersion } from "./app-version.ts";
import {
  emptyPolicy,
  fnv1aHex,
  type ManagedPolicy,
  type PolicyAnnouncement,
  type PolicySettingEntry,
  policyRevision,
  policySources,
  union,
  unionedListPreferences,
} from "./policy.ts";
import {
  checkPolicySetting,
  isPolicySettingKey,
  type PolicyIssueCode,
  type PolicySettingKey,
} from "./policy-settings.ts";
import { type AgentMode, agentModes } from "./preferences.ts";

/**
 * Content beyond these limits is cut, not refused. Lists, rules and the announcement's text also
 * get an issue; messages, ids and revisions are shortened silently.
 */
const maxListItems = 200;
const maxListItemLength = 300;
const maxRulesLength = 6000;
const maxMessageLength = 500;
const maxAnnouncementIdLength = 64;
const maxRevisionLength = 32;

/** A policy as an administrator writes it. Only the fields that were given, and valid, are there. */
export interface PolicyDocument {
  readonly settings?: { readonly [Key in PolicySettingKey]?: PolicyDocumentSetting };
  /**
   * In mergeDevicePolicy null, an empty list and an absent one have the same effect: the
   * organisation's list stays.
   */
  readonly allowedModels?: readonly string[] | null;
  readonly allowedModes?: readonly AgentMode[] | null;
  readonly blockedCommands?: readonly string[];
  readonly browserBlockedSites?: readonly string[];
  readonly orvaneIgnorePatterns?: readonly string[];
  readonly orgRules?: string;
  readonly announcement?: PolicyAnnouncement | null;
  readonly killSwitch?: { readonly enabled: boolean; readonly message?: string } | null;
  readonly minVersion?: ManagedPolicy["minVersion"];
}

interface PolicyDocumentSetting {
  readonly value: PolicySettingEntry["value"];
  readonly locked: boolean;
  /** Percent of the installations that the entry is meant for. Kept, and without effect here. */
  readonly rollout?: number;
}

export interface PolicyIssue {
  /** Dotted; empty for the whole document. */
  readonly path: string;
  readonly code: PolicyIssueCode;
}

type Report = (path: string, code: PolicyIssueCode) => void;

/** Reads a document field by field, so that one mistake in it never switches off the rest. */
export function validatePolicyDocument(value: unknown): {
  readonly doc: PolicyDocument;
  readonly issues: readonly PolicyIssue[];
} {
  const issues: PolicyIssue[] = [];
  const report: Report = (path, code) => issues.push({ path, code });
  if (!isRecord(value)) {
    report("", "invalid_type");
    return { doc: {}, issues };
  }
  // The loop below walks this object, so issues come in this order whatever the order in the
  // document. Top-level fields without a reader are ignored.
  const readers = {
    settings: readSettings,
    allowedModels: (models: unknown) =>
      models === null ? null : (readList("allowedModels", models, report) ?? null),
    allowedModes: readAllowedModes,
    orgRules: readRules,
    announcement: nullOr(readAnnouncement),
    killSwitch: nullOr(readKillSwitch),
    minVersion: nullOr(readMinVersion),
  };
  const doc: Record<string, unknown> = {};
  for (const [field, read] of Object.entries(readers)) {
    // An absent field is not read, otherwise it would be reported as invalid. The check after it
    // drops refused content but lets null through.
    const content = value[field] === undefined ? undefined : read(value[field], report);
    if (content !== undefined) doc[field] = content;
  }
  for (const field of unionedListPreferences) {
    const entries = value[field] === undefined ? undefined : readList(field, value[field], report);
    if (entries) doc[field] = entries;
  }
  return { doc, issues };
}

/**
 * Passes an explicit null on as content, so that the wrapped reader doesn't report it. Undefined
 * from that reader still means refused.
 */
const nullOr =
  <Content>(read: (value: unknown, report: Report) => Content | undefined) =>
  (value: unknown, report: Report): Content | null | undefined =>
    value === null ? null : read(value, report);

/**
 * An entry is taken or dropped as a whole, and its first problem is the only one reported. The key
 * is checked first, so "telemetry: 1" is an unknown key and not a wrong type.
 */
function readSettings(value: unknown, report: Report): PolicyDocument["settings"] | undefined {
  if (!isRecord(value)) {
    report("settings", "invalid_type");
    return undefined;
  }
  const settings: { [Key in PolicySettingKey]?: PolicyDocumentSetting } = {};
  for (const [key, entry] of Object.entries(value)) {
    const path = `settings.${key}`;
    if (!isPolicySettingKey(key)) {
      report(path, "unknown_key");
      continue;
    }
    if (!isRecord(entry)) {
      report(path, "invalid_type");
      continue;
    }
    const checked = checkPolicySetting(key, entry.value);
    if (!checked.ok) {
      report(`${path}.value`, checked.code);
      continue;
    }
    const { rollout } = entry;
    // A bad rollout drops the entry even when its value is valid: leaving out just the rollout
    // would turn a limited entry into one for everybody.
    if (rollout !== undefined && !isPercent(rollout)) {
      report(`${path}.rollout`, "out_of_range");
      continue;
    }
    // Only a literal true locks; "yes" counts as false. A rollout of 100 is valid but not kept, so
    // the entry looks like one without a rollout.
    settings[key] = {
      value: checked.value,
      locked: entry.locked === true,
      ...(rollout !== undefined && rollout < 100 && { rollout }),
    };
  }
  return settings;
}

/**
 * Number.isInteger is false for anything but a number, so the casts after it hold.
 */
const isPercent = (value: unknown): value is number =>
  Number.isInteger(value) && (value as number) >= 1 && (value as number) <= 100;

/**
 * Entries that are not strings are skipped without an issue. Trimming and removing blanks and
 * duplicates come before counting, so they don't use up the 200 places.
 */
function readList(path: string, value: unknown, report: Report): readonly string[] | undefined {
  if (!Array.isArray(value)) {
    report(path, "invalid_type");
    return undefined;
  }
  const texts = value.filter((entry) => typeof entry === "string").map((entry) => entry.trim());
  const entries = [...new Set(texts.filter((entry) => entry !== ""))];
  if (entries.length <= maxListItems && entries.every((entry) => entry.length <= maxListItemLength))
    return entries;
  // One issue covers both limits: too many entries, and entries that are too long.
  report(path, "too_long");
  return entries.slice(0, maxListItems).map((entry) => entry.slice(0, maxListItemLength));
}

/**
 * Null passes as it is. Unknown modes are left out with one issue for all of them: ["ask",
 * "sometimes"] gives ["ask"].
 */
function readAllowedModes(value: unknown, report: Report): readonly AgentMode[] | null | undefined {
  if (value === null) return null;
  const entries = readList("allowedModes", value, report);
  if (!entries) return undefined;
  const modes = entries.filter((entry): entry is AgentMode =>
    (agentModes as readonly string[]).includes(entry),
  );
  if (modes.length < entries.length) report("allowedModes", "unknown_value");
  if (modes.length > 0) return modes;
  // With no known mode left the field is dropped, because an empty list would not say which modes
  // are allowed. ["sometimes"] gets two issues, an empty list this one alone.
  report("allowedModes", "out_of_range");
  return undefined;
}

/**
 * Surrounding blanks stay here and count towards the limit; mergeDevicePolicy trims the device's
 * text before joining.
 */
function readRules(value: unknown, report: Report): string | undefined {
  if (typeof value !== "string") {
    report("orgRules", "invalid_type");
    return undefined;
  }
  if (value.length > maxRulesLength) report("orgRules", "too_long");
  return value.slice(0, maxRulesLength);
}

/**
 * Only the text is required. A wrong address or date costs just that field.
 */
function readAnnouncement(value: unknown, report: Report): PolicyAnnouncement | undefined {
  if (!isRecord(value) || !isFilled(value.text)) {
    report("announcement", "invalid_type");
    return undefined;
  }
  if (value.text.length > maxMessageLength) report("announcement.text", "too_long");
  const text = value.text.slice(0, maxMessageLength);
  // Returns an object to spread, so that an absent field has no key at all. Null and blank text
  // count as absent and make no issue.
  const optional = (field: "url" | "until", isValid: (content: string) => boolean) => {
    const content = value[field];
    if (content === undefined || content === null || (typeof content === "string" && !isFilled(content)))
      return {};
    if (typeof content === "string" && isValid(content)) return { [field]: content };
    report(`announcement.${field}`, "invalid_type");
    return {};
  };
  // Without an id of its own the announcement gets one from its text, so the same text has the
  // same id each time it is read.
  return {
    id: isFilled(value.id) ? value.id.slice(0, maxAnnouncementIdLength) : `a${fnv1aHex(text)}`,
    level: value.level === "warning" ? "warning" : "info",
    text: text.trim(),
    ...optional("url", (url) => /^https:\/\/\S+$/i.test(url)),
    ...optional("until", (until) => !Number.isNaN(Date.parse(until))),
  };
}

/**
 * A switch with "enabled: false" is valid and kept here, but loadStoredPolicy turns it into null
 * and mergeDevicePolicy passes over it.
 */
function readKillSwitch(value: unknown, report: Report): PolicyDocument["killSwitch"] | undefined {
  if (isRecord(value) && typeof value.enabled === "boolean") {
    return { enabled: value.enabled, ...readMessage(value.message) };
  }
  report("killSwitch", "invalid_type");
  return undefined;
}

/**
 * The version is tested as written and trimmed afterwards: " v1.2 " becomes "v1.2", while
 * "2.0.0-beta.1" is refused.
 */
function readMinVersion(value: unknown, report: Report): PolicyDocument["minVersion"] | undefined {
  if (isRecord(value) && typeof value.version === "string" && isAppVersion(value.version)) {
    return { version: value.version.trim(), ...readMessage(value.message) };
  }
  report("minVersion", "invalid_type");
  return undefined;
}

const isFilled = (value: unknown): value is string => typeof value === "string" && value.trim() !== "";

const readMessage = (message: unknown) =>
  isFilled(message) ? { message: message.trim().slice(0, maxMessageLength) } : {};

/** A policy from the gateway or from the cache of an earlier start, or null when it is of another kind. */
export function loadStoredPolicy(value: unknown): ManagedPolicy | null {
  if (!isRecord(value) || value.schema !== 1) return null;
  // The settings are held back because readSettings knows no "source" and would lose it. The kill
  // switch is taken out because a managed policy has either one that is enabled or null.
  const { settings, killSwitch, ...rest } = validatePolicyDocument({ ...value, settings: undefined }).doc;
  return {
    ...emptyPolicy,
    ...rest,
    killSwitch: killSwitch?.enabled ? { ...killSwitch, enabled: true } : null,
    settings: isRecord(value.settings) ? loadStoredSettings(value.settings) : {},
    revision:
      typeof value.revision === "string" ? value.revision.slice(0, maxRevisionLength) : emptyPolicy.revision,
  };
}

/**
 * Unlike readSettings this keeps the source, with "global" for an unknown one, and skips invalid
 * entries without a word.
 */
function loadStoredSettings(stored: Record<string, unknown>): ManagedPolicy["settings"] {
  const settings: { [Key in PolicySettingKey]?: PolicySettingEntry } = {};
  for (const [key, entry] of Object.entries(stored)) {
    if (!isPolicySettingKey(key) || !isRecord(entry)) continue;
    const checked = checkPolicySetting(key, entry.value);
    if (!checked.ok) continue;
    const source = policySources.find((known) => known === entry.source) ?? "global";
    settings[key] = { value: checked.value, locked: entry.locked === true, source };
  }
  return settings;
}

/** The organisation's policy as the file on this machine tightens it. Everything that the file sets is locked. */
export function mergeDevicePolicy(
  organisation: ManagedPolicy,
  device: PolicyDocument | null | undefined,
): ManagedPolicy {
  // Returns the same object, with its revision unchanged.
  if (!device) return organisation;
  // The entry's own "locked" and "rollout" are left behind. Spread after the organisation's
  // settings, it replaces an entry of the same key entirely.
  const deviceSettings = Object.entries(device.settings ?? {}).map(([key, { value }]) => [
    key,
    { value, locked: true, source: "device" },
  ]);
  const { killSwitch, minVersion } = device;
  // Only a later version wins; with equal ones the organisation's stays, together with its
  // message.
  const isNewer =
    minVersion &&
    (!organisation.minVersion || compareAppVersions(minVersion.version, organisation.minVersion.version) > 0);
  // The revision copied from the organisation no longer fits the merged content, so policyRevision
  // has to come last, around the finished object.
  return policyRevision({
    ...organisation,
    settings: { ...organisation.settings, ...Object.fromEntries(deviceSettings) },
    allowedModels: narrow(organisation.allowedModels, device.allowedModels),
    allowedModes: narrow(organisation.allowedModes, device.allowedModes),
    blockedCommands: union(organisation.blockedCommands, device.blockedCommands ?? []),
    browserBlockedSites: union(organisation.browserBlockedSites, device.browserBlockedSites ?? []),
    orvaneIgnorePatterns: union(organisation.orvaneIgnorePatterns, device.orvaneIgnorePatterns ?? []),
    orgRules: [organisation.orgRules, device.orgRules?.trim()].filter(Boolean).join("\n\n"),
    announcement: device.announcement ?? organisation.announcement,
    killSwitch: killSwitch?.enabled ? { ...killSwitch, enabled: true } : organisation.killSwitch,
    minVersion: isNewer ? minVersion : organisation.minVersion,
  });
}

/**
 * Gives the entries that both lists allow, in the organisation's order: ["a", "b", "c"] with ["c",
 * "d"] gives ["c"].
 */
function narrow<Entry>(
  organisation: readonly Entry[] | null,
  device: readonly Entry[] | null | undefined,
): readonly Entry[] | null {
  if (!device?.length) return organisation;
  // A null list of the organisation sets no limit, so the device's list applies by itself. It also
  // applies when the two share nothing, so the result is never an empty list here.
  const both = organisation?.filter((entry) => device.includes(entry)) ?? [];
  return both.length > 0 ? both : device;
}
