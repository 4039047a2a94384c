import { isRecord } from "../is-record.ts";
import { defaultIgnorePatterns } from "../projects/ignore-patterns.ts";
import { isLocalAgent } from "../system/local-agent-catalog.ts";
import { supportedLocales, systemLocaleChoice } from "../texts/locales.ts";
import {
  keepUsableShortcuts,
  type ShortcutCheck,
  type ShortcutOverrides,
  validateShortcutMap,
} from "./shortcuts.ts";
import { zoom } from "./zoom.ts";

/** What an agent may do on its own, from the most careful mode to the freest. */
export const agentModes = ["question", "plan", "ask", "edits", "debug", "auto", "full"] as const;
export type AgentMode = (typeof agentModes)[number];

export const effortLevels = ["auto", "low", "medium", "high", "xhigh"] as const;
export type EffortLevel = (typeof effortLevels)[number];

/** What a person may give as a task's budget, in US dollars. */
export const minBudgetUsd = 0.01;
export const maxBudgetUsd = 1000;

/** What a preference may hold, and what it holds until the person chooses. Lengths count UTF-16 code units. */
export type PreferenceSpec =
  | BoolSpec
  | NumberSpec<number | null>
  | ChoiceSpec<string | number>
  | TextSpec<string | null>
  | ListSpec
  | ShortcutsSpec;

interface Spec<Kind extends string, Value> {
  readonly kind: Kind;
  readonly default: Value;
  /** An imported settings file never changes this preference: it would loosen safety or run commands. */
  readonly isOwn?: true;
}

type BoolSpec = Spec<"bool", boolean>;
type ShortcutsSpec = Spec<"shortcuts", ShortcutOverrides>;

interface NumberSpec<Value> extends Spec<"int" | "num" | "nullNum", Value> {
  readonly min: number;
  readonly max: number;
}

interface ChoiceSpec<Value> extends Spec<"enum", Value> {
  readonly values: readonly Value[];
}

interface TextSpec<Value> extends Spec<"text" | "nullText", Value> {
  readonly max: number;
  /** The model answers requests to the gateway, which a local agent never does: one that was stored is null. */
  readonly isGatewayModel?: true;
}

interface ListSpec extends Spec<"list", readonly string[]> {
  readonly maxItems: number;
  readonly maxLen: number;
}

const bool = (value: boolean): BoolSpec => ({ kind: "bool", default: value });
const int = (min: number, max: number, value: number): NumberSpec<number> => ({
  kind: "int",
  min,
  max,
  default: value,
});
const num = (min: number, max: number, value: number): NumberSpec<number> => ({
  kind: "num",
  min,
  max,
  default: value,
});
const nullNum = (min: number, max: number): NumberSpec<number | null> => ({
  kind: "nullNum",
  min,
  max,
  default: null,
});
const oneOf = <const Value extends string | number>(
  values: readonly Value[],
  value: NoInfer<Value>,
): ChoiceSpec<Value> => ({ kind: "enum", values, default: value });
const text = (max: number): TextSpec<string> => ({ kind: "text", max, default: "" });
const nullText = (max: number, value: string | null = null): TextSpec<string | null> => ({
  kind: "nullText",
  max,
  default: value,
});
const gatewayModel = (value: string | null = null): TextSpec<string | null> => ({
  ...nullText(200, value),
  isGatewayModel: true,
});
const list = (maxItems: number, maxLen: number, value: readonly string[] = []): ListSpec => ({
  kind: "list",
  maxItems,
  maxLen,
  default: value,
});
const shortcuts: ShortcutsSpec = { kind: "shortcuts", default: {} };
const own = <Row extends PreferenceSpec>(spec: Row): Row => ({ ...spec, isOwn: true });
/** The key of a project's skill, rule or server holds the project's path. */
const maxKeyLength = 4096;

/**
 * Every preference, in the order of the settings file. Types, defaults and checks follow from this
 * table, so a new preference is one new row.
 */
export const preferenceSchema = {
  /** Null: the first model of the list. */
  defaultModel: nullText(200),
  mode: own(oneOf(agentModes, "auto")),
  effort: oneOf(effortLevels, "auto"),
  defaultBudgetUsd: nullNum(minBudgetUsd, maxBudgetUsd),
  autoApproveSafeCommands: own(bool(true)),
  customInstructions: own(text(6000)),
  resultLinkHint: bool(true),
  /** Share of a budget or plan allowance at which a warning is given; 0: no warning. */
  budgetWarnPercent: int(0, 99, 80),
  /** Wallet balance at or below which a warning is given; 0: none. */
  lowBalanceUsd: num(0, 10_000, 1),
  dailyLimitUsd: nullNum(0.01, 100_000),
  monthlyLimitUsd: nullNum(0.01, 1_000_000),
  maxRaceModels: int(2, 10, 4),
  defaultWorktree: bool(false),
  fallbackModel: nullText(200),
  allowSubagents: own(bool(false)),
  commitMessageSuggestion: own(bool(false)),
  reviewModel: gatewayModel(),
  requestTimeoutSec: int(5, 120, 15),
  requestRetries: int(0, 5, 0),
  extraSafeCommands: own(list(100, 120)),
  blockedCommands: own(list(100, 120)),
  fullAccessLocked: own(bool(false)),
  blockOutsideProject: own(bool(false)),
  /** 0: an approval waits without limit. */
  approvalTimeoutMin: own(int(0, 240, 0)),
  auditLog: own(bool(true)),
  /** Scope, "::", server, "::" and a tool's name or "*". */
  mcpAlwaysAllow: own(list(500, maxKeyLength)),
  /** The id of a local agent, "=" and the id of its model. */
  localAgentModels: list(10, 160),
  disabledSkills: own(list(500, maxKeyLength)),
  readClaudeSkills: own(bool(false)),
  disabledRules: own(list(500, maxKeyLength)),
  readCursorRules: own(bool(false)),
  orvaneIgnorePatterns: own(list(300, 160, defaultIgnorePatterns)),
  quickPrompts: list(20, 500, [
    "Bu projenin yapısını açıkla ve önemli dosyaları listele",
    "Testleri çalıştır, başarısız olanları bul ve düzelt",
    "README dosyasını gözden geçir ve eksikleri tamamla",
  ]),
  browserTools: own(bool(true)),
  computerControl: own(bool(true)),
  fastComputerSteps: bool(false),
  computerModel: gatewayModel("gpt-6.2-sol"),
  computerEffort: oneOf(effortLevels, "medium"),
  /** A model may approve a sending step that the person has asked for. */
  approvalReviewer: bool(true),
  enterWhileRunning: oneOf(["queue", "steer"], "queue"),
  browserBlockedSites: own(list(200, 253)),
  locale: oneOf([systemLocaleChoice, ...supportedLocales], systemLocaleChoice),
  theme: oneOf(["system", "light", "dark"], "system"),
  uiZoom: int(zoom.min, zoom.max, zoom.usual),
  accent: oneOf(["green", "blue", "violet", "orange", "rose", "graphite"], "green"),
  startup: oneOf(["restore", "blank"], "restore"),
  motion: oneOf(["system", "reduce"], "system"),
  seasonalDecorations: bool(true),
  betaUpdates: bool(false),
  editorFontSize: int(9, 28, 13),
  editorTabSize: oneOf([2, 4, 8], 2),
  editorWordWrap: bool(false),
  editorMinimap: bool(true),
  editorLineNumbers: bool(true),
  editorBlame: bool(false),
  editorAutoSave: oneOf(["off", "blur", "delay"], "off"),
  editorLargeFileMB: int(1, 20, 2),
  /** Empty: the platform's shell. */
  terminalShell: own(text(300)),
  terminalFontSize: int(9, 24, 13),
  terminalScrollback: int(200, 100_000, 1000),
  /** One KEY=VALUE a line. */
  terminalEnv: own(text(4000)),
  excludedFolders: list(100, 120),
  searchMaxResults: int(20, 5000, 300),
  fileListLimit: int(500, 100_000, 8000),
  maxAttachments: int(1, 30, 10),
  maxAttachmentMB: int(1, 2000, 500),
  maxImageMB: int(1, 20, 5),
  maxMentionedFiles: int(1, 100, 20),
  notifyDone: bool(true),
  notifyApproval: bool(true),
  notifyBudget: bool(true),
  notifyOnlyBackground: bool(true),
  notifySound: bool(true),
  keepAwake: bool(false),
  menuBarIcon: bool(false),
  launchAtLogin: own(bool(false)),
  globalShortcut: oneOf(
    ["off", "CommandOrControl+Shift+Space", "Alt+Space", "Control+Alt+Space", "Control+Alt+N"],
    "off",
  ),
  quickChatShortcut: oneOf(
    [
      "off",
      "Alt+Space",
      "CommandOrControl+Shift+Space",
      "CommandOrControl+Shift+K",
      "Control+Alt+Space",
      "Control+Alt+Q",
    ],
    "off",
  ),
  dictationModel: oneOf(["fast", "accurate"], "fast"),
  /** "app": the language of the interface; "auto": the one that is heard. */
  dictationLanguage: oneOf(["app", "auto"], "app"),
  voiceInput: bool(true),
  voiceSend: bool(true),
  shortcuts,
  /** 0: tasks are never archived by themselves. */
  autoArchiveDays: int(0, 3650, 0),
  currency: oneOf(["USD", "TRY", "EUR"], "USD"),
  /** What one US dollar is worth in the chosen currency. */
  usdRate: num(0.0001, 100_000, 1),
  telemetry: own(bool(false)),
  telemetryAsked: own(bool(false)),
  permissionsSetupDone: own(bool(false)),
} satisfies Record<string, PreferenceSpec>;

type Schema = typeof preferenceSchema;
export type PreferenceKey = keyof Schema;
export type Preferences = { readonly [Key in PreferenceKey]: Schema[Key]["default"] };

export const preferenceKeys = Object.keys(preferenceSchema) as readonly PreferenceKey[];

export const defaultPreferences = Object.fromEntries(
  preferenceKeys.map((key) => [key, preferenceSchema[key].default]),
) as unknown as Preferences;

/** Returns the value as it is stored, or undefined if it is invalid. */
function validatePrefValue(spec: PreferenceSpec, value: unknown, shortcutCheck?: ShortcutCheck): unknown {
  switch (spec.kind) {
    case "bool":
      return typeof value === "boolean" ? value : undefined;
    case "int":
      return Number.isInteger(value) && isBetween(value, spec.min, spec.max) ? value : undefined;
    case "num":
      return isBetween(value, spec.min, spec.max) ? value : undefined;
    case "nullNum":
      return value === null || isBetween(value, spec.min, spec.max) ? value : undefined;
    case "enum":
      // A choice list of the interface hands a number over as text.
      return spec.values.find((choice) => choice === value || String(choice) === value);
    case "text":
      return isText(value, spec.max) ? value : undefined;
    case "nullText":
      if (spec.isGatewayModel && typeof value === "string" && isLocalAgent(value)) return null;
      return value === null || isText(value, spec.max) ? value : undefined;
    case "list":
      return normaliseList(value, spec.maxItems, spec.maxLen);
    case "shortcuts":
      return validateShortcutMap(value, shortcutCheck);
  }
}

const isBetween = (value: unknown, min: number, max: number): boolean =>
  typeof value === "number" && value >= min && value <= max;

const isText = (value: unknown, max: number): value is string =>
  typeof value === "string" && value.length <= max && !value.includes("\0");

function normaliseList(value: unknown, maxItems: number, maxLen: number): readonly string[] | undefined {
  if (!Array.isArray(value) || value.length > maxItems) return undefined;
  const entries = value.map((entry) => (typeof entry === "string" ? entry.trim() : undefined));
  if (!entries.every((entry) => isText(entry, maxLen))) return undefined;
  return [...new Set(entries.filter((entry) => entry !== ""))];
}

export function validatePreference<Key extends PreferenceKey>(
  key: Key,
  value: unknown,
  shortcutCheck?: ShortcutCheck,
): Preferences[Key] | undefined {
  return validatePrefValue(preferenceSchema[key], value, shortcutCheck) as Preferences[Key] | undefined;
}

/**
 * Returns the valid preferences of a record, in schema order; an invalid value doesn't affect the others.
 * Pass `shortcutCheck` when a change is saved; stored values are read without it.
 */
export function validatePrefs(values: unknown, shortcutCheck?: ShortcutCheck): Partial<Preferences> {
  if (!isRecord(values)) return {};
  const valid: Partial<Record<PreferenceKey, unknown>> = {};
  for (const key of preferenceKeys) {
    if (!Object.hasOwn(values, key)) continue;
    const value = validatePreference(key, values[key], shortcutCheck);
    if (value !== undefined) valid[key] = value;
  }
  return valid as Partial<Preferences>;
}

export const loadPreferences = (stored: unknown): Preferences => ({
  ...defaultPreferences,
  ...validatePrefs(stored),
});

/** The preferences out of a record that holds other things as well. */
export function pickPreferences(settings: Preferences): Preferences {
  const keys = preferenceKeys.filter((key) => Object.hasOwn(settings, key));
  return Object.fromEntries(keys.map((key) => [key, settings[key]])) as unknown as Preferences;
}

/** What an imported settings file may change. */
export function importablePrefs(imported: unknown, shortcutCheck: ShortcutCheck): Partial<Preferences> {
  const given = isRecord(imported) ? imported : {};
  const shortcuts = keepUsableShortcuts(given.shortcuts, shortcutCheck);
  const valid = validatePrefs({ ...given, ...("shortcuts" in given && { shortcuts }) }, shortcutCheck);
  const keys = preferenceKeys.filter((key) => key in valid && !preferenceSchema[key].isOwn);
  return Object.fromEntries(keys.map((key) => [key, valid[key]]));
}
