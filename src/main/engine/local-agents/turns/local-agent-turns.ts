/*
 * Runs the turns of threads that are handled by an agent program, and keeps at most one session
 * per thread between them. A turn finds or creates the session, opens it, sets model and mode, and
 * then prompts; meanwhile updates flow into a transcript and permission requests to
 * answerPermission. The session map is shared by turns, cancelling, mode changes and closing, and
 * its order decides which idle sessions go first. An aborted run leaves takeTurn as a thrown
 * error, while a failing session or prompt becomes a "failed" result.
 */
import type { StopReason } from "@agentclientprotocol/sdk";
import { untilAborted } from "../../../../agent/until-aborted.ts";
import {
  localAgentCatalog,
  localAgentOf,
  preferredAgentModel,
} from "../../../../shared/system/local-agent-catalog.ts";
import type { LocalAgentId } from "../../../../shared/system/local-agents.ts";
import { translate } from "../../../../shared/texts/translate.ts";
import type { SettingsStore } from "../../../core/store/settings-store.ts";
import type { Approvals } from "../../approvals/approvals.ts";
import type { LocalAgentThreads, LocalPrompt, LocalTurnEnd } from "../../engine-parts.ts";
import type { LiveThread } from "../../live-thread.ts";
import type { Run } from "../../run.ts";
import type { AgentPrograms } from "../discovery/agent-programs.ts";
import {
  AgentMissingError,
  AgentTimeoutError,
  describeAgentError,
  isAuthRequiredError,
} from "../protocol/agent-errors.ts";
import type { LocalAgentSession, PromptImage } from "../protocol/local-agent-session.ts";
import { withDeadline } from "../protocol/with-deadline.ts";
import { answerPermission } from "./answer-permission.ts";
import { carryOverPrompt } from "./carry-over.ts";
import { describeTurnFailure, isSubscriptionLimitText } from "./turn-notices.ts";
import { TurnTranscript } from "./turn-transcript.ts";

export interface LocalAgentTurnsOptions {
  readonly settings: SettingsStore;
  readonly approvals: Approvals;
  readonly programs: Pick<AgentPrograms, "launchSpec">;
}

interface ThreadSession {
  readonly session: LocalAgentSession;
  readonly agent: LocalAgentId;
  /** The stored key with which its process was started. */
  readonly key: string | null;
  /** It has had a turn, and so knows the conversation. */
  knowsThread: boolean;
  /** Present from the prompt to the end of the turn. */
  transcript?: TurnTranscript | undefined;
  /**
   * Set by the latest cancel. The next turn waits for it before it looks at the session.
   */
  cancelling?: Promise<void>;
}

const openTimeoutMs = 60_000;
/** Each agent is a process of hundreds of megabytes. */
const mostIdleAgents = 8;

/** The sessions of threads whose agent is another program on this computer. */
export class LocalAgentTurns implements LocalAgentThreads {
  private readonly options: LocalAgentTurnsOptions;
  /** The one that was used last comes last. */
  private readonly sessions = new Map<LiveThread, ThreadSession>();

  constructor(options: LocalAgentTurnsOptions) {
    this.options = options;
  }

  async takeTurn(thread: LiveThread, run: Run, prompt: LocalPrompt): Promise<LocalTurnEnd> {
    const agent = localAgentOf(thread.summary.modelId);
    if (!agent) throw new Error(translate("core.localAgents.unknown"));
    const name = localAgentCatalog[agent].name;
    try {
      const open = await this.prepare(thread, run, agent);
      const stopReason = await this.prompt(thread, run, open, prompt);
      // Past this line the run was not aborted, so "cancelled" below is a stop that only the agent
      // reported.
      run.signal.throwIfAborted();
      if (stopReason === "cancelled") return { kind: "stopped" };
      const warnings = [stopWarning(stopReason, name), this.limitWarning(lastAnswer(thread, run), name)];
      return { kind: "done", warnings: warnings.filter((text) => text !== undefined) };
    } catch (error) {
      // An abort wins over whatever error it caused: its reason is thrown, and the session is
      // neither judged nor closed here.
      run.signal.throwIfAborted();
      // The next message gets a new process, which sees a sign-in made meanwhile.
      const open = this.sessions.get(thread);
      const isSound = open?.session.isAlive && !(error instanceof AgentTimeoutError);
      // The session survives a failure only if it is alive, did not time out, has completed a
      // prompt before and needs no sign-in. One that failed at its first prompt is therefore
      // replaced, and the new one is given the earlier conversation again.
      if (!isSound || !open?.knowsThread || isAuthRequiredError(error)) await this.close(thread);
      const warning = this.limitWarning(describeAgentError(error), name);
      return { kind: "failed", error: describeTurnFailure(agent, error), warnings: warning ? [warning] : [] };
    }
  }

  async cancel(thread: LiveThread): Promise<void> {
    const open = this.sessions.get(thread);
    if (!open) return;
    // Codex keeps a command running after its turn was cancelled.
    const runsCommand = open.transcript
      ?.openCalls()
      .some(({ kind, status }) => kind === "execute" && status === "running");
    // Stored before it is awaited, so that a turn that starts in the meantime can find it and
    // wait.
    open.cancelling = runsCommand ? open.session.close() : open.session.cancel();
    await open.cancelling;
  }

  async applyMode(thread: LiveThread): Promise<void> {
    const open = this.sessions.get(thread);
    if (!open?.session.isAlive) return;
    // The guard already judges by the new mode, and the next turn fails if the agent still refuses it.
    await open.session.applyMode(thread.mode).catch((error: unknown) => {
      console.error(`The mode of ${open.agent} could not be changed:`, error);
    });
  }

  async close(thread: LiveThread): Promise<void> {
    const open = this.sessions.get(thread);
    await open?.session.close();
    // While the old session was closing, a new turn may have put another one in its place. That
    // one must stay in the map.
    if (this.sessions.get(thread) === open) this.sessions.delete(thread);
  }

  /** Returns a session that is in the thread's mode. Some agents start in one that deletes without asking. */
  private async prepare(thread: LiveThread, run: Run, agent: LocalAgentId): Promise<ThreadSession> {
    const { settings } = this.options;
    const open = await this.sessionFor(thread, run, agent);
    const { session } = open;
    // Both steps run at every turn, also for a session that is reused, so a changed model
    // preference takes effect with the next message. They share one deadline.
    const setUp = async () => {
      await session.open(open.key !== null);
      await session.applyModel(preferredAgentModel(settings.prefs().localAgentModels, agent));
    };
    await withDeadline(openTimeoutMs, run.signal, setUp());
    // Agents change files without asking first, so the snapshot for undo has to be complete.
    await untilAborted(run.signal, thread.recording);
    // The mode can change while the agent is still taking on the previous one. If it goes from
    // "auto" to "plan" during the first pass, applied is "auto" and a second pass sends "plan";
    // the loop ends once the mode sent is still the thread's. Each pass has a deadline of its own.
    for (let applied: string | undefined; applied !== thread.mode; ) {
      applied = thread.mode;
      await withDeadline(openTimeoutMs, run.signal, session.applyMode(thread.mode));
    }
    return open;
  }

  private async sessionFor(thread: LiveThread, run: Run, agent: LocalAgentId): Promise<ThreadSession> {
    const { settings, programs } = this.options;
    const key = settings.localAgentKey(agent);
    // A stop just before may still have to decide whether the session lives on.
    await untilAborted(run.signal, this.sessions.get(thread)?.cancelling);
    // Looked up only after the wait, since the cancel may have ended the session. A different
    // agent or a changed key also rules out reuse, because the key was given to the process when
    // it started.
    const known = this.sessions.get(thread);
    if (known?.session.isAlive && known.agent === agent && known.key === key) {
      this.keep(thread, known);
      return known;
    }

    const [spec, { LocalAgentSession }] = await Promise.all([
      programs.launchSpec(agent),
      import("../protocol/local-agent-session.ts"),
      this.close(thread),
    ]);
    // The run may have been stopped during the loading; then no session is created or entered in
    // the map.
    run.signal.throwIfAborted();
    if (!spec) throw new AgentMissingError();
    const open = { session: new LocalAgentSession(spec, thread.summary.cwd), agent, key, knowsThread: false };
    this.keep(thread, open);
    return open;
  }

  /** Closes those that have been idle for longest. The next turn of such a thread gets a new one. */
  private keep(thread: LiveThread, open: ThreadSession): void {
    // A Map keeps the place of a key that is set again, so the entry is deleted first to move it
    // to the end.
    this.sessions.delete(thread);
    this.sessions.set(thread, open);
    const idle = [...this.sessions.keys()].filter(({ run }) => !run);
    // The idle threads are in order of last use, so the slice leaves out the eight latest: of ten,
    // the first two are closed, and of eight or fewer, none. Threads with a run are not counted.
    // Nobody waits for the closing.
    for (const other of idle.slice(0, -mostIdleAgents)) void this.close(other);
  }

  private async prompt(thread: LiveThread, run: Run, open: ThreadSession, { text, images }: LocalPrompt) {
    run.signal.throwIfAborted();
    const agentName = localAgentCatalog[open.agent].name;
    // Has to be built before seedMessages is cleared below, because the preface may consist of
    // them.
    const preface = open.knowsThread ? "" : carryOver(thread, run, agentName);
    run.undelivered = undefined;
    thread.change({ seedMessages: undefined });
    const transcript = new TurnTranscript(thread);
    open.transcript = transcript;
    run.log.followReports(() => transcript.changingCalls());
    try {
      const stopReason = await open.session.prompt(preface + text, images.flatMap(parseDataUrl), {
        onUpdate: (update) => transcript.apply(update),
        onPermission: ({ toolCall, options }, withdrawn) =>
          answerPermission(this.options.approvals, thread, {
            agentName,
            call: transcript.showCall(toolCall),
            options,
            signal: AbortSignal.any([run.signal, withdrawn]),
          }),
        // Asked as a function, so that the answer reflects the calls open at that moment, not
        // those at the start of the prompt.
        mayBeSilent: () => transcript.openCalls().length > 0,
      });
      transcript.showWrittenPlan();
      // Reached whenever the prompt resolves, whatever its stop reason. If it throws, the former
      // value stays, and takeTurn uses that to decide whether to keep the session.
      open.knowsThread = true;
      return stopReason;
    } finally {
      // Also cleared after a failure, as cancel would otherwise judge by the commands of a turn
      // that is over.
      open.transcript = undefined;
    }
  }

  /**
   * Gets the last answer of a finished turn or the error of a failed one, as a limit can be
   * reported in either. The wording depends on whether a key is stored in the settings.
   */
  private limitWarning(text: string, agent: string): string | undefined {
    if (!isSubscriptionLimitText(text)) return undefined;
    const key = this.options.settings.hasKey() ? "limitReached" : "limitReachedNoAccount";
    return translate(`core.localAgents.${key}`, { agent });
  }
}

function carryOver(thread: LiveThread, run: Run, agent: string): string {
  const { items, seedMessages } = thread.state;
  // Leaves out the run's own item and what follows, as the new message is sent after the preface
  // anyway. With the run's item at index 2, the items 0 and 1 are carried over.
  const earlier = items.slice(
    0,
    items.findLastIndex(({ id }) => id === run.itemId),
  );
  const preface = carryOverPrompt(earlier, seedMessages);
  if (preface) thread.addNotice(translate("core.localAgents.contextCarried", { agent }), "info", run.itemId);
  return preface;
}

/**
 * Other stop reasons, such as "end_turn", give no warning.
 */
function stopWarning(stopReason: StopReason, agent: string): string | undefined {
  if (stopReason === "refusal") return translate("core.localAgents.refused", { agent });
  const isLimit = stopReason === "max_tokens" || stopReason === "max_turn_requests";
  return isLimit ? translate("core.localAgents.limit", { agent }) : undefined;
}

function lastAnswer({ state }: LiveThread, run: Run): string {
  // The search goes backwards and stops at the run's own item, so an answer of an earlier turn is
  // not taken for this one's. A turn without an answer gives an empty text.
  const item = state.items.findLast(({ kind, id }) => kind === "assistant" || id === run.itemId);
  return item?.kind === "assistant" ? item.text.trim() : "";
}

/**
 * The empty list makes flatMap drop a URL that doesn't match, such as one with a charset before
 * "base64". From "data:image/png;base64,AAAA" the head of 22 characters is cut off, which leaves
 * "AAAA" with the type "image/png".
 */
function parseDataUrl(url: string): PromptImage | readonly [] {
  const [head, mimeType] = /^data:([^;,]+);base64,/.exec(url) ?? [];
  return head && mimeType ? { mimeType, data: url.slice(head.length) } : [];
}
