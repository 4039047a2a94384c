/*
 * Decides which preferences a policy may set, which values are valid for them and which of those
 * have an effect. One table is the source of the key type, the key list and the key test, so a new
 * entry there reaches all three. Validity comes from the preference's own schema in
 * checkPolicySetting; the effect is a separate question that policyValueTakesEffect answers from
 * the table.
 */
import {
  type PreferenceKey,
  type PreferenceSpec,
  type Preferences,
  preferenceSchema,
} from "./preferences.ts";

/**
 * Without "takesEffect" every value has an effect.
 */
interface PolicySettingSpec {
  readonly group: "features" | "security" | "models" | "limits";
  /** A policy may make the application stricter, never looser: other values have no effect. */
  readonly takesEffect?: (value: unknown) => boolean;
}

/**
 * Compares strictly, so null or the text "true" doesn't count as on.
 */
const onlyOn = (value: unknown): boolean => value === true;
const onlyOff = (value: unknown): boolean => value === false;

/** The preferences that an organisation may preset or lock. What they may hold is the preference's own rule. */
const policySettingSpecs = {
  voiceInput: { group: "features" },
  voiceSend: { group: "features" },
  computerControl: { group: "features", takesEffect: onlyOff },
  browserTools: { group: "features", takesEffect: onlyOff },
  allowSubagents: { group: "features", takesEffect: onlyOff },
  approvalReviewer: { group: "features", takesEffect: onlyOff },
  commitMessageSuggestion: { group: "features" },
  readClaudeSkills: { group: "features" },
  readCursorRules: { group: "features" },
  fullAccessLocked: { group: "security", takesEffect: onlyOn },
  blockOutsideProject: { group: "security", takesEffect: onlyOn },
  autoApproveSafeCommands: { group: "security", takesEffect: onlyOff },
  auditLog: { group: "security", takesEffect: onlyOn },
  approvalTimeoutMin: { group: "security" },
  mode: { group: "models", takesEffect: (value) => value !== "full" },
  defaultModel: { group: "models" },
  effort: { group: "models" },
  computerModel: { group: "models" },
  computerEffort: { group: "models" },
  fastComputerSteps: { group: "models" },
  defaultBudgetUsd: { group: "limits" },
  dailyLimitUsd: { group: "limits" },
  monthlyLimitUsd: { group: "limits" },
  maxRaceModels: { group: "limits" },
} as const satisfies { readonly [Key in PreferenceKey]?: PolicySettingSpec };

export type PolicySettingKey = keyof typeof policySettingSpecs;

/**
 * Object.keys returns plain strings; the cast holds because the table has just these keys.
 */
export const policySettingKeys = Object.keys(policySettingSpecs) as readonly PolicySettingKey[];

/**
 * Looks at own keys alone, so that a name such as "constructor" in a document is not taken for a
 * setting.
 */
export const isPolicySettingKey = (key: string): key is PolicySettingKey =>
  Object.hasOwn(policySettingSpecs, key);

/** False for a value that would loosen the person's own choice. */
export function policyValueTakesEffect(key: PolicySettingKey, value: unknown): boolean {
  // The wider type is needed because entries without "takesEffect" lack the property in the
  // table's literal type. For "auditLog" false gives false; "voiceInput" has no test and gives
  // true.
  const spec: PolicySettingSpec = policySettingSpecs[key];
  return spec.takesEffect?.(value) ?? true;
}

export type PolicyIssueCode = "invalid_type" | "unknown_key" | "unknown_value" | "out_of_range" | "too_long";

export type CheckedPolicySetting =
  | { readonly ok: true; readonly value: Preferences[PolicySettingKey] }
  | { readonly ok: false; readonly code: PolicyIssueCode };

/**
 * Says nothing about the effect: "auditLog: false" is valid here.
 */
export function checkPolicySetting(key: PolicySettingKey, value: unknown): CheckedPolicySetting {
  const spec: PreferenceSpec = preferenceSchema[key];
  // For other kinds null goes on to the switch and is refused there.
  const isNullable = spec.kind === "nullNum" || spec.kind === "nullText";
  if (value === null && isNullable) return { ok: true, value };
  switch (spec.kind) {
    case "bool":
      return typeof value === "boolean" ? { ok: true, value } : { ok: false, code: "invalid_type" };
    case "enum":
      return spec.values.some((choice) => choice === value)
        ? { ok: true, value: value as Preferences[PolicySettingKey] }
        : { ok: false, code: "unknown_value" };
    case "int":
    case "num":
    case "nullNum": {
      // NaN and the infinities count as a wrong type, not as out of range.
      if (typeof value !== "number" || !Number.isFinite(value)) return { ok: false, code: "invalid_type" };
      // A fraction for a whole number is out of range: 2.5 for "maxRaceModels". Both limits belong
      // to the range.
      const isWhole = spec.kind !== "int" || Number.isInteger(value);
      const isInRange = isWhole && value >= spec.min && value <= spec.max;
      return isInRange ? { ok: true, value } : { ok: false, code: "out_of_range" };
    }
    case "text":
    case "nullText":
      // The length is measured before trimming, so surrounding blanks count towards the limit.
      return typeof value === "string" && value.trim() !== "" && value.length <= spec.max
        ? { ok: true, value: value.trim() }
        : { ok: false, code: "invalid_type" };
    // A kind without a case above is refused, so a preference of such a kind needs one before a
    // policy can set it.
    default:
      return { ok: false, code: "invalid_type" };
  }
}
