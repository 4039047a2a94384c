/*
 * Keeps the schedules in the settings document and works out when each one runs next. A person's
 * input goes through upsertSchedule, which validates it and merges it with the stored state of
 * earlier runs. The scheduler records its runs through updateScheduleState, which checks nothing.
 * Both put the new entry in the place of the old one, so the order of the list stays the same.
 */
import { randomUUID } from "node:crypto";
import { nextRunTime } from "../../../shared/settings/next-run-time.ts";
import type { ScheduleEntry } from "../../../shared/settings/schedules.ts";
import { validateSchedule } from "../../../shared/settings/validate-schedule.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { replaceEntry } from "./replace-entry.ts";
import type { SettingsDocument } from "./settings-document.ts";

export interface ScheduleStore {
  schedules(): readonly ScheduleEntry[];
  getSchedule(id: string): ScheduleEntry | undefined;
  /** Throws a message for the person if the schedule is invalid. */
  upsertSchedule(input: unknown): Promise<ScheduleEntry>;
  /** These two return false when there is no such schedule. */
  removeSchedule(id: string): Promise<boolean>;
  toggleSchedule(id: string, enabled: boolean): Promise<boolean>;
  /** For the scheduler's record of its runs. */
  updateScheduleState(id: string, state: Partial<ScheduleState>): Promise<void>;
}

/**
 * These fields don't come from the person's input. An edit copies them from the stored schedule,
 * except for nextRunAt, which it computes again.
 */
export type ScheduleState = Pick<ScheduleEntry, "nextRunAt" | "lastRunAt" | "history" | "dedicatedThreadId">;

export function createScheduleStore(document: SettingsDocument): ScheduleStore {
  const schedules = () => document.current.schedules;
  // Undefined is allowed, so that input without an id can be looked up too; it finds nothing.
  const getSchedule = (id: string | undefined) => schedules().find((schedule) => schedule.id === id);
  // Returns whether the schedule exists. Nothing is written if it doesn't.
  const change = async (id: string, fields: Partial<ScheduleEntry>): Promise<boolean> => {
    const schedule = getSchedule(id);
    if (schedule) await document.change({ schedules: replaceEntry(schedules(), { ...schedule, ...fields }) });
    return schedule !== undefined;
  };
  return {
    schedules,
    getSchedule,
    async upsertSchedule(input) {
      const checked = validateSchedule(input);
      if (!checked.ok) throw new Error(checked.error);
      const { value } = checked;
      if (!document.current.projects.some(({ path }) => path === value.projectPath)) {
        throw new Error(translate("core.main.errors.selectValidProject"));
      }
      const known = getSchedule(value.id);
      // The thread is kept only while the schedule goes on with a dedicated one. After a switch to
      // another target and back, it starts without a thread.
      const keepsThread = value.target === "dedicated_thread" && known?.dedicatedThreadId !== undefined;
      // Starts from the new input, not from the stored entry, so the state of earlier runs must be
      // copied here or it is lost. An id that isn't stored is replaced by a new one.
      const schedule: ScheduleEntry = {
        ...value,
        id: known?.id ?? randomUUID(),
        ...(keepsThread && { dedicatedThreadId: known.dedicatedThreadId }),
        nextRunAt: value.enabled ? nextRunTime(value, Date.now()) : null,
        ...(known?.lastRunAt !== undefined && { lastRunAt: known.lastRunAt }),
        history: known?.history ?? [],
      };
      await document.change({ schedules: replaceEntry(schedules(), schedule) });
      return schedule;
    },
    async removeSchedule(id) {
      if (!getSchedule(id)) return false;
      await document.change({ schedules: schedules().filter((schedule) => schedule.id !== id) });
      return true;
    },
    async toggleSchedule(id, enabled) {
      // May be undefined. The next time is then null, and change returns false without a write.
      const schedule = getSchedule(id);
      // The next time is counted from now, because the one from before the pause was cleared.
      return change(id, {
        enabled,
        nextRunAt: enabled && schedule ? nextRunTime(schedule, Date.now()) : null,
      });
    },
    // Does nothing if the schedule has been removed in the meantime, for example during a run.
    async updateScheduleState(id, state) {
      await change(id, state);
    },
  };
}
