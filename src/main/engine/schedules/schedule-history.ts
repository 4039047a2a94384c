import type { ScheduleRun } from "../../../shared/settings/schedules.ts";
import type { Broadcast } from "../../core/broadcast.ts";
import type { ScheduleState, ScheduleStore } from "../../core/store/schedules.ts";

const scheduleHistoryLimit = 30;

/** Stores what the scheduler notes about schedules, and pushes it to the windows. A removed schedule is ignored. */
export class ScheduleHistory {
  private readonly store: ScheduleStore;
  private readonly emit: Broadcast;

  constructor(store: ScheduleStore, emit: Broadcast) {
    this.store = store;
    this.emit = emit;
  }

  broadcast(): void {
    this.emit({ type: "schedules", schedules: this.store.schedules() });
  }

  /** Holds at once, and resolves when the disk has it. A failed write is logged: the next one carries the change. */
  async update(scheduleId: string, state: Partial<ScheduleState>): Promise<void> {
    const writing = this.store.updateScheduleState(scheduleId, state);
    this.broadcast();
    await writing.catch((error: unknown) => console.error("A schedule's state could not be saved:", error));
  }

  /** A run that is listed already keeps its place. */
  record(scheduleId: string, run: ScheduleRun, state: Partial<ScheduleState> = {}): Promise<void> {
    const runs = this.store.getSchedule(scheduleId)?.history ?? [];
    const index = runs.findIndex(({ id }) => id === run.id);
    const history = index < 0 ? [run, ...runs].slice(0, scheduleHistoryLimit) : runs.with(index, run);
    return this.update(scheduleId, { ...state, history });
  }
}
