import { cronDayMatches, parseCronExpression } from "./cron.ts";
import type { ScheduleSettings } from "./schedules.ts";

const minuteMs = 60_000;
/** Long enough for 29 February. An expression may also name a day that never comes. */
const cronHorizonDays = 4 * 366;

type Times = Pick<ScheduleSettings, "frequency" | "minute" | "hour" | "dayOfWeek" | "cronExpr">;

/** When the schedule is due next, in the computer's local time. The minute that runs now never counts. */
export function nextRunTime(schedule: Times, now: number): number | null {
  if (!Number.isFinite(now)) return null;
  const start = new Date((Math.floor(now / minuteMs) + 1) * minuteMs);
  const { frequency, minute, hour, dayOfWeek } = schedule;
  const next = new Date(start);
  switch (frequency) {
    case "hourly":
      if (start.getMinutes() > minute) next.setHours(start.getHours() + 1);
      next.setMinutes(minute);
      return next.getTime();
    case "daily":
      next.setHours(hour, minute);
      if (next < start) next.setDate(next.getDate() + 1);
      return next.getTime();
    case "weekly":
      next.setDate(start.getDate() + ((dayOfWeek - start.getDay() + 7) % 7));
      next.setHours(hour, minute);
      if (next < start) next.setDate(next.getDate() + 7);
      return next.getTime();
    case "cron":
      return nextCronTime(schedule.cronExpr, start);
  }
}

function nextCronTime(expression: string | undefined, start: Date): number | null {
  const parsed = parseCronExpression(expression);
  if (!parsed.ok) return null;
  const { months, hours, minutes } = parsed.fields;
  const horizon = start.getTime() + cronHorizonDays * 24 * 60 * minuteMs;
  const time = new Date(start);
  while (time.getTime() <= horizon) {
    if (!months.has(time.getMonth() + 1)) {
      time.setMonth(time.getMonth() + 1, 1);
      time.setHours(0, 0);
    } else if (!cronDayMatches(parsed.fields, time)) {
      time.setDate(time.getDate() + 1);
      time.setHours(0, 0);
    } else if (!hours.has(time.getHours())) {
      // Counted in real time: on the day on which clocks go back, an hour comes twice.
      time.setTime(time.getTime() + (60 - time.getMinutes()) * minuteMs);
    } else if (!minutes.has(time.getMinutes())) {
      time.setTime(time.getTime() + minuteMs);
    } else {
      return time.getTime();
    }
  }
  return null;
}
