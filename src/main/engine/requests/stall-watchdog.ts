/*
 * Wraps a fetch so that silence ends it. One timer runs until the response arrives, then another
 * starts again with each piece of the body. Both abort the same controller, whose signal is joined
 * with the caller's. The body passes through a new stream, where each read can be timed and a
 * stall can be reported to the reader.
 */
import type { ModelFetch } from "../../../agent/agent.ts";

export const stallLimits = { headersMs: 120_000, idleMs: 180_000 };

/** The conversation recognises the beginning of its message. */
class StallError extends Error {
  override readonly name = "StallError";

  constructor(limitMs: number, phase: "waiting for the response" | "streaming") {
    const seconds = Math.round(limitMs / 1000);
    super(`No data from Tavrino for ${seconds} s while ${phase}; the connection was closed.`);
  }
}

/** Closes a connection that has gone silent, so that the run doesn't hang. */
export function createStallWatchdogFetch(inner: ModelFetch, limits = stallLimits): ModelFetch {
  return async (url, request) => {
    const stall = new AbortController();
    const signal = AbortSignal.any([request.signal, stall.signal]);
    // unref lets the process exit while a timer is pending.
    const watch = (limitMs: number, phase: "waiting for the response" | "streaming") =>
      setTimeout(() => stall.abort(new StallError(limitMs, phase)), limitMs).unref();

    const headersTimer = watch(limits.headersMs, "waiting for the response");
    let response: Response;
    try {
      response = await inner(url, { ...request, signal });
    } catch (error) {
      // After a stall the caller gets the StallError, whatever the inner fetch threw. If the
      // caller has aborted, the inner error passes through.
      throw stall.signal.aborted && !request.signal.aborted ? stall.signal.reason : error;
    } finally {
      clearTimeout(headersTimer);
    }
    if (!response.body) return response;

    const reader = response.body.getReader();
    let idleTimer = watch(limits.idleMs, "streaming");
    const body = new ReadableStream<Uint8Array>({
      start(controller) {
        // A read that is under way doesn't end by itself when the connection is silent.
        stall.signal.addEventListener("abort", () => controller.error(stall.signal.reason));
      },
      async pull(controller) {
        try {
          const { done, value } = await reader.read();
          clearTimeout(idleTimer);
          // The abort listener has already put the stream into its error state, and closing or
          // enqueuing would then throw.
          if (stall.signal.aborted) return;
          if (done) return controller.close();
          idleTimer = watch(limits.idleMs, "streaming");
          controller.enqueue(value);
        } catch (error) {
          clearTimeout(idleTimer);
          if (!stall.signal.aborted) controller.error(error);
        }
      },
      cancel(reason) {
        clearTimeout(idleTimer);
        return reader.cancel(reason);
      },
    });
    const { status, statusText, headers } = response;
    return new Response(body, { status, statusText, headers });
  };
}
