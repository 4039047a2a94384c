const usualIdleMs = 30_000;

interface Activity {
  /** The calls that are under way, with their start times on the clock of `performance.now`. */
  readonly calls: Map<string, number>;
  idleTimer?: NodeJS.Timeout;
}

/** Which threads use the computer: from the start of a call until a while after the end of the last one. */
export class ComputerUseTracker {
  private readonly activities = new Map<string, Activity>();
  private readonly onChange: (threadIds: readonly string[]) => void;
  private readonly idleMs: number;

  constructor(onChange: (threadIds: readonly string[]) => void, idleMs = usualIdleMs) {
    this.onChange = onChange;
    this.idleMs = idleMs;
  }

  /** In the order in which they began. */
  threads(): readonly string[] {
    return [...this.activities.keys()];
  }

  beginCall(threadId: string, toolCallId: string): void {
    const known = this.activities.get(threadId);
    const activity: Activity = known ?? { calls: new Map() };
    clearTimeout(activity.idleTimer);
    activity.calls.set(toolCallId, performance.now());
    this.activities.set(threadId, activity);
    if (!known) this.onChange(this.threads());
  }

  /** Returns when the call began, or undefined for one that isn't under way. */
  endCall(threadId: string, toolCallId: string): number | undefined {
    const activity = this.activities.get(threadId);
    const startedAt = activity?.calls.get(toolCallId);
    if (activity?.calls.delete(toolCallId) && activity.calls.size === 0) {
      activity.idleTimer = setTimeout(() => this.end(threadId), this.idleMs).unref();
    }
    return startedAt;
  }

  end(threadId: string): void {
    clearTimeout(this.activities.get(threadId)?.idleTimer);
    if (this.activities.delete(threadId)) this.onChange(this.threads());
  }
}
