import type { TakeoverRequest } from "../../../shared/system/browser.ts";

/** In epoch milliseconds. One that has not ended has no `until`. */
export interface Period {
  readonly from: number;
  readonly until?: number;
}

/** The steps that agents have handed to the person: those that wait, and when the person had the page. */
export class HandOvers {
  private waiting: readonly TakeoverRequest[] = [];
  private ended: readonly Period[] = [];
  private waitingSince: number | undefined;

  /** The latest request. When it has been answered, an earlier one that still waits takes its place. */
  get shown(): TakeoverRequest | null {
    return this.waiting.at(-1) ?? null;
  }

  /** What was typed into a page during these is kept from agents. */
  get periods(): readonly Period[] {
    return this.waitingSince === undefined ? this.ended : [...this.ended, { from: this.waitingSince }];
  }

  begin(request: TakeoverRequest): void {
    this.waiting = [...this.waiting, request];
    this.waitingSince ??= Date.now();
  }

  end(threadId: string): void {
    const answered = this.waiting.findLast((request) => request.threadId === threadId);
    this.waiting = this.waiting.filter((request) => request !== answered);
    if (this.waiting.length > 0 || this.waitingSince === undefined) return;
    this.ended = [...this.ended, { from: this.waitingSince, until: Date.now() }];
    this.waitingSince = undefined;
  }
}
