import { setTimeout as wait } from "node:timers/promises";
import { isProcessAlive } from "../../../shared/node/is-process-alive.ts";
import { type ProcessFacts, processesOfSession } from "./processes.ts";

/**
 * First SIGHUP, as a closed window would send (some programs treat it as "reload"); then stronger signals.
 */
const steps = [
  ["SIGHUP", 500],
  ["SIGTERM", 1_500],
  ["SIGKILL", 500],
] as const;

/**
 * Ends a terminal's shell and everything that was started in it. What runs in the background and ignores the end of
 * its terminal, as with nohup, was meant to go on.
 */
export async function endSession(shellId: number): Promise<void> {
  let foreground: number | undefined;
  const mustEnd = ({ id, group, ignoresHangUp }: ProcessFacts) =>
    id === shellId || group === foreground || !ignoresHangUp;
  for (const [signal, patienceMs] of steps) {
    const processes = await processesOfSession(shellId);
    foreground ??= processes.find(({ id }) => id === shellId)?.foregroundGroup;
    const left = processes.filter(mustEnd).map(({ id }) => id);
    if (left.length === 0) return;
    for (const id of left) {
      send(id, signal);
      // A stopped process handles no signals until it continues.
      send(id, "SIGCONT");
    }
    const end = performance.now() + patienceMs;
    while (left.some(isProcessAlive) && performance.now() < end) await wait(20);
  }
}

function send(id: number, signal: NodeJS.Signals): void {
  try {
    process.kill(id, signal);
  } catch {
    // It has just ended, or belongs to another user.
  }
}
