import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdir, readFile, readlink, realpath, rm, statfs } from "node:fs/promises";
import { connect, type Socket } from "node:net";
import { hostname } from "node:os";
import { join } from "node:path";
import type { Readable, Writable } from "node:stream";
import { setTimeout as wait } from "node:timers/promises";
import { errorCode } from "../../shared/errors.ts";
import { isProcessAlive } from "../../shared/node/is-process-alive.ts";
import { endProcessTree } from "../../shared/node/run-child.ts";
import { type BrowserOptions, browserFlags, type Machine, windowFlags } from "./browser-flags.ts";
import { DevToolsPipe, ignoreRefusal } from "./devtools-pipe.ts";

const endingMs = 3_000;
const lastOutputMs = 200;
const keptOutputLength = 2_000;

/** A running browser without a window. It ends with this process, however that ends. */
export class BrowserProcess {
  readonly pipe: DevToolsPipe;
  readonly processId: number;
  /** Resolves when the process has ended: "closed" when it was asked to, by us or by the person. */
  readonly ended: Promise<"closed" | "crashed">;
  private readonly program: string;
  private readonly child: ChildProcess;
  private readonly options: BrowserOptions;
  private readonly machine: Machine;
  /** The tail of its standard error. */
  private errorOutput = "";

  /** Resolves once the process has spawned, which is some time before it responds to commands. */
  static async start(
    program: string,
    options: BrowserOptions,
    flagsFor = browserFlags,
  ): Promise<BrowserProcess> {
    await mkdir(options.profileFolder, { recursive: true, mode: 0o700 });
    await waitForPreviousBrowser(options.profileFolder);
    const machine = await readMachine();
    const child = spawn(program, flagsFor(options, machine), {
      stdio: ["ignore", "ignore", "pipe", "pipe", "pipe"],
      // Ctrl+C in a terminal is for the application, which closes its windows itself.
      detached: process.platform !== "win32",
      env: { ...process.env, LANGUAGE: options.locale.replace("-", "_") },
    });
    // Rejects when the program can't be started.
    await once(child, "spawn");
    return new BrowserProcess(program, options, machine, child);
  }

  private constructor(program: string, options: BrowserOptions, machine: Machine, child: ChildProcess) {
    this.program = program;
    this.options = options;
    this.machine = machine;
    this.child = child;
    this.processId = child.pid as number;
    this.pipe = new DevToolsPipe(child.stdio[3] as Writable, child.stdio[4] as Readable);
    this.ended = once(child, "exit").then(([code]) => (code === 0 ? "closed" : "crashed"));
    const errors = child.stderr as Socket;
    errors.on("data", (chunk) => {
      this.errorOutput = (this.errorOutput + chunk).slice(-keptOutputLength);
    });
    // Processes that the browser started inherit the pipe, and may outlive it.
    errors.unref();
  }

  /** How the process ended, with the tail of its error output. */
  async describeEnd(): Promise<string> {
    await this.ended;
    const { exitCode, signalCode, stderr } = this.child;
    if (stderr && !stderr.closed) await Promise.race([once(stderr, "close"), wait(lastOutputMs)]);
    const lastLines = this.errorOutput.trim().split("\n").slice(-3).join("\n");
    return `${this.program} (${signalCode ?? `exit code ${exitCode}`})\n${lastLines}`.trim();
  }

  /**
   * Opens a window without tabs or address bar. The protocol has no command for that; a second launch of the
   * browser does it by passing its arguments to the running one. Where that uses a socket, we write to it
   * directly, which saves 100 ms.
   */
  async openWindow(address: string): Promise<void> {
    const flags = windowFlags(address, this.options.profileFolder, this.machine);
    if (process.platform !== "win32" && (await this.handOver(flags))) return;
    const child = spawn(this.program, flags, { stdio: "ignore" });
    await once(child, "exit");
  }

  private async handOver(flags: readonly string[]): Promise<boolean> {
    try {
      // The link in the profile leads to a path that is short enough for a socket.
      const path = await realpath(join(this.options.profileFolder, "SingletonSocket"));
      const socket = connect(path);
      socket.end(["START", process.cwd(), this.program, ...flags].join("\0"));
      let answer = "";
      for await (const chunk of socket) answer += chunk;
      return answer.startsWith("ACK");
    } catch (error) {
      if (errorCode(error) === undefined) throw error;
      return false;
    }
  }

  /** The port for tests, which the browser chose itself. */
  async readTestPort(): Promise<number> {
    const text = await readFile(join(this.options.profileFolder, "DevToolsActivePort"), "utf8");
    return Number(text.split("\n")[0]);
  }

  /** Ends the browser with all its windows; no page is asked. */
  async dispose(): Promise<void> {
    if (this.child.exitCode === null && this.child.signalCode === null) {
      this.pipe.browser.send("Browser.close").catch(ignoreRefusal);
      const timer = setTimeout(() => endProcessTree(this.child), endingMs);
      await this.ended;
      clearTimeout(timer);
    }
  }
}

async function readMachine(): Promise<Machine> {
  const sharedMemory =
    process.platform === "linux" ? await statfs("/dev/shm").catch(() => undefined) : undefined;
  return {
    platform: process.platform,
    isRoot: process.getuid?.() === 0,
    hasX11: Boolean(process.env.DISPLAY),
    sharedMemoryBytes: sharedMemory ? sharedMemory.bavail * sharedMemory.bsize : Number.POSITIVE_INFINITY,
  };
}

/**
 * The browser of a just-killed application may still be exiting; a new one would hand over to it and exit
 * too. A stale lock may carry another host name, as in a restarted container, and would then keep the browser
 * from starting at all.
 */
async function waitForPreviousBrowser(profileFolder: string): Promise<void> {
  if (process.platform === "win32") return;
  const lock = join(profileFolder, "SingletonLock");
  const deadline = Date.now() + endingMs;
  for (;;) {
    const holder = await readlink(lock).catch(() => undefined);
    if (holder === undefined) return;
    const at = holder.lastIndexOf("-");
    const processId = Number(holder.slice(at + 1));
    const isHeld = holder.slice(0, at) === hostname() && isProcessAlive(processId);
    if (!isHeld || Date.now() > deadline) break;
    await wait(20);
  }
  await rm(lock, { force: true });
}
