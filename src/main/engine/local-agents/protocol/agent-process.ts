import { type ChildProcess, fork, spawn } from "node:child_process";
import type { Readable } from "node:stream";
import { setTimeout as wait } from "node:timers/promises";
import { ProcessFamily } from "../../../../shared/node/process-family.ts";
import { lastLines, stripTerminalControls } from "../jobs/terminal-output.ts";

export type AgentLaunchSpec = { readonly env: NodeJS.ProcessEnv } & (
  | { readonly kind: "adapter"; readonly host: string; readonly script: string }
  | {
      readonly kind: "command";
      readonly file: string;
      readonly args: readonly string[];
      readonly windowsVerbatimArguments?: boolean;
    }
);

const keptErrorLength = 2_000;
const drainMs = 200;

/** The process that speaks the protocol for an agent, with everything that it starts. */
export class AgentProcess {
  /** Ends soon after the process has. */
  readonly output: Readable;
  /** Resolves when the process has ended, or could not start, and its output has been read. */
  readonly closed: Promise<void>;
  private readonly family: ProcessFamily<ChildProcess>;
  private errorText = "";
  private ending: Promise<void> | undefined;

  constructor(spec: AgentLaunchSpec, cwd: string) {
    this.family = new ProcessFamily(spec.env, (env) => start(spec, cwd, env));
    const child = this.family.leader;
    this.output = child.stdout as Readable;
    this.closed = new Promise((resolve) => child.once("close", () => resolve()));
    child.stderr?.setEncoding("utf8").on("data", (text: string) => this.recordError(text));
    child.on("error", (error) => this.recordError(`\n${error.message}`));
    child.stdin?.on("error", ignoreBrokenPipe);
    child.once("exit", async () => {
      await this.end();
      // A stray process that inherited the output would keep it open for ever.
      await wait(drainMs, undefined, { ref: false });
      child.stdout?.destroy();
      child.stderr?.destroy();
    });
  }

  write(text: string): void {
    const child = this.family.leader;
    if (child.stdin) child.stdin.write(text);
    else if (child.connected) child.send(Buffer.from(text), ignoreBrokenPipe);
  }

  /** The last lines of its standard error, or else how it ended. */
  describeExit(lineCount: number): string {
    const lines = lastLines(stripTerminalControls(this.errorText), lineCount);
    return lines.join("\n") || `exited (${this.family.leader.exitCode ?? "signal"})`;
  }

  /** Resolves when nothing of it runs any more. */
  end(): Promise<void> {
    this.ending ??= this.family.end();
    return this.ending;
  }

  private recordError(text: string): void {
    this.errorText = (this.errorText + text).slice(-keptErrorLength);
  }
}

/** Writing fails only when the process has ended, which `closed` reports. */
function ignoreBrokenPipe(): void {}

function start(spec: AgentLaunchSpec, cwd: string, env: NodeJS.ProcessEnv): ChildProcess {
  const options = { cwd, env, detached: process.platform !== "win32", windowsHide: true };
  if (spec.kind === "command") {
    return spawn(spec.file, spec.args, {
      ...options,
      windowsVerbatimArguments: spec.windowsVerbatimArguments,
    });
  }
  return fork(spec.host, [spec.script], {
    ...options,
    execArgv: [],
    serialization: "advanced",
    stdio: ["ignore", "pipe", "pipe", "ipc"],
  });
}
