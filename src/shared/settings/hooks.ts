/** When a command of the person runs by itself. */
export const hookEvents = ["after_edit", "before_tool", "after_tool", "task_done"] as const;
export type HookEvent = (typeof hookEvents)[number];

export const hookTimeoutRange = { min: 1, max: 300, default: 30 };

export interface HookEntry {
  readonly id: string;
  /** "*" for every project, else the path of one. */
  readonly projectPath: string;
  readonly event: HookEvent;
  readonly command: string;
  readonly timeoutSec: number;
  readonly enabled: boolean;
}

/** What the settings dialog sends; without an id it is a new hook. */
export type HookInput = Omit<HookEntry, "id"> & { readonly id?: string };
