import { errorMessage } from "../../../shared/errors.ts";
import { lazy } from "../../../shared/lazy.ts";
import type { Platform } from "../../../shared/system/platform.ts";
import { findMacBundle, hasAccessibilityBus, hasMono, isRecentWindows } from "./availability.ts";
import type { LendingClipboard } from "./clipboard-loans.ts";
import { HelperEndedError, type Message } from "./connection.ts";
import { ComputerHelperError, helperTexts, resultOf } from "./json-rpc.ts";
import { LineClient } from "./line-client.ts";
import { helperSource, type NativeFiles } from "./native-sources.ts";
import { powerShellCommand, startHelperProcess } from "./process-transport.ts";
import { macHelperStarter } from "./socket-transport.ts";

export interface ComputerHelperOptions {
  readonly platform: Platform;
  /** Of the operating system; on macOS that of its kernel. */
  readonly release: string;
  readonly env: NodeJS.ProcessEnv;
  readonly userData: string;
  /** Where the macOS helper application may be, in order. */
  readonly bundleFolders: readonly string[];
  /** The processes whose windows are the application's own. */
  ownProcessIds(): readonly number[];
  hasX11(): Promise<boolean>;
  readonly clipboard: LendingClipboard;
  loadFiles(): Promise<NativeFiles>;
}

export interface CallOptions {
  readonly timeoutMs?: number;
  readonly signal?: AbortSignal;
}

/** Sending one of these twice does no harm. */
const readingMethods = new Set(["status", "list_apps", "get_window_state"]);

/** The client of the process that reads and operates the windows of other applications. */
export class ComputerHelper {
  private readonly options: ComputerHelperOptions;
  private readonly client: LineClient;
  /** The own process ids that the running helper was told. */
  private toldIds: string | undefined;
  private ending = Promise.resolve();

  private readonly servesLinux = lazy(async () => {
    const { env, hasX11 } = this.options;
    return (await hasMono(env)) && (await hasX11()) && hasAccessibilityBus(env);
  });

  constructor(options: ComputerHelperOptions) {
    this.options = options;
    const starter =
      options.platform === "darwin"
        ? macHelperStarter({ ...options, findBundle: () => this.findBundle() })
        : { open: (signal: AbortSignal) => this.startProcess(signal) };
    this.client = new LineClient(starter, helperTexts.stopped);
  }

  async isAvailable(): Promise<boolean> {
    const { platform, release } = this.options;
    if (platform === "darwin") return (await this.findBundle()) !== undefined;
    if (platform === "linux") return this.servesLinux.get();
    if (platform !== "win32" || !isRecentWindows(release)) return false;
    // PowerShell takes seconds to start and compile.
    this.client.preStart();
    return true;
  }

  /** The macOS helper is not told which processes are ours, so its callers must leave them alone. */
  isOwnProcess(pid: number): boolean {
    return this.options.ownProcessIds().includes(pid);
  }

  /** Rejects with the signal's reason when it aborts, and with a `ComputerHelperError` otherwise. */
  async call(method: string, params: Message = {}, options: CallOptions = {}): Promise<unknown> {
    const { timeoutMs = 20_000, signal } = options;
    // Only a running helper can have taken the foreground.
    if (method === "restore_front" && !this.client.isRunning) return { restored: false };
    const attempt = async () => {
      await this.endIfOutdated();
      return resultOf(await this.client.request({ jsonrpc: "2.0", method, params }, { timeoutMs, signal }));
    };
    try {
      return await attempt().catch((error: unknown) => {
        const mayRepeat =
          error instanceof HelperEndedError && (!error.wasWritten || readingMethods.has(method));
        if (!mayRepeat) throw error;
        return attempt();
      });
    } catch (error) {
      signal?.throwIfAborted();
      throw new ComputerHelperError(errorMessage(error), { cause: error });
    }
  }

  stop(): Promise<void> {
    return this.client.stop();
  }

  /** The browser that draws our windows has another id after a restart. */
  private endIfOutdated(): Promise<void> {
    if (this.toldIds !== undefined && this.toldIds !== this.options.ownProcessIds().join()) {
      this.toldIds = undefined;
      this.ending = this.client.disconnect();
    }
    return this.ending;
  }

  private findBundle(): Promise<string | undefined> {
    return findMacBundle(this.options.release, this.options.bundleFolders);
  }

  private async startProcess(signal: AbortSignal) {
    const { platform, env, loadFiles, ownProcessIds, clipboard } = this.options;
    const files = await loadFiles();
    const isWindows = platform === "win32";
    const source = helperSource(files, isWindows ? "windows" : "linux");
    this.toldIds = ownProcessIds().join();
    return startHelperProcess(
      {
        command: isWindows
          ? powerShellCommand(files["windows/host.ps1"] ?? "", "-STA")
          : ["/bin/sh", "-c", files["linux/host.sh"] ?? ""],
        env,
        // Mono takes minutes to parse a long text in which every other letter is escaped.
        isAsciiOnly: isWindows,
        clipboard,
        firstLines: [Buffer.from(source).toString("base64"), this.toldIds],
        startTimeoutMs: 90_000,
        texts: helperTexts,
        describeFailedStart: (how, errorOutput) =>
          `Tavrino Computer Helper ${how === "exit" ? "stopped" : "did not start"}. ${errorOutput}`.trim(),
      },
      signal,
    );
  }
}
