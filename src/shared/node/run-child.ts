import { type ChildProcess, spawn } from "node:child_process";
import { pipeline, Readable } from "node:stream";
import { setImmediate } from "node:timers/promises";
import { errorCode } from "../errors.ts";
import { taskkillArgs, windowsProgram } from "../system/shell-commands.ts";
import { requireAnswer } from "./ask-folder.ts";
import { endGroupWithUs } from "./end-with-us.ts";
import { findProgram } from "./find-program.ts";

export interface ChildOptions {
  readonly cwd?: string;
  readonly env?: NodeJS.ProcessEnv;
  /** Written to the child's standard input, which is closed afterwards; without it the child finds it closed. */
  readonly input?: string | Uint8Array | Readable;
  readonly signal?: AbortSignal;
  readonly timeoutMs?: number;
  /** The child never outlives this process, however that ends. */
  readonly endsWithUs?: boolean;
  /** The most that is kept of each output stream. A child that writes more is ended. */
  readonly maxBytes?: number;
  /** Receives the output as it arrives. None of it is then buffered. */
  readonly onOutput?: (chunk: Buffer, stream: "stdout" | "stderr") => void;
  /** The same for the standard output alone, which can be megabytes. */
  readonly onStdout?: (chunk: Buffer) => void;
  /** Arguments reach a Windows program exactly as written. */
  readonly windowsVerbatimArguments?: boolean;
}

export interface ChildResult {
  /** Null when the child was ended by a signal. */
  readonly code: number | null;
  readonly stdout: Buffer;
  readonly stderr: Buffer;
  /** Why the child stopped: by itself, or ended by us. Output after "limit" is incomplete. */
  readonly ended: "exit" | "timeout" | "aborted" | "limit";
}

/** For programs that read a project's files: a pipe in the place of a file would hold them up for ever. */
export const readingLimits = { timeoutMs: 30_000, endsWithUs: true } as const;

const defaultMaxBytes = 64 * 1024 * 1024;
const killDelayMs = 2_000;
const drainMs = 200;

/**
 * Runs a program to its end. Rejects only when the program could not be started; every other
 * outcome is a value. The child leads its own process group, so that ending it ends its children.
 */
export async function runChild(
  file: string,
  args: readonly string[],
  options: ChildOptions = {},
): Promise<ChildResult> {
  const { signal, timeoutMs, onOutput, onStdout, maxBytes = defaultMaxBytes } = options;
  const program = await findProgram(file, options.env);
  // Git and others that need no folder start in the root.
  if (options.cwd !== undefined && options.cwd !== "/") await requireAnswer(options.cwd);
  await turnToStart();
  return new Promise((resolve, reject) => {
    const child = spawn(program, args, {
      cwd: options.cwd,
      env: options.env,
      stdio: [options.input === undefined ? "ignore" : "pipe", "pipe", "pipe"],
      detached: process.platform !== "win32",
      windowsHide: true,
      windowsVerbatimArguments: options.windowsVerbatimArguments,
    });
    if (options.endsWithUs) endGroupWithUs(child.pid);
    let ended: ChildResult["ended"] = "exit";
    let hasExited = false;
    let isQuiet = false;
    let drainTimer: NodeJS.Timeout | undefined;
    const end = (reason: ChildResult["ended"]) => {
      if (hasExited || ended !== "exit") return;
      ended = reason;
      endProcessTree(child);
    };

    const collect = (name: "stdout" | "stderr") => {
      const chunks: Buffer[] = [];
      let size = 0;
      child[name]?.on("data", (chunk: Buffer) => {
        isQuiet = false;
        drainTimer?.refresh();
        if (onOutput) return onOutput(chunk, name);
        if (onStdout && name === "stdout") return onStdout(chunk);
        if (size >= maxBytes && chunk.length > 0) return end("limit");
        chunks.push(chunk.subarray(0, maxBytes - size));
        size += chunk.length;
        if (size > maxBytes) end("limit");
      });
      return () => Buffer.concat(chunks);
    };
    const stdout = collect("stdout");
    const stderr = collect("stderr");

    const timer = timeoutMs === undefined ? undefined : setTimeout(() => end("timeout"), timeoutMs);
    const onAbort = () => end("aborted");
    signal?.addEventListener("abort", onAbort);
    const cleanUp = () => {
      clearTimeout(timer);
      clearTimeout(drainTimer);
      signal?.removeEventListener("abort", onAbort);
    };

    child.on("error", (error) => {
      if (child.pid !== undefined) return;
      cleanUp();
      reject(error);
    });
    child.on("exit", () => {
      hasExited = true;
      // A background process that inherited the output would otherwise keep "close" from ever coming.
      drainTimer = setTimeout(async () => {
        isQuiet = true;
        // The time may have passed while the event loop was busy, so first read what arrived meanwhile.
        await setImmediate();
        if (!isQuiet) return;
        child.stdout?.destroy();
        child.stderr?.destroy();
      }, drainMs);
    });
    child.on("close", (code) => {
      cleanUp();
      resolve({ code, stdout: stdout(), stderr: stderr(), ended });
    });
    // A child that ends without reading its input is no failure of ours.
    child.stdin?.on("error", () => {});
    const { input } = options;
    if (!(input instanceof Readable)) child.stdin?.end(input);
    else if (child.stdin) pipeline(input, child.stdin, () => {});
    if (signal?.aborted) onAbort();
  });
}

let lastStart: Promise<void> = Promise.resolve();

/**
 * Spawning blocks the event loop for some milliseconds, longer the larger this process is. So at most one
 * child starts per turn of the event loop.
 */
export function turnToStart(): Promise<void> {
  lastStart = lastStart.then(() => setImmediate());
  return lastStart;
}

/** Sends SIGTERM to a child's process group, and SIGKILL after the delay. */
export function endProcessTree(child: Pick<ChildProcess, "pid">, delayMs = killDelayMs): void {
  const { pid } = child;
  if (pid === undefined) return;
  if (process.platform === "win32") {
    spawn(windowsProgram("taskkill.exe", process.env), taskkillArgs(pid), {
      stdio: "ignore",
      windowsHide: true,
    });
    return;
  }
  signalGroup(pid, "SIGTERM");
  setTimeout(() => signalGroup(pid, "SIGKILL"), delayMs).unref();
}

export function signalGroup(pid: number, name: NodeJS.Signals): void {
  try {
    process.kill(-pid, name);
  } catch (error) {
    if (errorCode(error) !== "ESRCH") throw error;
  }
}
