import { readFileSync } from "node:fs";
import { errorCode } from "../errors.ts";

/** A process that has ended but was not yet collected by its parent does not count as alive. */
export function isProcessAlive(pid: number): boolean {
  try {
    process.kill(pid, 0);
  } catch (error) {
    // Someone else's process is alive, too.
    return errorCode(error) === "EPERM";
  }
  if (process.platform !== "linux") return true;
  try {
    return !/^\d+ \(.*\) Z/s.test(readFileSync(`/proc/${pid}/stat`, "latin1"));
  } catch {
    return false;
  }
}
