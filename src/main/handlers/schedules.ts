import type { Handlers } from "../../bridge/operations.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import type { Scheduler } from "../engine/schedules/scheduler.ts";

export function scheduleHandlers(settings: SettingsStore, scheduler: Scheduler): Handlers<"schedules"> {
  const publish = async (change: Promise<unknown>) => {
    await change;
    scheduler.broadcast();
    return settings.publicSettings();
  };
  return {
    schedulesSave: async (given) => ({ settings: await publish(settings.upsertSchedule(given)) }),
    schedulesRemove: (id) => publish(settings.removeSchedule(id)),
    schedulesToggle: ({ id, enabled }) => publish(settings.toggleSchedule(id, enabled)),
    schedulesRunNow: (id) => scheduler.runNow(id),
  };
}
