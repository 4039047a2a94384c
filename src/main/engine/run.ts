import type { RunEnding, SeedMessage } from "../../shared/threads/thread.ts";
import type { CheckRound } from "./checks/check-round.ts";
import { WorkLog } from "./runs/work-log.ts";

/** In which a request that has just been made gets a connection and is written. */
const requestHeadStartMs = 10;

/**
 * Everything that one message of the person starts. A run is its own token: code that has awaited something
 * checks it before continuing. Its signal is aborted when the run ends for any reason, which ends every
 * process, request and file change of the run.
 */
export class Run {
  /** The person's message; absent until it is clear that the run may begin. */
  itemId?: string;
  /**
   * Set when no agent is working but the thread itself is being changed; resolves when that is done. Never
   * rejects.
   */
  occupation?: Promise<unknown>;
  /** The message, until the agent has received it. */
  undelivered?: SeedMessage;
  /** Absent while the agent works. */
  ending?: RunEnding;
  /** The person has agreed to the plan that the agent proposed. */
  isPlanApproved = false;
  /** Each run warns of its budget once. */
  hasWarnedOfBudget = false;
  /** What the agent's editing tools have touched, relative to the working folder. */
  readonly editedFiles = new Set<string>();
  /** Tells the run's changes from those of others. */
  readonly log = new WorkLog();
  /** The sub-agents at work, by the ids of their records. */
  readonly subagents = new Map<string, AbortController>();
  /** The items that are still streaming. */
  readonly growing: { text?: string; reasoning?: string } = {};
  /** Set only for a run that the checks after another run have started. */
  readonly checkRound?: CheckRound;

  private readonly controller = new AbortController();
  private reportRequest = () => {};
  /** Resolves when the first request to the model is on its way, or when the run is over. */
  readonly firstRequest = new Promise<void>((resolve) => {
    this.reportRequest = resolve;
    this.signal.addEventListener("abort", () => resolve());
  });

  constructor(checkRound?: CheckRound) {
    this.checkRound = checkRound;
  }

  get signal(): AbortSignal {
    return this.controller.signal;
  }

  /** The agent has given its final answer, and the end-of-run work is under way. */
  get isCompleting(): boolean {
    return this.ending === "done" && !this.isOver;
  }

  get isOver(): boolean {
    return this.signal.aborted;
  }

  requestMade(): void {
    setTimeout(this.reportRequest, requestHeadStartMs);
  }

  /** Returns false if it had already ended: only the first caller may report the end. */
  end(): boolean {
    if (this.isOver) return false;
    this.controller.abort(new DOMException("The run has ended.", "AbortError"));
    return true;
  }
}
