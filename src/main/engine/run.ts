import type { RunEnding } from "../../shared/threads/thread.ts";
import type { CheckRound } from "./checks/check-round.ts";

/**
 * The time from a person's message to the end of everything that it set off. A run is its own token:
 * whoever has waited for something tests it before going on. Its signal is aborted when the run has ended,
 * in whatever way, and every process, request and file change of the run ends with it.
 */
export class Run {
  /** The person's message; absent while it is still open whether the run may begin at all. */
  itemId?: string;
  /** Set when no agent works but the thread itself is changed: it settles at the end of that. Never rejects. */
  occupation?: Promise<unknown>;
  /** The message, as long as the agent has not got it. */
  undelivered?: string;
  /** Absent while the agent works. */
  ending?: RunEnding;
  /** The person has agreed to the plan that the agent proposed. */
  isPlanApproved = false;
  /** Each run warns of its budget once. */
  hasWarnedOfBudget = false;
  /** What the agent's editing tools have touched, relative to the working folder. */
  readonly editedFiles = new Set<string>();
  /** The sub-agents at work, by the ids of their records. */
  readonly subagents = new Map<string, AbortController>();
  /** The items that still grow. */
  readonly growing: { text?: string; reasoning?: string } = {};
  /** Absent for a run that a person began, not the checks after another one. */
  readonly checkRound?: CheckRound;

  private readonly controller = new AbortController();

  constructor(checkRound?: CheckRound) {
    this.checkRound = checkRound;
  }

  get signal(): AbortSignal {
    return this.controller.signal;
  }

  /** The agent has had its last word, and what belongs to the end of a run is under way. */
  get isCompleting(): boolean {
    return this.ending === "done" && !this.isOver;
  }

  get isOver(): boolean {
    return this.signal.aborted;
  }

  /** Answers false when it had ended before: only the first one to end a run may report it. */
  end(): boolean {
    if (this.isOver) return false;
    this.controller.abort(new DOMException("The run has ended.", "AbortError"));
    return true;
  }
}
