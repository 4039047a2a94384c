import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { constants } from "node:os";
import { ProcessFamily } from "../../shared/node/process-family.ts";
import type { Platform } from "../../shared/system/platform.ts";
import { shellCommandSpec } from "../../shared/system/shell-commands.ts";
import { CommandOutput } from "./command-output.ts";

export interface ShellOptions {
  readonly cwd: string;
  readonly platform: Platform;
  readonly env: NodeJS.ProcessEnv;
  /** For a listener that needs more of the output than the model gets. */
  readonly onOutput?: (chunk: Buffer) => void;
}

/** A command that floods its output is read this much at a time, so that it can't starve the event loop. */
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
  private readonly family: ProcessFamily<ChildProcess>;
  private readonly child: ChildProcess;
  private readonly onOutput: ShellOptions["onOutput"];
  private bytesSincePause = 0;

  constructor(commandLine: string, options: ShellOptions) {
    this.commandLine = commandLine;
    this.onOutput = options.onOutput;
    this.family = new ProcessFamily(options.env, (env) => startShell(commandLine, { ...options, env }));
    this.child = this.family.leader;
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
    return process.platform === "win32" ? this.isWriting : this.family.isAlive();
  }

  /** Ends every process that the command started, with SIGKILL if necessary. Resolves when all are gone. */
  end(): Promise<void> {
    return this.family.end();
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
}

function startShell(commandLine: string, options: ShellOptions): ChildProcess {
  const { cwd, platform } = options;
  const env = { ...options.env, AGENT_PATH: options.env.PATH };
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
  // Both streams share one pipe, so that errors appear in order between the other lines.
  const merged = ["-c", 'exec "$@" 2>&1', "sh", bin, ...args];
  return spawn("/bin/sh", merged, { cwd, env, stdio: [...stdio], detached: true });
}

const exitCodeOf = (code: number | null, signal: NodeJS.Signals | null) =>
  code ?? 128 + (signal ? constants.signals[signal] : 0);
