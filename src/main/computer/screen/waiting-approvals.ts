import { setTimeout as wait } from "node:timers/promises";

const longestMs = 5 * 60_000;

/** The approvals that the person is being asked for, which takes them our windows. */
export class WaitingApprovals {
  private readonly waiting = new Map<
    string,
    { readonly until: number; readonly answered: AbortController }
  >();

  begin(approvalId: string): void {
    if (this.waiting.has(approvalId)) return;
    this.waiting.set(approvalId, {
      until: performance.now() + longestMs,
      answered: new AbortController(),
    });
  }

  end(approvalId: string): void {
    this.waiting.get(approvalId)?.answered.abort();
    this.waiting.delete(approvalId);
  }

  /** Resolves when the person has answered, or has had a few minutes for it: they may be away. */
  async answered(signal: AbortSignal): Promise<void> {
    for (const { until, answered } of this.waiting.values()) {
      const leftMs = until - performance.now();
      if (leftMs <= 0) continue;
      await wait(leftMs, undefined, { signal: AbortSignal.any([signal, answered.signal]) }).catch(() =>
        signal.throwIfAborted(),
      );
    }
  }
}
