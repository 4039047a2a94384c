import { setTimeout as wait } from "node:timers/promises";
import type { OperationName } from "../../../bridge/operations.ts";
import type { Preferences } from "../../../shared/settings/preferences.ts";
import {
  type AppFacts,
  featureForChannel,
  type TelemetryEvent,
  type TelemetryEvents,
} from "./telemetry-events.ts";

const maxQueuedEvents = 200;
const batchSize = 50;
const flushAtEvents = 20;
const flushIntervalMs = 60_000;
const uploadTimeoutMs = 10_000;
const shutdownWaitMs = 2_000;

export interface TelemetryOptions {
  readonly installId: string;
  readonly facts: AppFacts;
  /** When the application started, in epoch milliseconds. */
  readonly startedAt: number;
  isEnabled(): boolean;
  readonly connection: { gatewayUrl(): string; apiKey(): string | null };
}

/** Queues anonymous usage events in memory and uploads them in batches, while the person allows it. */
export class TelemetryClient {
  private readonly options: TelemetryOptions;
  private readonly reportedFeatures = new Set<string>();
  /** Replaced when telemetry is switched off, so that an upload in flight can't bring its events back. */
  private queue: TelemetryEvent[] = [];
  private timer: NodeJS.Timeout | undefined;
  private uploading: Promise<void> | undefined;

  constructor(options: TelemetryOptions) {
    this.options = options;
  }

  start(): void {
    this.timer = setInterval(() => void this.flush(), flushIntervalMs).unref();
    this.track("app_started", this.options.facts);
  }

  track<Name extends keyof TelemetryEvents>(event: Name, properties: TelemetryEvents[Name]): void {
    if (!this.options.isEnabled()) return;
    this.queue.push({ event, properties, timestamp: new Date().toISOString() });
    if (this.queue.length > maxQueuedEvents) this.queue.shift();
    if (this.queue.length >= flushAtEvents) void this.flush();
  }

  /** Reports each feature once in a process. */
  channelUsed(operation: OperationName): void {
    const feature = this.options.isEnabled() && featureForChannel(operation);
    if (!feature || this.reportedFeatures.has(feature)) return;
    this.reportedFeatures.add(feature);
    this.track("feature_used", { feature });
  }

  preferencesChanged(keys: readonly (keyof Preferences)[]): void {
    if (keys.includes("telemetry")) this.setEnabled(this.options.isEnabled());
    for (const key of keys) {
      if (key !== "telemetry" && key !== "telemetryAsked") this.track("setting_changed", { key });
    }
  }

  /** Uploads one batch, or joins the upload in flight. Never rejects. */
  flush(): Promise<void> {
    this.uploading ??= this.upload().finally(() => {
      this.uploading = undefined;
    });
    return this.uploading;
  }

  async shutdown(): Promise<void> {
    clearInterval(this.timer);
    this.track("app_session_ended", { duration_s: Math.round((Date.now() - this.options.startedAt) / 1000) });
    // An upload that is already in flight doesn't hold the last event.
    const lastUpload = Promise.resolve(this.uploading).then(() => this.flush());
    await Promise.race([lastUpload, wait(shutdownWaitMs, undefined, { ref: false })]);
  }

  private setEnabled(isOn: boolean): void {
    if (!isOn) {
      this.queue = [];
      return;
    }
    this.track("telemetry_enabled", {});
    this.track("app_started", this.options.facts);
    void this.flush();
  }

  private async upload(): Promise<void> {
    const { connection, installId, isEnabled } = this.options;
    const { queue } = this;
    const [gatewayUrl, apiKey] = [connection.gatewayUrl(), connection.apiKey()];
    if (!isEnabled() || !gatewayUrl || !apiKey || queue.length === 0) return;
    const events = queue.splice(0, batchSize);
    if (await post(gatewayUrl, apiKey, { installId, events })) return;
    queue.unshift(...events);
    queue.splice(maxQueuedEvents);
  }
}

/** Returns false when a later attempt may succeed. A refusal, such as for a wrong key, is final. */
async function post(gatewayUrl: string, apiKey: string, body: object): Promise<boolean> {
  try {
    const response = await fetch(`${gatewayUrl}/api/v1/telemetry/desktop`, {
      method: "POST",
      headers: { Authorization: `Bearer ${apiKey}`, "Content-Type": "application/json" },
      body: JSON.stringify(body),
      signal: AbortSignal.timeout(uploadTimeoutMs),
    });
    await response.body?.cancel();
    return response.status < 500;
  } catch {
    return false;
  }
}
