/*
 * Turns moments in milliseconds and lengths of time into text for the interface. Formatters are
 * kept per language tag and fetched at the time of the call. The relative time gets its tag from
 * the caller, while the other functions ask for the current one, so their output follows a change
 * of language. Calendar days and years are those of the local time zone.
 */
import { memoize } from "../memoize.ts";
import { bcp47Tag, translate } from "./translate.ts";

/**
 * Each call creates a separate cache for its one set of options, so the tag alone is enough as the
 * key.
 */
const dateFormat = (options: Intl.DateTimeFormatOptions) =>
  memoize((tag: string) => new Intl.DateTimeFormat(tag, options));

const relativeFormat = memoize((tag: string) => new Intl.RelativeTimeFormat(tag, { numeric: "auto" }));
/**
 * Without "auto" the number is always written: "1 day ago" instead of "yesterday".
 */
const countedFormat = memoize((tag: string) => new Intl.RelativeTimeFormat(tag));
const dayFormat = dateFormat({ day: "numeric", month: "short" });
const dayOfYearFormat = dateFormat({ day: "numeric", month: "short", year: "numeric" });
const dayMonthFormat = dateFormat({ day: "numeric", month: "long" });
const weekdayFormat = dateFormat({ weekday: "long", day: "numeric", month: "long" });
const clockFormat = dateFormat({ hour: "2-digit", minute: "2-digit" });
const fullFormat = dateFormat({ dateStyle: "medium", timeStyle: "short" });
const shortFormat = dateFormat({ day: "numeric", month: "short", hour: "2-digit", minute: "2-digit" });

/**
 * These units are in seconds, unlike the moments and durations passed in.
 */
const minute = 60;
const hour = 60 * minute;
const day = 24 * hour;

/** "5 minutes ago", "yesterday", "in 2 hours"; from six days on the date. */
export function formatRelativeTime(moment: number, now: number, tag: string): string {
  // Negative for the past; the sign is kept for the formatter, and the limits use the distance.
  const seconds = Math.round((moment - now) / 1000);
  const distance = Math.abs(seconds);
  const relative = relativeFormat(tag);
  // Zero seconds with "auto" gives the language's word for "now".
  if (distance < 45) return relative.format(0, "second");
  if (distance < 45 * minute) return relative.format(Math.round(seconds / minute), "minute");
  if (distance < 22 * hour) return relative.format(Math.round(seconds / hour), "hour");
  if (distance < 6 * day) {
    // From 22 hours up to six days this rounds to between 1 and 6 days in either direction, never
    // to 0.
    const days = Math.round(seconds / day);
    // "Yesterday" names a calendar day, which 30 hours ago need not be.
    const named = new Date(now);
    // setDate carries over into the neighbouring month when the day falls outside this one.
    named.setDate(named.getDate() + days);
    const isNamedDay = named.toDateString() === new Date(moment).toDateString();
    return (isNamedDay ? relative : countedFormat(tag)).format(days, "day");
  }
  const isThisYear = new Date(moment).getFullYear() === new Date(now).getFullYear();
  return (isThisYear ? dayFormat : dayOfYearFormat)(tag).format(moment);
}

/** "40s", "12m" or "2h 5m". */
export function formatDuration(ms: number): string {
  // Rounding comes before the comparison, so 59,500 ms becomes 60 seconds and reads "1m", not
  // "60s". Minutes work the same way: 59.5 of them read "1h".
  const seconds = Math.round(ms / 1000);
  if (seconds < minute) return translate("core.stats.durationSec", { seconds });
  const allMinutes = Math.round(seconds / 60);
  if (allMinutes < 60) return translate("core.stats.durationMin", { minutes: allMinutes });
  // 125 minutes split into 2 hours and 5 minutes; a remainder of 0 is left out of the text.
  const [hours, minutes] = [Math.floor(allMinutes / 60), allMinutes % 60];
  return minutes === 0
    ? translate("core.stats.durationHour", { hours })
    : translate("core.stats.durationHourMin", { hours, minutes });
}

export const formatDateTime = (moment: number): string => fullFormat(bcp47Tag()).format(moment);

/** The day and the time, without the year. */
export const formatShortDateTime = (moment: number): string => shortFormat(bcp47Tag()).format(moment);

export const formatClockTime = (moment: number): string => clockFormat(bcp47Tag()).format(moment);

export const formatDayMonth = (moment: number): string => dayMonthFormat(bcp47Tag()).format(moment);

export const formatShortDay = (moment: number): string => dayFormat(bcp47Tag()).format(moment);

export const formatWeekday = (moment: number): string => weekdayFormat(bcp47Tag()).format(moment);
