import { translate } from "../texts/translate.ts";

/** A cron expression of five fields, each as the set of values that match. */
export interface CronFields {
  readonly minutes: ReadonlySet<number>;
  readonly hours: ReadonlySet<number>;
  readonly daysOfMonth: ReadonlySet<number>;
  /** 1 is January. */
  readonly months: ReadonlySet<number>;
  /** 0 is Sunday. */
  readonly daysOfWeek: ReadonlySet<number>;
  /** The field is exactly "*". When neither day field is, a day needs to match only one of them. */
  readonly domWildcard: boolean;
  readonly dowWildcard: boolean;
}

export type ParsedCron =
  { readonly ok: true; readonly fields: CronFields } | { readonly ok: false; readonly error: string };

export function parseCronExpression(text: unknown): ParsedCron {
  const refuse = (error: string): ParsedCron => ({ ok: false, error });
  if (typeof text !== "string") return refuse(translate("core.schedules.cron.mustBeText"));
  const fields = text.trim().split(/\s+/);
  const [minute = "", hour = "", dayOfMonth = "", month = "", dayOfWeek = ""] = fields;
  if (fields.length !== 5) return refuse(translate("core.schedules.cron.fiveFields"));
  const minutes = parseCronField(minute, 0, 59);
  if (!minutes) return refuse(translate("core.schedules.cron.invalidMinute"));
  const hours = parseCronField(hour, 0, 23);
  if (!hours) return refuse(translate("core.schedules.cron.invalidHour"));
  const daysOfMonth = parseCronField(dayOfMonth, 1, 31);
  if (!daysOfMonth) return refuse(translate("core.schedules.cron.invalidDom"));
  const months = parseCronField(month, 1, 12);
  if (!months) return refuse(translate("core.schedules.cron.invalidMonth"));
  const daysOfWeek = parseCronField(dayOfWeek, 0, 6, true);
  if (!daysOfWeek) return refuse(translate("core.schedules.cron.invalidDow"));
  return {
    ok: true,
    fields: {
      minutes,
      hours,
      daysOfMonth,
      months,
      daysOfWeek,
      domWildcard: dayOfMonth === "*",
      dowWildcard: dayOfWeek === "*",
    },
  };
}

const element = /^(?:(?<every>\*)|(?<from>\d+)(?:-(?<to>\d+))?)(?:\/(?<step>\d+))?$/;

/** In a field of weekdays 7 is Sunday, too. */
export function parseCronField(
  text: string,
  min: number,
  max: number,
  isDayOfWeek = false,
): ReadonlySet<number> | undefined {
  const highest = isDayOfWeek ? max + 1 : max;
  const values = new Set<number>();
  for (const part of text.split(",")) {
    const groups = element.exec(part.trim())?.groups;
    if (!groups) return undefined;
    const step = Number(groups.step ?? 1);
    const from = groups.every ? min : Number(groups.from);
    const isOpenEnded = groups.every !== undefined || (groups.to === undefined && groups.step !== undefined);
    const to = isOpenEnded ? max : Number(groups.to ?? groups.from);
    if (step < 1 || step > max || from < min || to > highest || from > to) return undefined;
    for (let value = from; value <= to; value += step) values.add(isDayOfWeek ? value % 7 : value);
  }
  return values;
}

export function cronDayMatches(fields: CronFields, date: Date): boolean {
  const isDayOfMonth = fields.daysOfMonth.has(date.getDate());
  const isDayOfWeek = fields.daysOfWeek.has(date.getDay());
  return fields.domWildcard || fields.dowWildcard ? isDayOfMonth && isDayOfWeek : isDayOfMonth || isDayOfWeek;
}
