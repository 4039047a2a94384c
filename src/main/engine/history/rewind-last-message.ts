import { translate } from "../../../shared/texts/translate.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { occupyThread } from "../runs/occupy-thread.ts";
import { stopThread } from "../runs/stop-thread.ts";
import { dropSession } from "../sessions/drop-session.ts";
import type { Snapshots } from "../snapshots/snapshots.ts";
import { digestHistory } from "./digest-history.ts";
import { hasCheckpoint, itemsBefore, restoreItem } from "./restore-checkpoint.ts";

/** With conflicts (files that have been changed since the run), nothing was taken back. */
export type RewindOutcome = RewoundMessage | { readonly conflicts: readonly string[] };

interface RewoundMessage {
  readonly text: string;
  /** The run had changed files, and they are still changed. */
  readonly filesKept: boolean;
}

/** Takes back the last message and its effects. With a time limit, only if it was sent that recently. */
export async function rewindLastMessage(
  context: EngineContext,
  snapshots: Snapshots,
  threadId: string,
  itemId: string,
  withinMs?: number,
  force = false,
): Promise<RewindOutcome> {
  const thread = await context.threads.load(threadId, context.settings.prefs().mode);
  requireLast(thread, itemId, withinMs);
  if (thread.run) await stopThread(context, threadId, "");
  return occupyThread(context, thread, translate("core.engine.errors.stopTaskFirst"), async () => {
    const item = requireLast(thread, itemId);
    const { seedMessages: seeds = [] } = thread.state;
    const others = seeds.filter((seed) => seed.itemId !== itemId);
    if (others.length < seeds.length) {
      // No agent has read it, so the history stays as it is.
      thread.change({
        items: itemsBefore(thread, itemId),
        seedMessages: others.length > 0 ? others : undefined,
      });
      return { text: item.text, filesKept: false };
    }
    if (hasCheckpoint(item)) {
      const conflicts = await restoreItem(context, snapshots, thread, item, force);
      return conflicts.length > 0 ? { conflicts } : { text: item.text, filesKept: false };
    }
    await dropSession(context, thread);
    const kept = itemsBefore(thread, itemId);
    // A message that joined a run has no record of its own.
    const records = kept.flatMap((each) => (each.kind === "user" && each.run) || []);
    const run = item.steered ? records.at(-1) : item.run;
    const seedMessages = digestHistory(kept);
    thread.change({
      items: kept,
      plan: [],
      sessionId: undefined,
      seedMessages: seedMessages.length > 0 ? seedMessages : undefined,
      contextTokens: undefined,
    });
    return { text: item.text, filesKept: (run?.files.length ?? 0) > 0 };
  });
}

function requireLast({ state }: LiveThread, itemId: string, withinMs = Number.POSITIVE_INFINITY) {
  const messages = state.items.filter((item) => item.kind === "user");
  const item = messages.find(({ id }) => id === itemId);
  if (!item) throw new Error(translate("core.engine.errors.messageNotFound"));
  if (item !== messages.at(-1)) throw new Error(translate("core.engine.errors.onlyLastMessage"));
  if (withinMs < Number.POSITIVE_INFINITY && Date.now() - (item.at ?? 0) > withinMs) {
    throw new Error(translate("core.engine.errors.takeBackExpired"));
  }
  return item;
}
