import { readFileSync } from "node:fs";

/** A clock for blocks of the event loop. On a busy machine the process is often descheduled, so only CPU time counts. */
export function computedMs() {
  if (process.platform !== "linux") return performance.now();
  return Number(readFileSync("/proc/self/schedstat", "latin1").split(" ")[0]) / 1e6;
}
