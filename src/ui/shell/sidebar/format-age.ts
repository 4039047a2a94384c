/*
 * Turns a past time into a short translated age, rounding to the nearest whole unit, with halves
 * going up.
 */
import { translate } from "../../../shared/texts/translate.ts";

/** "now", "12m", "3h" or "5d". */
export function formatAge(time: number, now = Date.now()): string {
  const minutes = Math.floor((now - time) / 60_000 + 0.5);
  if (minutes < 1) return translate("wb.sidebar.timeNow");
  if (minutes < 60) return translate("wb.sidebar.timeMinutes", { count: minutes });
  // Starts from the rounded minutes: 90 give 1.5 + 0.5, so "2h".
  const hours = Math.floor(minutes / 60 + 0.5);
  if (hours < 24) return translate("wb.sidebar.timeHours", { count: hours });
  return translate("wb.sidebar.timeDays", { count: Math.floor(hours / 24 + 0.5) });
}
