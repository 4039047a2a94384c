/*
 * Runs a hook until it settles or the turn is aborted, and turns its failure into a notice and an
 * undefined result.
 */
import { errorMessage } from "../shared/errors.ts";
import type { Turn } from "./turn.ts";
import { untilAborted } from "./until-aborted.ts";

/** A failing hook does not stop the agent. */
export async function callHook<T>(turn: Turn, hook: () => T | Promise<T>): Promise<T | undefined> {
  turn.signal.throwIfAborted();
  try {
    // The async wrapper turns a synchronous throw into a rejection.
    return await untilAborted(turn.signal, (async () => hook())());
  } catch (error) {
    // An abort must end the turn, not be reported as a failed hook.
    turn.signal.throwIfAborted();
    const message = `A hook failed: ${errorMessage(error)}`;
    turn.emit({ type: "notice", message, displayRole: "status", reason: "hook_failed" });
    return undefined;
  }
}
