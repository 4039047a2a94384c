import { untilAborted } from "../../../../agent/until-aborted.ts";
import { AgentTimeoutError } from "./agent-errors.ts";

/** Settles like the work, but rejects when the time is up or the signal is aborted. */
export async function withDeadline<T>(timeoutMs: number, signal: AbortSignal, work: Promise<T>): Promise<T> {
  const deadline = new AbortController();
  const timer = setTimeout(() => deadline.abort(new AgentTimeoutError()), timeoutMs).unref();
  try {
    return await untilAborted(signal, untilAborted(deadline.signal, work));
  } finally {
    clearTimeout(timer);
  }
}
