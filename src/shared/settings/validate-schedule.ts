/*
 * Turns unknown input into a schedule to store, or into its first error. A wrong name, project,
 * prompt, frequency, cron expression or budget is refused, while a wrong time, target or missed
 * policy silently falls back to a default. The helpers at the end read single fields and never
 * throw on text, numbers or null; validateSchedule decides whether their result is an error.
 */
import { isRecord } from "../is-record.ts";
import { isRemoteProjectPath } from "../projects/ssh.ts";
import { isAbsoluteAnyPlatform } from "../system/platform-paths.ts";
import { translate } from "../texts/translate.ts";
import { parseCronExpression } from "./cron.ts";
import { agentModes, maxBudgetUsd } from "./preferences.ts";
import { maxSchedulePrompt, type ScheduleInput, type ScheduleMode } from "./schedules.ts";

export type CheckedSchedule =
  { readonly ok: true; readonly value: ScheduleInput } | { readonly ok: false; readonly error: string };

/** Returns the schedule as it is stored, or the message for its first error. */
export function validateSchedule(input: unknown): CheckedSchedule {
  const refuse = (error: string): CheckedSchedule => ({ ok: false, error });
  if (!isRecord(input)) return refuse(translate("core.schedules.errors.invalidData"));
  const name = text(input.name, 80);
  if (name === "") return refuse(translate("core.schedules.errors.emptyName"));
  const projectPath = text(input.projectPath);
  const isPlace = isAbsoluteAnyPlatform(projectPath) || isRemoteProjectPath(projectPath);
  if (!isPlace || projectPath.includes("\0")) {
    return refuse(translate("core.schedules.errors.invalidProject"));
  }
  const prompt = text(input.prompt, maxSchedulePrompt);
  if (prompt === "") return refuse(translate("core.schedules.errors.emptyPrompt"));
  const frequency = oneOf(["hourly", "daily", "weekly", "cron"], input.frequency);
  if (!frequency) return refuse(translate("core.schedules.errors.invalidFrequency"));
  // Not cut: the beginning of a list of minutes is another schedule.
  const cronExpr = text(input.cronExpr);
  // Stays undefined for the other frequencies, so their stored value carries no cronExpr even if
  // the input had one.
  const cron = frequency === "cron" ? parseCronExpression(cronExpr) : undefined;
  if (cron && !cron.ok) return cron;
  // Refused by name, because an unknown mode further down becomes "plan" without a word, and the
  // cast to ScheduleMode there relies on "full" being gone.
  if (input.mode === "full") return refuse(translate("core.schedules.errors.noFullAccess"));
  const budgetUsd = readBudget(input.budgetUsd);
  // Null is a valid budget, so only undefined refuses.
  if (budgetUsd === undefined) return refuse(translate("core.schedules.errors.invalidBudget"));
  const id = text(input.id);
  return {
    ok: true,
    value: {
      ...(id !== "" && { id }),
      name,
      projectPath,
      prompt,
      modelId: text(input.modelId, 160) || null,
      frequency,
      minute: intInRange(input.minute, 0, 59, 0),
      hour: intInRange(input.hour, 0, 23, 9),
      dayOfWeek: intInRange(input.dayOfWeek, 0, 6, 1),
      ...(cron && { cronExpr }),
      target: oneOf(["new_thread", "dedicated_thread"], input.target) ?? "new_thread",
      mode: (oneOf(agentModes, input.mode) as ScheduleMode | undefined) ?? "plan",
      budgetUsd,
      missedPolicy: oneOf(["run_once", "skip"], input.missedPolicy) ?? "run_once",
      enabled: input.enabled === undefined || Boolean(input.enabled),
    },
  };
}

/**
 * Trims first and cuts second. Without maxLength, slice keeps the whole text.
 */
const text = (value: unknown, maxLength?: number): string =>
  typeof value === "string" ? value.trim().slice(0, maxLength) : "";

const oneOf = <const Choice extends string>(choices: readonly Choice[], value: unknown): Choice | undefined =>
  choices.find((choice) => choice === value);

/** Null means no budget of its own. */
function readBudget(value: unknown): number | null | undefined {
  if (value === undefined || value === null || value === "") return null;
  // Keeps four decimals: "1.23456" becomes 1.2346, while 0.00004 becomes 0 and is refused below.
  // Text that is no number gives NaN, which fails both comparisons.
  const budget = Math.round(Number(value) * 10_000) / 10_000;
  return budget > 0 && budget <= maxBudgetUsd ? budget : undefined;
}

function intInRange(value: unknown, min: number, max: number, fallback: number): number {
  // Number(null) and Number("") are both 0, so without this check an empty hour would mean
  // midnight instead of the fallback 9.
  const isEmpty = value === null || (typeof value === "string" && value.trim() === "");
  const number = isEmpty ? Number.NaN : Number(value);
  return Number.isInteger(number) && number >= min && number <= max ? number : fallback;
}
