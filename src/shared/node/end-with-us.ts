import { spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import type { Socket } from "node:net";

/** On Linux, a process with this text in its environment ends with us even after it has left its group. */
export const ownProcessMark = randomUUID();

/** Each line of input lists the groups. The input closes when this process ends, however that happens. */
const watcherScript = `
while read -r line; do groups=$line; done
for signal in TERM KILL; do
  marked=$(grep -lsF -e "$1" /proc/[0-9]*/environ | cut -d/ -f3)
  kill -s $signal -- $groups $marked
  sleep 0.3
done`;

const pruningMs = 5_000;
const groups = new Set<number>();
let watcherInput: Socket | undefined;

/** Ends the process group of a detached child when this process ends, also by a crash or SIGKILL. */
export function endGroupWithUs(groupId: number | undefined): void {
  // Windows ends a child that is not detached with its parent.
  if (groupId === undefined || process.platform === "win32") return;
  watcherInput ??= startWatcher();
  groups.add(groupId);
  sendGroups();
}

function startWatcher(): Socket {
  const args = ["-c", watcherScript, "sh", ownProcessMark];
  const watcher = spawn("/bin/sh", args, { cwd: "/", detached: true, stdio: ["pipe", "ignore", "ignore"] });
  const input = watcher.stdin as Socket;
  const report = (error: Error) => console.error("Commands may outlive a crash of the application:", error);
  watcher.on("error", report).unref();
  input.on("error", report).unref();
  // The number of a group that has ended may soon be somebody else's.
  setInterval(() => groups.size > 0 && sendGroups(), pruningMs).unref();
  return input;
}

function sendGroups(): void {
  for (const id of groups) if (!isGroupAlive(id)) groups.delete(id);
  if (watcherInput?.writable) watcherInput.write(`${[...groups].map((id) => -id).join(" ")}\n`);
}

export function isGroupAlive(groupId: number): boolean {
  try {
    return process.kill(-groupId, 0);
  } catch {
    return false;
  }
}
