import { localRunTime, nextRunTime } from "../../../shared/settings/next-run-time.ts";
import type { ScheduleEntry } from "../../../shared/settings/schedules.ts";

/** A tick that finds a run at most this late still starts it as planned. */
const dueGraceMs = 120_000;

/** At start-up every passed time counts as missed. */
export type Occasion = "startup" | "tick";

export type RunDecision =
  | { readonly action: "none"; readonly nextRunAt: number | null }
  | { readonly action: "run" | "skip"; readonly scheduledFor: number; readonly nextRunAt: number | null };

/** However many times have passed, they give one decision. */
export function decideRun(schedule: ScheduleEntry, now: number, occasion: Occasion): RunDecision {
  const { enabled, missedPolicy } = schedule;
  if (!enabled) return { action: "none", nextRunAt: null };
  if (schedule.nextRunAt === null) return { action: "none", nextRunAt: nextRunTime(schedule, now) };
  const nextRunAt = localRunTime(schedule, schedule.nextRunAt);
  if (nextRunAt > now) return { action: "none", nextRunAt };
  const isMissed = occasion === "startup" || now - nextRunAt > dueGraceMs;
  return {
    action: isMissed && missedPolicy === "skip" ? "skip" : "run",
    scheduledFor: nextRunAt,
    nextRunAt: nextRunTime(schedule, now),
  };
}
