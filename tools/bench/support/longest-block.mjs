// Runs within the main process, which loads it with --import. It writes to the file named in its address how
// long, at most, the event loop was kept from turning. SIGUSR2 begins anew.
import { readFileSync, writeFileSync } from "node:fs";

const path = String(new URL(import.meta.url).searchParams.get("file"));

/** On a busy machine the process is often kept waiting itself. Only what it computes counts. */
function computedMs() {
  if (process.platform !== "linux") return performance.now();
  return Number(readFileSync("/proc/self/schedstat", "latin1").split(" ")[0]) / 1e6;
}

let last = computedMs();
let longest = 0;
setInterval(() => {
  const now = computedMs();
  longest = Math.max(longest, now - last);
  last = now;
}, 2).unref();
setInterval(() => writeFileSync(path, String(longest)), 200).unref();
process.on("SIGUSR2", () => {
  longest = 0;
});
