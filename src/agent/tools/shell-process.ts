import { type ChildProcess, spawn } from "node:child_process";
import { randomUUID } from "node:crypto";
import { once } from "node:events";
import { readdir, readFile } from "node:fs/promises";
import { constants } from "node:os";
import { setTimeout as wait } from "node:timers/promises";
import { endGroupWithUs, isGroupAlive, ownProcessMark } from "../../shared/node/end-with-us.ts";
import { isProcessAlive } from "../../shared/node/is-process-alive.ts";
import { endProcessTree } from "../../shared/node/run-child.ts";
import type { Platform } from "../../shared/system/platform.ts";
import { shellCommandSpec } from "../../shared/system/shell-commands.ts";
import { CommandOutput } from "./command-output.ts";

export interface ShellOptions {
  readonly cwd: string;
  readonly platform: Platform;
  readonly env: NodeJS.ProcessEnv;
  /** For a reader who wants more of the output than what a model is told. */
  readonly onOutput?: (chunk: Buffer) => void;
}

/** Every process that a command starts inherits this variable: by it they are found, wherever they hide. */
const markName = "AGENT_COMMAND_ID";
const endDelayMs = 250;
const lookAgainMs = 10;
const mostRounds = 20;
/** A command that floods its output is read this much at a time, so that everything else has its turn. */
const bytesBeforePause = 1024 * 1024;
const pauseMs = 10;

/** One command line in the platform's shell, with all processes that it starts. */
export class ShellProcess {
  readonly commandLine: string;
  readonly output = new CommandOutput();
  /** The shell itself has ended; what it started may go on. Rejects when it could not be started. */
  readonly exitCode: Promise<number>;
  /** Nothing can write to the output any more. */
  readonly closed: Promise<void>;
  isWriting = true;
  lastOutputAt = performance.now();
  private readonly mark = `${ownProcessMark}/${randomUUID()}`;
  private readonly child: ChildProcess;
  private readonly onOutput: ShellOptions["onOutput"];
  private bytesSincePause = 0;

  constructor(commandLine: string, options: ShellOptions) {
    this.commandLine = commandLine;
    this.onOutput = options.onOutput;
    this.child = startShell(commandLine, options, this.mark);
    endGroupWithUs(this.child.pid);
    this.exitCode = once(this.child, "exit").then(
      ([code, signal]) => exitCodeOf(code, signal),
      (error: Error) => {
        throw new Error(`The shell could not be started in ${options.cwd} (${error.message}).`);
      },
    );
    this.closed = new Promise((resolve) => {
      this.child.once("close", () => {
        this.isWriting = false;
        resolve();
      });
    });
    for (const stream of [this.child.stdout, this.child.stderr]) {
      stream?.on("data", (chunk: Buffer) => this.collect(stream, chunk));
    }
  }

  get id(): number {
    return this.child.pid ?? 0;
  }

  /** Whether anything that the command started is still there. */
  async isAlive(): Promise<boolean> {
    return process.platform === "linux" ? (await this.markedProcesses()).length > 0 : this.hasGroup();
  }

  /** Ends everything that the command started, by force where asking does not help. Resolves when it is gone. */
  async end(): Promise<void> {
    // The number of a group that has ended may by now belong to somebody else's.
    const isShellAlive = this.child.exitCode === null && this.child.signalCode === null;
    if (isShellAlive || (process.platform !== "linux" && this.hasGroup())) {
      endProcessTree(this.child, endDelayMs);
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

  private hasGroup(): boolean {
    return process.platform === "win32" ? this.isWriting : isGroupAlive(this.id);
  }

  private collect(stream: NodeJS.ReadableStream, chunk: Buffer): void {
    this.output.add(chunk);
    this.onOutput?.(chunk);
    this.lastOutputAt = performance.now();
    this.bytesSincePause += chunk.length;
    if (this.bytesSincePause < bytesBeforePause) return;
    this.bytesSincePause = 0;
    stream.pause();
    setTimeout(() => stream.resume(), pauseMs);
  }

  /** A daemon leaves its group but keeps its environment; "env -i" drops the environment but keeps the group. */
  private async markedProcesses(): Promise<readonly number[]> {
    if (process.platform !== "linux") return [];
    const hasShellEnded = this.child.exitCode !== null || this.child.signalCode !== null;
    // Once the shell has ended, a process with its number is a stranger, and so is that one's group.
    const hasGroup = this.id > 0 && isGroupAlive(this.id) && !(hasShellEnded && isProcessAlive(this.id));
    const isOurs = async (id: string) =>
      (await readProcessFile(id, "environ")).includes(this.mark) ||
      (hasGroup && (await groupOf(id)) === this.id);
    const ids = (await readdir("/proc")).filter((name) => /^\d+$/.test(name));
    const marked = await Promise.all(ids.map(isOurs));
    return ids.filter((_, index) => marked[index]).map(Number);
  }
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

function startShell(commandLine: string, options: ShellOptions, mark: string): ChildProcess {
  const { cwd, platform } = options;
  // An agent at work within a command keeps the outer mark, too.
  const marks = `${options.env[markName] ?? ""} ${mark}`.trim();
  const env = { ...options.env, [markName]: marks, AGENT_PATH: options.env.PATH };
  const stdio = ["ignore", "pipe", "pipe"] as const;
  if (platform === "win32") {
    const { bin, args, windowsVerbatimArguments } = shellCommandSpec(commandLine, platform, env);
    return spawn(bin, args, { cwd, env, stdio: [...stdio], windowsVerbatimArguments, windowsHide: true });
  }
  // A login shell may set PATH anew; what was on it before must still be found.
  const { bin, args } = shellCommandSpec(
    `PATH="$PATH\${AGENT_PATH:+:$AGENT_PATH}"; ${commandLine}`,
    platform,
  );
  // Both streams share one pipe: errors then stand between the lines where they happened.
  const merged = ["-c", 'exec "$@" 2>&1', "sh", bin, ...args];
  return spawn("/bin/sh", merged, { cwd, env, stdio: [...stdio], detached: true });
}

const exitCodeOf = (code: number | null, signal: NodeJS.Signals | null) =>
  code ?? 128 + (signal ? constants.signals[signal] : 0);

function sendSignal(processes: readonly number[], signal: NodeJS.Signals): void {
  for (const id of processes) {
    try {
      process.kill(id, signal);
    } catch {
      // It has just ended, or belongs to another user.
    }
  }
}
