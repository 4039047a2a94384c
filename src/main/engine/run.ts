/**
 * The time from a person's message to the end of everything that it set off. A run is its own token:
 * whoever has waited for something tests its signal before going on. The signal is aborted when the run
 * has ended, in whatever way, and every process, request and file change of the run ends with it.
 */
export class Run {
  /** The person's message; absent while it is still being checked whether the run may begin. */
  itemId?: string;
  /** The agent has had its last word, and what belongs to the end of a run is under way. */
  isCompleting = false;
  /** The person has agreed to the plan that the agent proposed. */
  isPlanApproved = false;
  /** Each run warns of its budget once. */
  hasWarnedOfBudget = false;
  /** What the agent's editing tools have touched, relative to the working folder. */
  readonly editedFiles = new Set<string>();

  private readonly controller = new AbortController();

  get signal(): AbortSignal {
    return this.controller.signal;
  }

  get isOver(): boolean {
    return this.signal.aborted;
  }

  /** Answers false when it had ended before: only the first one to end a run reports it. */
  end(): boolean {
    if (this.isOver) return false;
    this.controller.abort(new DOMException("The run has ended.", "AbortError"));
    return true;
  }
}
