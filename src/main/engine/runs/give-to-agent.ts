import { untilAborted } from "../../../agent/until-aborted.ts";
import { isLocalAgent } from "../../../shared/system/local-agent-catalog.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import type { Run } from "../run.ts";
import { beginTurn, type StartedTurn } from "../sessions/begin-turn.ts";
import type { Message } from "./add-message.ts";
import { completeRun } from "./complete-run.ts";
import { failRun } from "./fail-run.ts";
import { giveToLocalAgent } from "./give-to-local-agent.ts";

/**
 * Passes a message that is already in the thread to the agent. Resolves when the agent has started or failed
 * to; both show in the thread.
 */
export async function giveToAgent(
  context: EngineContext,
  thread: LiveThread,
  run: Run,
  message: Message,
): Promise<void> {
  if (isLocalAgent(thread.summary.modelId)) return void giveToLocalAgent(context, thread, run, message);
  try {
    const turn = await untilAborted(run.signal, beginTurn(context, thread, run, message));
    void followTurn(context, thread, run, turn);
  } catch (error) {
    failRun(context, thread, run, error);
  }
}

async function followTurn(
  context: EngineContext,
  thread: LiveThread,
  run: Run,
  turn: StartedTurn,
): Promise<void> {
  try {
    // Whoever aborts a turn has ended its run.
    if ((await turn.end) === "done" && !run.isOver) await completeRun(context, thread, run);
  } catch (error) {
    failRun(context, thread, run, error);
  }
}
