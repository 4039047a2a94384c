import { randomUUID } from "node:crypto";
import { readdir, readFile } from "node:fs/promises";
import { setTimeout as wait } from "node:timers/promises";
import { type Lazy, lazy } from "../lazy.ts";
import { endGroupWithUs, isGroupAlive, ownProcessMark } from "./end-with-us.ts";
import { isProcessAlive } from "./is-process-alive.ts";
import { endProcessTree } from "./run-child.ts";

/** A child that leads its own process group. A `ChildProcess` is one. */
export interface FamilyLeader {
  readonly pid?: number | undefined;
  readonly exitCode: number | null;
  readonly signalCode: string | null;
}

/** Every process that the leader starts inherits this variable, by which it can be found later. */
const markName = "AGENT_COMMAND_ID";
const endDelayMs = 250;
const lookAgainMs = 10;
const mostRounds = 20;

/** A child and every process that it starts. They all end with the application at the latest. */
export class ProcessFamily<Leader extends FamilyLeader> {
  readonly leader: Leader;
  private readonly mark = `${ownProcessMark}/${randomUUID()}`;

  /** `start` gets the environment with the family's mark in it. */
  constructor(env: NodeJS.ProcessEnv, start: (env: NodeJS.ProcessEnv) => Leader) {
    // A family within another one keeps the outer mark, too.
    this.leader = start({ ...env, [markName]: `${env[markName] ?? ""} ${this.mark}`.trim() });
    endGroupWithUs(this.leader.pid);
  }

  /** Whether any of them is still running. On Windows only the leader is checked. */
  async isAlive(): Promise<boolean> {
    return process.platform === "linux" ? (await this.markedProcesses()).length > 0 : this.hasGroup();
  }

  /** Ends them all, with SIGKILL if necessary. Resolves when they are gone. */
  async end(): Promise<void> {
    // The number of a group that has ended may by now belong to somebody else's.
    if (this.isLeaderAlive || (process.platform !== "linux" && this.hasGroup())) {
      endProcessTree(this.leader, endDelayMs);
    }
    const asked = await this.markedProcesses();
    sendSignal(asked, "SIGTERM");
    const isLeft = () => (process.platform === "linux" ? asked.some(isProcessAlive) : this.hasGroup());
    const forceAt = performance.now() + endDelayMs;
    while (isLeft() && performance.now() < forceAt) await wait(lookAgainMs);
    // While they are being ended, they may start others.
    for (let round = 0; round < mostRounds; round++) {
      const left = await this.markedProcesses();
      if (left.length === 0) return;
      sendSignal(left, "SIGKILL");
      await wait(lookAgainMs);
    }
  }

  private get isLeaderAlive(): boolean {
    return this.leader.exitCode === null && this.leader.signalCode === null;
  }

  private hasGroup(): boolean {
    const { pid } = this.leader;
    return pid !== undefined && (process.platform === "win32" ? this.isLeaderAlive : isGroupAlive(pid));
  }

  /** A daemon leaves its group but keeps its environment; "env -i" drops the environment but keeps the group. */
  private async markedProcesses(): Promise<readonly number[]> {
    if (process.platform !== "linux") return [];
    const { pid = 0 } = this.leader;
    // Once the leader has ended, its process id and group id may belong to an unrelated process.
    const hasGroup = this.hasGroup() && (this.isLeaderAlive || !isProcessAlive(pid));
    const isOurs = async ({ environment, group }: ListedProcess) =>
      environment.includes(this.mark) || (hasGroup && (await group.get()) === pid);
    const processes = await listProcesses();
    const marked = await Promise.all(processes.map(isOurs));
    return processes.filter((_, index) => marked[index]).map(({ id }) => id);
  }
}

interface ListedProcess {
  readonly id: number;
  readonly environment: string;
  readonly group: Lazy<number | undefined>;
}

let latestListing: Promise<unknown> = Promise.resolve();
let nextListing: Promise<readonly ListedProcess[]> | undefined;

/**
 * Returns a listing that begins after the call. Callers share it: each one reads hundreds of files, and ten
 * tasks that are stopped together would keep the main process busy for seconds.
 */
function listProcesses(): Promise<readonly ListedProcess[]> {
  if (nextListing) return nextListing;
  nextListing = latestListing.then(async () => {
    nextListing = undefined;
    const ids = (await readdir("/proc")).filter((name) => /^\d+$/.test(name));
    return Promise.all(
      ids.map(async (id) => ({
        id: Number(id),
        environment: await readProcessFile(id, "environ"),
        group: lazy(() => groupOf(id)),
      })),
    );
  });
  // A failure reaches the callers; the next listing only waits for this one.
  latestListing = nextListing.then(
    () => {},
    () => {},
  );
  return nextListing;
}

/** Empty for a process that has just ended, or belongs to another user. */
const readProcessFile = (id: string, name: string) =>
  readFile(`/proc/${id}/${name}`, "latin1").catch(() => "");

/** Undefined for a process that has ended. */
async function groupOf(id: string): Promise<number | undefined> {
  const status = await readProcessFile(id, "stat");
  const [state, , group] = status.slice(status.lastIndexOf(")") + 2).split(" ");
  return group && state !== "Z" ? Number(group) : undefined;
}

function sendSignal(processes: readonly number[], signal: NodeJS.Signals): void {
  for (const id of processes) {
    try {
      process.kill(id, signal);
    } catch {
      // It has just ended, or belongs to another user.
    }
  }
}
