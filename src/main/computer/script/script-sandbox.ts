import { randomUUID } from "node:crypto";
import type { HiddenPage } from "../../../desktop/computer-facilities.ts";
import type { Desktop } from "../../../desktop/desktop.ts";
import { errorMessage } from "../../../shared/errors.ts";
import { isRecord } from "../../../shared/is-record.ts";
import type { FromWorker, Outcome, ScriptBridge, ScriptChannel } from "./protocol.ts";
import { bridgeSource, scriptPageHtml } from "./script-page.ts";

const usualIdleMs = 60_000;

/** Runs each script in a worker of its own, in one hidden page that is open while scripts come. */
export class ScriptSandbox {
  private readonly desktop: Pick<Desktop, "openHiddenPage">;
  private readonly idleMs: number;
  private page: Promise<HiddenPage> | undefined;
  private readonly runs = new Map<string, (message: FromWorker) => void>();
  private idleTimer: NodeJS.Timeout | undefined;

  constructor(desktop: Pick<Desktop, "openHiddenPage">, idleMs = usualIdleMs) {
    this.desktop = desktop;
    this.idleMs = idleMs;
  }

  /** Returns the script's value, and rejects with its error or with the signal's reason. */
  run(code: string, channel: ScriptChannel, signal: AbortSignal): Promise<unknown> {
    const runId = randomUUID();
    let page: HiddenPage | undefined;
    let onAbort = () => {};
    clearTimeout(this.idleTimer);
    return new Promise((resolve, reject) => {
      signal.throwIfAborted();
      onAbort = () => reject(signal.reason);
      signal.addEventListener("abort", onAbort);
      this.runs.set(runId, (message) => {
        if (message.kind === "log") channel.log(String(message.text));
        else if (message.kind === "call") {
          const outcome = outcomeOf(channel, message);
          void outcome.then((answer) => page && post(page, "answer", runId, answer));
        } else if (message.outcome.ok) resolve(message.outcome.value);
        else reject(new Error(message.outcome.error));
      });
      this.openPage().then((opened) => {
        page = opened;
        if (this.runs.has(runId)) post(opened, "start", runId, code);
      }, reject);
    }).finally(() => {
      signal.removeEventListener("abort", onAbort);
      this.runs.delete(runId);
      if (page) post(page, "stop", runId);
      if (this.runs.size === 0) this.idleTimer = setTimeout(() => this.close(), this.idleMs).unref();
    });
  }

  /** Scripts that are running fail. The next one opens the page again. */
  close(): void {
    clearTimeout(this.idleTimer);
    // A failure to open was reported to the runs that waited for it.
    void this.page?.then(
      (page) => page.close(),
      () => {},
    );
    this.forgetPage();
  }

  private openPage(): Promise<HiddenPage> {
    if (this.page) return this.page;
    const opening = this.desktop.openHiddenPage(scriptPageHtml).then((page) => {
      page.run(bridgeSource);
      page.onMessage((text) => {
        const { runId, message }: { runId: string; message: FromWorker } = JSON.parse(text);
        this.runs.get(runId)?.(message);
      });
      return page;
    });
    this.page = opening;
    const onGone = (error?: unknown) => this.page === opening && this.forgetPage(error);
    void opening.then((page) => page.gone).then(onGone, onGone);
    return opening;
  }

  private forgetPage(reason: unknown = "the page that runs scripts has ended"): void {
    this.page = undefined;
    const outcome = { ok: false, error: errorMessage(reason) } as const;
    for (const receive of this.runs.values()) receive({ kind: "end", outcome });
  }
}

async function outcomeOf(
  channel: ScriptChannel,
  { method, args }: Extract<FromWorker, { kind: "call" }>,
): Promise<Outcome> {
  try {
    return { ok: true, value: (await channel.call(String(method), isRecord(args) ? args : {})) ?? null };
  } catch (error) {
    return { ok: false, error: errorMessage(error) };
  }
}

function post<Name extends keyof ScriptBridge>(
  page: HiddenPage,
  name: Name,
  ...args: Parameters<ScriptBridge[Name]>
): void {
  page.run(`orvaneScript.${name}(...${JSON.stringify(args)})`);
}
