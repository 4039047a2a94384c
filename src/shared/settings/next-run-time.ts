import { type CronFields, cronDayMatches, parseCronExpression } from "./cron.ts";
import type { ScheduleSettings } from "./schedules.ts";

const minuteMs = 60_000;
const hourMs = 60 * minuteMs;
/** Between the two sides of the date line. */
const greatestShiftMs = 26 * hourMs;
/** Long enough for 29 February. An expression may also name a day that never comes. */
const horizonDays = 4 * 366;

type Times = Pick<ScheduleSettings, "frequency" | "minute" | "hour" | "dayOfWeek" | "cronExpr">;

/**
 * When the schedule is due next, in the computer's local time. Always later than the current minute.
 *
 * When the clocks change, a schedule for every hour follows real time. One for certain hours runs once for each
 * of its times: at the first of a time that comes twice, and after the gap for a time that is skipped.
 */
export function nextRunTime(schedule: Times, now: number): number | null {
  const parsed = parseCronExpression(cronExpressionOf(schedule));
  if (!Number.isFinite(now) || !parsed.ok) return null;
  const { fields } = parsed;
  const start = new Date((Math.floor(now / minuteMs) + 1) * minuteMs);
  for (let offset = 0; offset <= horizonDays; offset++) {
    const day = new Date(start.getFullYear(), start.getMonth(), start.getDate() + offset);
    if (!fields.months.has(day.getMonth() + 1) || !cronDayMatches(fields, day)) continue;
    const coming = timesOn(day, fields).filter((time) => time >= start.getTime());
    if (coming.length > 0) return Math.min(...coming);
  }
  return null;
}

/**
 * When a planned run is due in the time zone where the computer is now: the schedule's time that is nearest to the
 * planned one. Without a journey that is the planned time itself.
 */
export function localRunTime(schedule: Times, planned: number): number {
  const following = nextRunTime(schedule, planned - minuteMs) ?? planned;
  const gapMs = Math.min(following - planned, greatestShiftMs);
  for (let backMs = hourMs; backMs < gapMs; backMs += hourMs) {
    const earlier = nextRunTime(schedule, planned - backMs - minuteMs);
    if (earlier !== null && earlier < planned) return earlier;
  }
  return following;
}

function cronExpressionOf({ frequency, minute, hour, dayOfWeek, cronExpr }: Times): string | undefined {
  return {
    hourly: `${minute} * * * *`,
    daily: `${minute} ${hour} * * *`,
    weekly: `${minute} ${hour} * * ${dayOfWeek}`,
    cron: cronExpr,
  }[frequency];
}

function timesOn(day: Date, { hours, minutes }: CronFields): readonly number[] {
  const at = (hour: number, minute: number) =>
    new Date(day.getFullYear(), day.getMonth(), day.getDate(), hour, minute).getTime();
  if (hours.size < 24) return [...hours].flatMap((hour) => [...minutes].map((minute) => at(hour, minute)));
  const length = (at(24, 0) - day.getTime()) / minuteMs;
  const everyMinute = Array.from({ length }, (_, index) => day.getTime() + index * minuteMs);
  return everyMinute.filter((time) => minutes.has(new Date(time).getMinutes()));
}
