import { randomUUID } from "node:crypto";
import { untilAborted } from "../../../agent/until-aborted.ts";
import type { HiddenPage } from "../../../desktop/computer-facilities.ts";
import type { Desktop } from "../../../desktop/desktop.ts";
import { errorMessage } from "../../../shared/errors.ts";
import { isRecord } from "../../../shared/is-record.ts";
import type { FromWorker, Outcome, ScriptBridge, ScriptChannel } from "./protocol.ts";
import { bridgeSource, scriptPageHtml } from "./script-page.ts";

const usualIdleMs = 60_000;
const endedText = "the page that runs scripts has ended";

/**
 * Runs each script in a worker of its own, in a hidden page that is kept for the next script. Scripts that run
 * at the same time get a page each, because one that runs out of memory takes its page along.
 */
export class ScriptSandbox {
  private readonly desktop: Pick<Desktop, "openHiddenPage">;
  private readonly idleMs: number;
  private readonly pages = new Set<HiddenPage>();
  /** The pages without a run, each with the timer that closes it. */
  private readonly idle = new Map<HiddenPage, NodeJS.Timeout>();

  constructor(desktop: Pick<Desktop, "openHiddenPage">, idleMs = usualIdleMs) {
    this.desktop = desktop;
    this.idleMs = idleMs;
  }

  /** Returns the script's value, and rejects with its error or with the signal's reason. */
  async run(code: string, channel: ScriptChannel, signal: AbortSignal): Promise<unknown> {
    signal.throwIfAborted();
    const running = this.takePage().then((page) =>
      runIn(page, code, channel, signal).finally(() => this.release(page, signal.aborted)),
    );
    return untilAborted(signal, running);
  }

  /** Scripts that are running fail. The next one opens a page again. */
  close(): void {
    for (const page of this.pages) this.closePage(page);
  }

  private async takePage(): Promise<HiddenPage> {
    for (const [page, timer] of this.idle) {
      clearTimeout(timer);
      this.idle.delete(page);
      return page;
    }
    const page = await this.desktop.openHiddenPage(scriptPageHtml);
    page.run(bridgeSource);
    this.pages.add(page);
    void page.gone.then(() => this.closePage(page));
    return page;
  }

  /** A stopped script may go on for a moment, so no other one gets its page. */
  private release(page: HiddenPage, wasStopped: boolean): void {
    if (wasStopped || !this.pages.has(page)) this.closePage(page);
    else this.idle.set(page, setTimeout(() => this.closePage(page), this.idleMs).unref());
  }

  private closePage(page: HiddenPage): void {
    clearTimeout(this.idle.get(page));
    this.idle.delete(page);
    this.pages.delete(page);
    page.close();
  }
}

async function runIn(
  page: HiddenPage,
  code: string,
  channel: ScriptChannel,
  signal: AbortSignal,
): Promise<unknown> {
  signal.throwIfAborted();
  const runId = randomUUID();
  let unsubscribe = () => {};
  const result = new Promise((resolve, reject) => {
    void page.gone.then(() => reject(new Error(endedText)));
    unsubscribe = page.onMessage((text) => {
      const { runId: sender, message }: { runId: string; message: FromWorker } = JSON.parse(text);
      if (sender !== runId) return;
      if (message.kind === "log") channel.log(String(message.text));
      else if (message.kind === "call") {
        void outcomeOf(channel, message).then((answer) => post(page, "answer", runId, answer));
      } else if (message.outcome.ok) resolve(message.outcome.value);
      else reject(new Error(message.outcome.error));
    });
  });
  post(page, "start", runId, code);
  try {
    return await untilAborted(signal, result);
  } finally {
    unsubscribe();
    post(page, "stop", runId);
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
