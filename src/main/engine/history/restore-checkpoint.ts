import { textOf } from "../../../agent/history.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { Checkpoint, ThreadItem, UserItem } from "../../../shared/threads/thread-items.ts";
import { AgentSession } from "../agent-session.ts";
import { agentRules, agentRulesOnServer } from "../agent-texts.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { assertFolderExists } from "../runs/assert-folder-exists.ts";
import { changeForOthers } from "../runs/change-for-others.ts";
import { occupyThread } from "../runs/occupy-thread.ts";
import { agentSetup } from "../sessions/agent-setup.ts";
import { dropSession } from "../sessions/drop-session.ts";
import { modelConnection } from "../sessions/model-connection.ts";
import type { Snapshots } from "../snapshots/snapshots.ts";
import { stepsBack } from "./steps-back.ts";

/** Restores conversation and files to their state before the message. Returns its text. */
export async function restoreCheckpoint(
  context: EngineContext,
  snapshots: Snapshots,
  threadId: string,
  itemId: string,
): Promise<string> {
  const thread = await context.threads.load(threadId, context.settings.prefs().mode);
  return occupyThread(context, thread, translate("core.engine.errors.stopTaskFirst"), async () => {
    const item = thread.find("user", itemId);
    if (!item) throw new Error(translate("core.engine.errors.messageNotFound"));
    // The person has confirmed this. What they changed since goes to the trash.
    await restoreItem(context, snapshots, thread, item, true);
    thread.addNotice(translate("core.engine.notices.checkpointRestored"));
    return item.text;
  });
}

/** Whether the state before the message is known. */
export const hasCheckpoint = (item: UserItem): item is CheckpointItem =>
  item.checkpoint !== undefined && (item.run !== undefined || item.changedNothing === true);

type CheckpointItem = UserItem & { readonly checkpoint: Checkpoint };

/**
 * Call only while the thread is occupied. On any failure the thread is unchanged. Unless forced, it does
 * nothing if files have been changed since, and returns those.
 */
export async function restoreItem(
  context: EngineContext,
  snapshots: Snapshots,
  thread: LiveThread,
  item: UserItem,
  force: boolean,
): Promise<readonly string[]> {
  const { runtime, threads } = context;
  const { cwd } = thread.summary;
  await assertFolderExists(cwd, thread.summary);
  if (!hasCheckpoint(item) || (item.run && !(await snapshots.has(cwd, item.run.before)))) {
    throw new Error(translate("core.engine.errors.noCheckpoint"));
  }
  const session = await openEarlierSession(context, thread, item.checkpoint);
  let isRestored = false;
  try {
    const steps = await stepsBack(context, snapshots, thread, item, { andLater: true });
    const conflicts = await changeForOthers(context, cwd, () =>
      snapshots.restore(cwd, steps, { force, isFinal: true }),
    );
    if (conflicts.length > 0 && !force) return conflicts;
    isRestored = true;
  } finally {
    if (!isRestored) {
      await session.close();
      await runtime.stop(session.id);
    }
  }
  await dropSession(context, thread);
  thread.session = session;
  threads.bindSession(session.id, thread);
  thread.change({
    items: itemsBefore(thread, item.id),
    plan: [],
    sessionId: session.id,
    seedMessages: undefined,
    contextTokens: undefined,
  });
  return [];
}

/** The person may pin a message at any time, which makes a new record of it: only its id stays the same. */
export function itemsBefore({ state: { items } }: LiveThread, itemId: string): readonly ThreadItem[] {
  const before = items.slice(
    0,
    items.findIndex(({ id }) => id === itemId),
  );
  const last = before.at(-1);
  // It came with the message, and without that nothing goes on.
  const isResumption = last?.kind === "notice" && last.text === translate("core.engine.notices.resumed");
  return isResumption ? before.slice(0, -1) : before;
}

async function openEarlierSession(
  context: EngineContext,
  thread: LiveThread,
  checkpoint: Checkpoint,
): Promise<AgentSession> {
  const { runtime } = context;
  const session = new AgentSession(modelConnection(context, thread));
  const agent = await agentSetup(context, thread, session);
  const restored = await runtime.restore({ ...agent, ...checkpoint }).catch((error: unknown) => {
    throw new Error(translate("core.engine.errors.noCheckpoint"), { cause: error });
  });
  session.id = restored.sessionId;
  const said = await runtime.readLiveMessages(session.id);
  const rules = thread.summary.remote ? agentRulesOnServer : agentRules;
  session.isIntroduced = said?.some((message) => textOf(message).includes(rules)) ?? false;
  return session;
}
