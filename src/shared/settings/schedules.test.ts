/*
 * Pins down how a schedule is checked and when it runs. Input goes through `validateSchedule`,
 * which fills defaults or names one reason for refusal, and the cron parser is tested field by
 * field. `nextRunTime` is then asked for the first time after a given moment, and `localRunTime`
 * for the moment at which a run planned in another zone is due here. The cases with a named zone
 * set TZ before they touch a date and restore it afterwards.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { parseCronExpression, parseCronField } from "./cron.ts";
import { localRunTime, nextRunTime } from "./next-run-time.ts";
import type { ScheduleSettings } from "./schedules.ts";
import { validateSchedule } from "./validate-schedule.ts";

/**
 * The least that a daily schedule needs. The spaces around the name are there to be trimmed; other
 * cases spread this and replace one part.
 */
const input = { name: " Nightly ", projectPath: "/project", prompt: "Check", frequency: "daily" };

test("what a schedule leaves out has its default", () => {
  // Minute 75 and the mode "sometimes" aren't refused but fall back to 0 and "plan". The budget
  // may come as text and is rounded to four decimals, so "0.123456" becomes 0.1235.
  expect(validateSchedule({ ...input, minute: 75, mode: "sometimes", budgetUsd: "0.123456" })).toEqual({
    ok: true,
    value: {
      name: "Nightly",
      projectPath: "/project",
      prompt: "Check",
      modelId: null,
      frequency: "daily",
      minute: 0,
      hour: 9,
      dayOfWeek: 1,
      target: "new_thread",
      mode: "plan",
      budgetUsd: 0.1235,
      missedPolicy: "run_once",
      enabled: true,
    },
  });
});

test("a long cron expression keeps all of its times", () => {
  // Minutes 0 to 49 joined by commas make an expression of 147 characters; cutting it short would
  // silently drop runs.
  const cronExpr = `${Array.from({ length: 50 }, (_, minute) => minute).join()} * * * *`;
  expect(validateSchedule({ ...input, frequency: "cron", cronExpr })).toMatchObject({ value: { cronExpr } });
});

// Unlike an unknown mode, "full" is refused outright. A budget of 0.00001 is above 0 but would be
// 0 after rounding to four decimals, so it is refused too.
test.each([
  [null, "Invalid scheduled task data."],
  [{ ...input, name: " " }, "Enter a task name."],
  [{ ...input, projectPath: "project" }, "Select a valid project."],
  [{ ...input, prompt: "" }, "Enter the prompt to run."],
  [{ ...input, frequency: "yearly" }, "Invalid schedule frequency."],
  [{ ...input, frequency: "cron", cronExpr: "* 24 * * *" }, "Invalid hour field (0–23)."],
  [{ ...input, mode: "full" }, "Full access cannot be used in scheduled tasks."],
  [{ ...input, budgetUsd: 1000.01 }, "Per-run budget must be between 0 and 1000 USD."],
  [{ ...input, budgetUsd: 0.00001 }, "Per-run budget must be between 0 and 1000 USD."],
])("a wrong schedule is refused with its reason %#", (wrong, error) => {
  expect(validateSchedule(wrong)).toEqual({ ok: false, error });
});

// A start with a step runs on to the end of the range: "5/20" gives 5, 25 and 45. In the day of
// the week 7 is Sunday as well and becomes 0, so "5-7" gives 5, 6, 0. A step wider than the range,
// a backward range and day names are refused.
test.each([
  ["*/15", 0, 59, [0, 15, 30, 45]],
  ["5/20", 0, 59, [5, 25, 45]],
  ["1-3,9", 1, 12, [1, 2, 3, 9]],
  ["5-7", 0, 6, [5, 6, 0]],
  ["7", 0, 6, [0]],
  ["8", 0, 6, undefined],
  ["*/7", 0, 6, undefined],
  ["0/0", 0, 59, undefined],
  ["*/60", 0, 59, undefined],
  ["1,,2", 0, 59, undefined],
  ["5-3", 0, 59, undefined],
  ["MON", 0, 6, undefined],
  ["", 0, 59, undefined],
])("the cron field %j from %d to %d holds %j", (text, min, max, expected) => {
  // The last argument lets 7 stand for Sunday, and only the rows up to 6 are days of the week. A
  // refused field stays undefined, as spreading it would throw.
  const values = parseCronField(text, min, max, max === 6);
  expect(values && [...values]).toEqual(expected);
});

test("a cron expression has exactly five fields", () => {
  for (const text of ["", "@daily", "* * * * * *"]) {
    expect(parseCronExpression(text)).toMatchObject({ error: expect.stringContaining("must have 5 fields") });
  }
});

/** Local time, as people set their schedules. 1 March 2027 is a Monday. */
const at = (day: number, hour: number, minute = 0, second = 0) =>
  new Date(2027, 2, day, hour, minute, second).getTime();
const cron = (cronExpr: string) => ({ frequency: "cron", cronExpr }) as const;

test.each<[Partial<ScheduleSettings>, number, number | null]>([
  [{ frequency: "hourly", minute: 0 }, at(1, 10), at(1, 11)],
  [{ frequency: "hourly", minute: 30 }, at(1, 10, 29, 59), at(1, 10, 30)],
  [{ frequency: "daily" }, at(1, 8, 59, 59), at(1, 9)],
  [{ frequency: "daily" }, at(1, 9, 0, 30), at(2, 9)],
  [{ frequency: "weekly", dayOfWeek: 1 }, at(1, 9), at(8, 9)],
  [{ frequency: "weekly", dayOfWeek: 0 }, at(1, 9), at(7, 9)],
  [cron("0 9 * * 1-5"), at(5, 9), at(8, 9)],
  [cron("0 9 15 * 1"), at(8, 9), at(15, 9)],
  [cron("0 9 3 * 1"), at(1, 9), at(3, 9)],
  [cron("0 9 3 * */1"), at(1, 9), at(2, 9)],
  [cron("0 0 31 2 *"), at(1, 0), null],
  [cron("0 0 29 2 *"), at(1, 0), new Date(2028, 1, 29).getTime()],
])("the next run of %j", (settings, now, expected) => {
  const schedule = { frequency: "daily", minute: 0, hour: 9, dayOfWeek: 1, ...settings } as const;
  expect(nextRunTime(schedule, now)).toBe(expected);
});

const daily = (hour: number, minute: number) => ({ frequency: "daily", hour, minute }) as const;

// Times are in UTC. An hourly run comes in both passes of a repeated hour, in New York at 05:30
// and 06:30, but a daily one only in the first. Lord Howe moves its clocks by half an hour, so
// 01:45 returns after 30 minutes. A time that is jumped over runs later by the gap: 02:30 becomes
// 03:30, and in Berlin it then merges with the run planned for 03:30.
test.each<[string, Partial<ScheduleSettings>, string, readonly string[]]>([
  // The clocks go back: 01:30 comes twice in New York, 02:30 in Berlin.
  [
    "America/New_York",
    { frequency: "hourly", minute: 30 },
    "2026-11-01T05:05Z",
    ["11-01T05:30", "11-01T06:30", "11-01T07:30"],
  ],
  ["America/New_York", { frequency: "hourly", minute: 30 }, "2026-11-01T06:05Z", ["11-01T06:30"]],
  ["America/New_York", daily(1, 30), "2026-11-01T05:05Z", ["11-01T05:30", "11-02T06:30"]],
  ["America/New_York", daily(1, 30), "2026-11-01T06:05Z", ["11-02T06:30"]],
  ["Europe/Berlin", cron("30 2 * * *"), "2026-10-25T00:05Z", ["10-25T00:30", "10-26T01:30"]],
  [
    "Australia/Lord_Howe",
    { frequency: "hourly", minute: 45 },
    "2026-04-04T14:00Z",
    ["04-04T14:45", "04-04T15:15", "04-04T16:15"],
  ],
  // The clocks go forward: 02:30 never comes, and in Santiago midnight.
  ["America/New_York", daily(2, 30), "2026-03-08T05:00Z", ["03-08T07:30", "03-09T06:30"]],
  ["Europe/Berlin", cron("30 2,3 * * *"), "2026-03-29T00:00Z", ["03-29T01:30", "03-30T00:30", "03-30T01:30"]],
  ["America/Santiago", daily(0, 0), "2026-09-05T12:00Z", ["09-06T04:00", "09-07T03:00"]],
  ["Asia/Kolkata", { frequency: "hourly", minute: 0 }, "2026-03-08T05:00Z", ["03-08T05:30", "03-08T06:30"]],
])("in %s, %j runs once for each of its times from %s on", (zone, settings, from, expected) => {
  vi.stubEnv("TZ", zone);
  onTestFinished(() => void vi.unstubAllEnvs());
  const schedule = { frequency: "daily", minute: 0, hour: 9, dayOfWeek: 1, ...settings } as const;
  let now = Date.parse(from);
  const times = expected.map(() => {
    // Each result is the next starting point, so a run that came twice or got lost would show.
    // Null becomes 0, which fails the comparison as 1 January.
    now = nextRunTime(schedule, now) ?? 0;
    return new Date(now).toISOString().slice(5, 16);
  });
  expect(times).toEqual(expected);
});

// Daily and weekly runs keep their clock time: 9:00 in Berlin is 08:00 UTC, and in New York it is
// due at 14:00 UTC. Hourly runs stay where they were, as do the cron runs here, one of which has
// no possible date. The due time may lie before the planned one: Monday 9:00 in Tokyo comes 17
// hours before Monday 9:00 in Los Angeles.
test.each<[string, Partial<ScheduleSettings>, string, string]>([
  // Planned in Berlin.
  ["Europe/Berlin", daily(9, 0), "2026-01-06T08:00Z", "01-06T08:00"],
  ["America/New_York", daily(9, 0), "2026-01-06T08:00Z", "01-06T14:00"],
  ["Europe/London", daily(9, 0), "2026-01-06T08:00Z", "01-06T09:00"],
  ["Asia/Tokyo", daily(9, 0), "2026-01-06T08:00Z", "01-06T00:00"],
  ["Asia/Tokyo", { frequency: "weekly", dayOfWeek: 2 }, "2026-01-06T08:00Z", "01-06T00:00"],
  ["America/New_York", { frequency: "hourly" }, "2026-01-06T08:00Z", "01-06T08:00"],
  ["America/New_York", cron("0 */2 * * *"), "2026-01-06T09:00Z", "01-06T09:00"],
  ["Europe/London", cron("0 0 31 2 *"), "2026-01-06T08:00Z", "01-06T08:00"],
  // Planned in Los Angeles for Monday.
  ["Asia/Tokyo", { frequency: "weekly", dayOfWeek: 1 }, "2026-01-05T17:00Z", "01-05T00:00"],
])("in %s, a run of %j that was planned for %s elsewhere is due at %s", (zone, settings, planned, due) => {
  vi.stubEnv("TZ", zone);
  onTestFinished(() => void vi.unstubAllEnvs());
  const schedule = { frequency: "daily", minute: 0, hour: 9, dayOfWeek: 1, ...settings } as const;
  expect(new Date(localRunTime(schedule, Date.parse(planned))).toISOString().slice(5, 16)).toBe(due);
});
