/*
 * Fixes the vocabulary of reported events and decides which bridge operations count as use of a
 * feature. The event map ties each event name to the shape of its properties at compile time,
 * while the record with a timestamp loosens those properties to a plain object. The lookup leads
 * from an operation to a feature name, which can then fill the property of a feature_used event.
 */
import type { OperationName } from "../../../bridge/operations.ts";
import type { Preferences } from "../../../shared/settings/preferences.ts";

/** Everything that is ever reported. No property may hold a prompt, a path, a file name or a key. */
export interface TelemetryEvents {
  app_started: AppFacts;
  app_session_ended: { duration_s: number };
  /**
   * This type admits only an empty object, since no property value can satisfy never.
   */
  telemetry_enabled: Record<string, never>;
  feature_used: { feature: string };
  setting_changed: { key: keyof Preferences };
  task_finished: {
    outcome: "done" | "error" | "stopped";
    model: string;
    race: boolean;
    requests: number;
    cost_bucket: string;
  };
  error_occurred: { kind: "main_uncaught" | "renderer_crash" };
}

export interface AppFacts {
  readonly app_version: string;
  readonly os: string;
  readonly arch: string;
  readonly os_version: string;
  readonly locale: string;
}

export interface TelemetryEvent {
  readonly event: keyof TelemetryEvents;
  readonly properties: object;
  readonly timestamp: string;
}

const operationsByFeature: Readonly<Record<string, readonly OperationName[]>> = {
  compare: ["startRace"],
  terminal: ["termCreate"],
  search: ["search"],
  editor: ["writeFile"],
  usage_panel: ["gatewayUsage"],
  settings: ["setPreferences"],
  browser_tools: [
    "browserState",
    "browserNavigate",
    "browserCommand",
    "browserNewTab",
    "browserCloseTab",
    "browserSelectTab",
    "browserClearData",
  ],
  computer_use: ["stopComputerUse", "computerPermissions", "computerOpenPermission", "captureScreenRegion"],
  git_panel: [
    "gitStatus",
    "gitInit",
    "gitCommit",
    "gitCheckout",
    "gitUnstage",
    "gitPush",
    "gitSuggestMessage",
    "gitBlameLine",
  ],
  review_panel: ["getReview", "reviewHunk", "reviewAll", "reviewRunAgent"],
  worktree: ["applyWorktree", "removeWorktree", "worktreePending", "toggleThreadWorktree"],
};

/**
 * The scan follows the order of the table and stops at the first match, so an operation listed
 * under two features would count only for the earlier one. "gitPush" gives "git_panel", while
 * "ping" stands in no list and gives undefined.
 */
export const featureForChannel = (operation: OperationName): string | undefined =>
  Object.entries(operationsByFeature).find(([, operations]) => operations.includes(operation))?.[0];
