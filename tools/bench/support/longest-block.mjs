// Loaded into the main process with --import. Writes the longest event loop block to the file named in its
// URL. SIGUSR2 resets it.
import { readFileSync, writeFileSync } from "node:fs";

const path = String(new URL(import.meta.url).searchParams.get("file"));

/** On a busy machine the process is often descheduled, so only CPU time counts. */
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
