// Loaded into the main process with --import. Writes the longest event loop block to the file named in its
// URL. SIGUSR2 resets it.
import { writeFileSync } from "node:fs";
import { computedMs } from "./computed-ms.mjs";

const path = String(new URL(import.meta.url).searchParams.get("file"));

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
