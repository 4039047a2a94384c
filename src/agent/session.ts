import { errorMessage } from "../shared/errors.ts";
import type { AgentSetup, RequestToolApproval } from "./agent.ts";
import { callHook } from "./call-hook.ts";
import type { Conversation } from "./conversation.ts";
import type { AgentEvent } from "./events.ts";
import type { HistoryMessage } from "./history.ts";
import type { HistoryLog, LogEntry } from "./history-log.ts";
import { runTurn } from "./run-turn.ts";
import type { Turn, TurnOutcome } from "./turn.ts";

export interface SessionParts {
  readonly id: string;
  readonly agent: AgentSetup;
  readonly conversation: Conversation;
  readonly log: HistoryLog;
  readonly requestToolApproval: RequestToolApproval;
  readonly publish: (event: AgentEvent) => void;
}

interface RunningTurn {
  readonly controller: AbortController;
  readonly steering: HistoryMessage[];
  /** False once the agent has given its final answer. */
  takesSteering: boolean;
  /** Settles when all of the turn's work has ended. */
  end?: Promise<TurnOutcome>;
}

/** A conversation with one agent, which works on one turn at a time. */
export class Session {
  private turn?: RunningTurn;
  private runCount = 0;
  /** The history is only on the disk. */
  private isReleased = false;
  private agent: AgentSetup;
  private readonly parts: SessionParts;

  constructor(parts: SessionParts) {
    this.parts = parts;
    this.agent = parts.agent;
  }

  get isWorking(): boolean {
    return this.turn !== undefined;
  }

  /** Undefined after `release`. */
  get messages(): readonly HistoryMessage[] | undefined {
    return this.isReleased ? undefined : this.parts.conversation.messages;
  }

  /** Frees the memory that the history of an idle session takes. The next turn reads it again. */
  release(): void {
    if (this.turn || this.isReleased || !this.parts.log.isWritten) return;
    this.isReleased = true;
    this.parts.conversation.hold([]);
  }

  /** Runs one turn. The previous turn must have ended, or have been aborted. */
  async run(message: HistoryMessage, checkpoint?: string, tools?: AgentSetup["tools"]): Promise<TurnOutcome> {
    const previous = this.turn;
    if (previous && !previous.controller.signal.aborted) throw new Error("The agent is still at work.");
    if (tools) this.agent = { ...this.agent, tools };
    const turn: RunningTurn = { controller: new AbortController(), steering: [], takesSteering: true };
    this.turn = turn;
    const run = { kind: "run", count: ++this.runCount, checkpoint } as const;
    turn.end = Promise.allSettled([previous?.end]).then(() => this.work(turn, run, message));
    return turn.end;
  }

  /** Returns false if the message comes too late for the turn. */
  steer(message: HistoryMessage): boolean {
    if (!this.turn?.takesSteering || this.turn.controller.signal.aborted) return false;
    this.turn.steering.push(message);
    return true;
  }

  /** Does not await the turn's own callbacks, so they may call this without a deadlock. */
  async abort(reason: string): Promise<void> {
    const turn = this.turn;
    turn?.controller.abort(new DOMException(reason, "AbortError"));
    // The turn's failure is reported to whoever started it.
    await Promise.allSettled([turn?.end]);
  }

  private async work(turn: RunningTurn, run: LogEntry, message: HistoryMessage): Promise<TurnOutcome> {
    const { signal } = turn.controller;
    // A stopped agent emits no more events.
    const emit = (event: AgentEvent) => {
      if (!signal.aborted) this.parts.publish(event);
    };
    let failure: unknown;
    try {
      await this.recall();
      // Together they take one write, for which the request waits.
      await Promise.all([this.parts.log.append(run), this.parts.conversation.append(message)]);
      await this.answer(turn, emit);
    } catch (error) {
      failure = error;
    }
    turn.takesSteering = false;
    try {
      await this.leaveInOrder(turn, signal.aborted ? signal.reason : failure);
    } catch (error) {
      failure ??= error;
    }
    // From here on the next turn may begin, also from within a listener.
    if (this.turn === turn) this.turn = undefined;
    if (signal.aborted) return "aborted";
    if (failure) {
      emit({ type: "error", error: errorMessage(failure) });
      throw failure;
    }
    emit({ type: "done" });
    return "done";
  }

  private async recall(): Promise<void> {
    if (!this.isReleased) return;
    const { id, conversation, log } = this.parts;
    const stored = await log.read();
    if (!stored) throw new Error(`The history of session ${id} is gone.`);
    conversation.hold(stored.messages);
    this.isReleased = false;
  }

  private async answer(turn: RunningTurn, emit: (event: AgentEvent) => void): Promise<void> {
    const { agent } = this;
    const { id, conversation, requestToolApproval } = this.parts;
    const { steering, controller } = turn;
    const context: Turn = {
      agent,
      conversation,
      requestToolApproval,
      emit,
      sessionId: id,
      signal: controller.signal,
      takeSteering: (isLastWord) => {
        if (isLastWord && steering.length === 0) turn.takesSteering = false;
        return steering.splice(0);
      },
    };
    await runTurn(context);
    await callHook(context, () => agent.hooks?.afterRun?.());
  }

  /** However the turn ended, the next request must find a conversation that the gateway accepts. */
  private async leaveInOrder({ steering }: RunningTurn, reason: unknown): Promise<void> {
    await this.parts.conversation.closeToolCalls(errorMessage(reason));
    await this.parts.conversation.append(...steering);
  }
}
