import type { AgentMode } from "./preferences.ts";

/** Unattended runs never have full access. */
export type ScheduleMode = Exclude<AgentMode, "full">;

/** In characters. */
export const maxSchedulePrompt = 8_000;

export interface ScheduleSettings {
  readonly name: string;
  readonly projectPath: string;
  readonly prompt: string;
  /** Null: the model that new tasks start with. */
  readonly modelId: string | null;
  readonly frequency: "hourly" | "daily" | "weekly" | "cron";
  readonly minute: number;
  readonly hour: number;
  /** 0 is Sunday. */
  readonly dayOfWeek: number;
  /** Only with the frequency "cron". */
  readonly cronExpr?: string;
  /** Each run starts a thread, or all runs go on with one. */
  readonly target: "new_thread" | "dedicated_thread";
  readonly mode: ScheduleMode;
  /** For one run, in USD. */
  readonly budgetUsd: number | null;
  /** What happens to a run whose time passed while the application was closed. */
  readonly missedPolicy: "run_once" | "skip";
  readonly enabled: boolean;
}

export interface ScheduleEntry extends ScheduleSettings {
  readonly id: string;
  readonly dedicatedThreadId?: string;
  /** Null while it is switched off, or when no next time exists. */
  readonly nextRunAt: number | null;
  readonly lastRunAt?: number;
  /** Newest first. */
  readonly history: readonly ScheduleRun[];
}

export interface ScheduleRun {
  readonly id: string;
  readonly scheduledFor: number;
  readonly startedAt: number;
  /** Absent while it runs. */
  readonly finishedAt?: number;
  readonly outcome:
    | "running"
    | "awaiting_approval"
    | "done"
    | "error"
    | "stopped"
    | "budget_hit"
    | "skipped_missed"
    | "skipped_allowance";
  readonly note?: string;
  readonly threadId?: string;
  /** Null when the model has no price. */
  readonly costUsd?: number | null;
}

/** What the settings dialog sends; without an id it is a new schedule. */
export type ScheduleInput = ScheduleSettings & { readonly id?: string };
