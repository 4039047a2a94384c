import { performance } from "node:perf_hooks";
import { setTimeout as wait } from "node:timers/promises";

const quietMs = 1_000;
const maxUtilization = 0.02;
/** After these, V8 is about to do the same by itself. */
const maxAttempts = 15;

/**
 * Returns to the system the 10 MB that V8 has grown by while loading the program. The collection blocks for a
 * frame or two, so it waits for a second in which the process has nothing to do.
 */
export async function releaseStartupMemory(): Promise<void> {
  if (!process.features.inspector) return;
  for (let attempt = 0; attempt < maxAttempts; attempt++) {
    const before = performance.eventLoopUtilization();
    await wait(quietMs, undefined, { ref: false });
    if (performance.eventLoopUtilization(before).utilization < maxUtilization) return collectGarbage();
  }
}

/** Unlike `gc()`, this also shrinks the heap. The session is within the process, and opens no port. */
async function collectGarbage(): Promise<void> {
  const { Session } = await import("node:inspector");
  const session = new Session();
  session.connect();
  // Disconnecting from within the callback would deadlock V8.
  session.post("HeapProfiler.collectGarbage", () => setImmediate(() => session.disconnect()));
}
