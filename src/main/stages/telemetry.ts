import { release } from "node:os";
import { join } from "node:path";
import type { OperationName } from "../../bridge/operations.ts";
import type { Desktop, DesktopWindow } from "../../desktop/desktop.ts";
import { costBucket } from "../../shared/account/money.ts";
import { lazy } from "../../shared/lazy.ts";
import type { StartupEvents } from "../core/startup-events.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import { readOrCreateId } from "../core/stored-id.ts";
import type { TelemetryClient } from "../core/telemetry/telemetry-client.ts";
import type { RunOutcome } from "../engine/runs/run-outcome.ts";
import type { QuitSteps } from "./quit-steps.ts";

interface TelemetrySources {
  readonly desktop: Desktop;
  readonly settings: SettingsStore;
  readonly startup: StartupEvents;
  mainWindow(): DesktopWindow | undefined;
}

type Report = (client: TelemetryClient) => void;

/** Reports to the telemetry client. It is loaded once the start has settled; earlier reports wait for it. */
export function startTelemetry(
  { desktop, settings, startup, mainWindow }: TelemetrySources,
  quit: QuitSteps,
) {
  const startedAt = Date.now();
  const isEnabled = () => settings.prefs().telemetry;
  const waiting: Report[] = [];
  let client: TelemetryClient | undefined;

  const report = (send: Report) => {
    if (client) send(client);
    else if (isEnabled()) waiting.push(send);
    else waiting.length = 0;
  };

  const started = lazy(async () => {
    const { TelemetryClient } = await import("../core/telemetry/telemetry-client.ts");
    const { version, locale, folders } = desktop.facts;
    client = new TelemetryClient({
      installId: await readOrCreateId(join(folders.userData, "telemetry-id")),
      facts: {
        app_version: version,
        os: process.platform,
        arch: process.arch,
        os_version: release(),
        locale,
      },
      startedAt,
      isEnabled,
      connection: settings,
    });
    client.start();
    for (const send of waiting.splice(0)) send(client);
    return client;
  });
  startup.onSettled(() => void started.get());
  quit.add("tasks", async () => isEnabled() && (await started.get()).shutdown());

  settings.onPreferences((keys) => report((to) => to.preferencesChanged(keys)));
  desktop.onPageGone((window) => {
    if (window === mainWindow()) report((to) => to.track("error_occurred", { kind: "renderer_crash" }));
  });
  const reportFault = () => report((to) => to.track("error_occurred", { kind: "main_uncaught" }));
  process.on("uncaughtExceptionMonitor", reportFault);
  // A listener handles the rejection, and until then one has to end a failed start.
  startup.onMainWindowCreated(() => void process.on("unhandledRejection", reportFault));

  return {
    channelUsed: (operation: OperationName) => report((to) => to.channelUsed(operation)),
    runEnded({ outcome, modelId: model, race, requests, costUsd }: RunOutcome): void {
      const properties = { outcome, model, race, requests, cost_bucket: costBucket(costUsd) };
      report((to) => to.track("task_finished", properties));
    },
  };
}
