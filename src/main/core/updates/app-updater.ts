import type { InstallAnswer, UpdateOffer, UpdateStatus } from "../../../shared/system/updates.ts";
import type { UpdateClient, UpdateDownload } from "./update-client.ts";

const waitingPollMs = 3_000;

export interface AppUpdaterOptions {
  /** Absent in a build that only shows offers. */
  readonly client: UpdateClient | undefined;
  onStatus(status: UpdateStatus): void;
  runningTasks(): number;
  /** The ordinary quit, which ends in `finishInstall` unless the person cancels it to keep unsaved text. */
  quit(): Promise<void>;
  /** Starts the application again once this process has ended. */
  relaunch(): void;
}

/** Downloads the offered version, and installs it when the application restarts or quits. */
export class AppUpdater {
  private readonly options: AppUpdaterOptions;
  private status: UpdateStatus = { phase: "idle" };
  private pendingInstall = false;
  private isQuitting = false;
  /** Aborted when the version that it downloads is no longer wanted. */
  private wanted: AbortController | undefined;
  /** The client's operations run one after the other. */
  private work: Promise<void> = Promise.resolve();
  private waitingTimer: NodeJS.Timeout | undefined;

  constructor(options: AppUpdaterOptions) {
    this.options = options;
  }

  current(): UpdateStatus {
    return this.status;
  }

  /** Whether the person can leave this offer to the application. */
  handles({ version, feedUrl }: UpdateOffer): boolean {
    const hasFailed = this.status.phase === "failed" && this.status.version === version;
    return this.options.client !== undefined && feedUrl !== null && !hasFailed;
  }

  withdraw(versions: ReadonlySet<string>): void {
    if (this.status.phase === "idle" || !versions.has(this.status.version)) return;
    this.wanted?.abort();
    this.pendingInstall = false;
    this.setStatus({ phase: "idle" });
    this.work = this.work
      .then(() => this.options.client?.removeUnused())
      .catch((error: unknown) => console.error("A withdrawn update could not be removed:", error));
  }

  sync({ version, feedUrl }: UpdateOffer): void {
    const { client } = this.options;
    const { status } = this;
    const isUnderWay =
      (status.phase === "downloading" || status.phase === "ready") && status.version === version;
    if (!client || !feedUrl || isUnderWay || this.pendingInstall || this.isQuitting) return;
    this.wanted?.abort();
    this.wanted = new AbortController();
    const { signal } = this.wanted;
    this.setStatus({ phase: "downloading", version, percent: 0 });
    this.work = this.work.then(() => this.download(client, { version, feedUrl, signal }));
  }

  install(force: boolean): InstallAnswer {
    if (this.status.phase !== "ready") return "unavailable";
    const waitingFor = this.options.runningTasks();
    if (force || waitingFor === 0) {
      void this.restart();
      return "restarting";
    }
    if (waitingFor !== this.status.waitingFor) this.setStatus({ ...this.status, waitingFor });
    this.waitingTimer ??= setInterval(() => this.install(false), waitingPollMs).unref();
    return "waiting";
  }

  cancelInstall(): void {
    this.stopWaiting();
    if (this.status.phase === "ready") this.setStatus({ phase: "ready", version: this.status.version });
  }

  /** The last step of every quit. */
  async finishInstall(): Promise<void> {
    this.beginQuit();
    await this.work;
    try {
      if (this.status.phase === "ready") await this.options.client?.activate(this.status.version);
    } finally {
      // Who asked for a restart gets one, if only of the old version.
      if (this.pendingInstall) this.options.relaunch();
    }
  }

  /** The first step of every quit: tasks that end now must not turn it into a restart. */
  beginQuit(): void {
    this.isQuitting = true;
    this.stopWaiting();
    this.wanted?.abort();
  }

  private async restart(): Promise<void> {
    this.stopWaiting();
    this.pendingInstall = true;
    await this.options.quit();
    if (this.isQuitting) return;
    this.pendingInstall = false;
    this.cancelInstall();
  }

  private async download(client: UpdateClient, download: Omit<UpdateDownload, "onProgress">): Promise<void> {
    const { version, signal } = download;
    const report = (status: UpdateStatus) => {
      if (!signal.aborted) this.setStatus(status);
    };
    let shownPercent = 0;
    try {
      await client.download({
        ...download,
        onProgress(percent) {
          if (percent !== shownPercent) report({ phase: "downloading", version, percent });
          shownPercent = percent;
        },
      });
      report({ phase: "ready", version });
    } catch (error) {
      if (!signal.aborted) console.error(`Version ${version} could not be downloaded:`, error);
      report({ phase: "failed", version });
    }
  }

  private setStatus(status: UpdateStatus): void {
    if (status.phase !== "ready") this.stopWaiting();
    this.status = status;
    this.options.onStatus(status);
  }

  private stopWaiting(): void {
    clearInterval(this.waitingTimer);
    this.waitingTimer = undefined;
  }
}
