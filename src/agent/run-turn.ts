import { setMaxListeners } from "node:events";
import { userMessage } from "./history.ts";
import { modelRequests } from "./model-requests.ts";
import { runToolCalls } from "./tool-calls.ts";
import type { Turn } from "./turn.ts";

/**
 * Asks the model and runs its tool calls until it wants none and no steering message is waiting. Returns
 * false if the turn reached its request limit first.
 */
export async function runTurn(turn: Turn): Promise<boolean> {
  const { conversation, maxRequests = Number.POSITIVE_INFINITY } = turn;
  // Any number of calls may run in parallel, and each listens to this signal.
  setMaxListeners(0, turn.signal);
  const instructions = conversation.messages.slice(-1);
  const askModel = modelRequests(turn, instructions);
  for (let request = 1; ; request++) {
    const calls = await askModel();
    if (request >= maxRequests) return calls.length === 0;
    await runToolCalls(turn, calls);
    const isLastWord = calls.length === 0;
    const steering = turn.takeSteering(isLastWord);
    if (isLastWord && steering.length === 0) return true;
    instructions.push(...steering);
    await conversation.append(...steering);
    if (request + 1 === maxRequests) await conversation.append(userMessage(lastRequest));
  }
}

const lastRequest = "No more tool calls are possible. Answer now with what you have found so far.";
