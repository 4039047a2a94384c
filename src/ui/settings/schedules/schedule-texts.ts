/*
 * Turns the values of schedules and their runs into texts for display. The translated texts are
 * looked up at each call, so nothing here holds on to a language.
 */
import type { ScheduleRun, ScheduleSettings } from "../../../shared/settings/schedules.ts";
import { formatShortDateTime } from "../../../shared/texts/times.ts";
import { translate } from "../../../shared/texts/translate.ts";

/**
 * The position is the day number, with 0 for Sunday as in Date.getDay, so the order must stay.
 */
const weekdayIds = ["sun", "mon", "tue", "wed", "thu", "fri", "sat"] as const;

/**
 * The satisfies clause makes the type check fail if an outcome has no entry here.
 */
const outcomeKeys = {
  running: "running",
  awaiting_approval: "awaitingApproval",
  done: "done",
  error: "error",
  stopped: "stopped",
  budget_hit: "budgetHit",
  skipped_missed: "skippedMissed",
  skipped_allowance: "skippedAllowance",
} as const satisfies Record<ScheduleRun["outcome"], string>;

/**
 * Pads for clock times: 5 gives "05", and 12 stays "12".
 */
export const pad2 = (value: number): string => String(value).padStart(2, "0");

/**
 * A number outside 0 to 6 finds no entry and reads as Monday.
 */
export const weekdayName = (day: number): string =>
  translate(`core.schedules.days.${weekdayIds[day] ?? "mon"}`);

export const outcomeLabel = (outcome: ScheduleRun["outcome"]): string =>
  translate(`settings.schedules.outcome.${outcomeKeys[outcome]}`);

/**
 * A number can lie outside the range of Date, so the test is made on the resulting date. Such a
 * value shows a dash, as null does.
 */
export const formatScheduleTime = (time: number | null): string =>
  time === null || Number.isNaN(new Date(time).getTime()) ? "—" : formatShortDateTime(time);

export function describeSchedule({
  frequency,
  hour,
  minute,
  dayOfWeek,
  cronExpr = "",
}: ScheduleSettings): string {
  // Hour 9 and minute 5 give "09:05". The hourly text uses only the minute, and the cron text
  // shows the expression as it is.
  const time = `${pad2(hour)}:${pad2(minute)}`;
  switch (frequency) {
    case "hourly":
      return translate("core.schedules.summary.hourly", { minute: pad2(minute) });
    case "daily":
      return translate("core.schedules.summary.daily", { time });
    case "weekly":
      return translate("core.schedules.summary.weekly", { day: weekdayName(dayOfWeek), time });
    case "cron":
      return translate("core.schedules.summary.cron", { expr: cronExpr });
  }
}
