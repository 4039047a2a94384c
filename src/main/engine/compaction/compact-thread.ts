/*
 * Compacts a thread on request, while no run is going on in it. It holds the thread, gathers a
 * transcript, has a model sum it up, and only then drops the session and stores the summary as the
 * seed for the next one. Since the summary comes first, a failure up to that point leaves the
 * thread as it was. The result, the notice and the report of the run's end share the same cost.
 */
import { formatLocaleNumber } from "../../../shared/texts/numbers.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { occupyThread } from "../runs/occupy-thread.ts";
import { dropSession } from "../sessions/drop-session.ts";
import { estimateItemsTokens, estimateTokens } from "./estimate-tokens.ts";
import { toTranscript } from "./shorten-history.ts";
import { costText, summarize } from "./summarize.ts";

/**
 * A lower limit for the user's setting: 10 s still becomes 25,000 ms, while 60 s gives 60,000 ms.
 */
const leastTimeoutMs = 25_000;

export interface Compaction {
  /** In tokens, roughly. */
  readonly usedBefore: number;
  /**
   * Covers the summary's text alone, without the header and the acknowledgement that are seeded
   * with it.
   */
  readonly usedAfter: number;
  /** Null for a model without a price. */
  readonly costUsd: number | null;
}

/** Replaces the agent's history with a summary. The thread keeps all its items. */
export async function compactThread(context: EngineContext, threadId: string): Promise<Compaction> {
  const { threads, settings, onRunEnd } = context;
  const thread = await threads.load(threadId, settings.prefs().mode);
  const busyText = translate("core.engine.errors.compactWhileRunning");
  return occupyThread(context, thread, busyText, async (signal) => {
    const { state, summary } = thread;
    // The estimate from the items is used only if no count is stored; a stored 0 stands.
    const usedBefore = state.contextTokens ?? estimateItemsTokens(state.items);
    const timeoutMs = Math.max(leastTimeoutMs, settings.prefs().requestTimeoutSec * 1000);
    const transcript = await readTranscript(context, thread);
    const { text, costUsd } = await summarize(context, thread, transcript, { signal, timeoutMs });
    // The summary can arrive although a stop was asked for. This check has to come before the
    // session is dropped, so that a stopped compaction changes nothing.
    if (signal.aborted) throw new Error(translate("core.engine.stoppedNote"));
    await dropSession(context, thread);
    const usedAfter = estimateTokens(text);
    thread.change({
      sessionId: undefined,
      // An agent reads them: they are the same in every language of the interface.
      seedMessages: [
        { role: "user", content: `[Önceki konuşma özeti]\n${text}` },
        { role: "assistant", content: "Bağlam özetini aldım; kaldığımız yerden devam edebiliriz." },
      ],
      contextTokens: usedAfter,
    });
    const sizes = { before: formatLocaleNumber(usedBefore), after: formatLocaleNumber(usedAfter) };
    const cost = costText(context, costUsd);
    thread.addNotice(translate("core.engine.notices.compactedManual", { ...sizes, cost }));
    void threads.pushList();
    // A compaction is reported like a run of one request, so that its cost is passed on too.
    onRunEnd({ threadId, outcome: "done", modelId: summary.modelId, race: false, requests: 1, costUsd });
    return { usedBefore, usedAfter, costUsd };
  });
}

/** The agent's history, or the thread's items if its session is gone. */
async function readTranscript({ runtime }: EngineContext, { state }: LiveThread): Promise<string> {
  const said = state.sessionId ? await runtime.readLiveMessages(state.sessionId) : undefined;
  const messages = [...(said ?? []), ...(state.seedMessages ?? [])];
  // One message alone is no conversation to sum up, so the visible items are tried next.
  if (messages.length >= 2) return toTranscript(messages);
  const shown = state.items.flatMap((item) =>
    item.kind === "user" || item.kind === "assistant" ? [`[${item.kind}]: ${item.text}`] : [],
  );
  // Thrown before any model is asked, so this refusal costs nothing.
  if (shown.length < 2) throw new Error(translate("core.engine.errors.compactNotEnough"));
  return shown.join("\n\n");
}
