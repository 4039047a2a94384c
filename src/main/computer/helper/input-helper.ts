/*
 * Sends batches of input steps to a PowerShell process, one line of JSON per batch, and turns each
 * reply into a boolean or an error. The process starts at the first `send`, or earlier through
 * `preStart`, and after `stop` no other is started.
 */
import type { InputHelperStep, WindowsInput } from "../systems/windows-steps.ts";
import { LineClient } from "./line-client.ts";
import { inputHelperScript, type NativeFiles } from "./native-sources.ts";
import { powerShellCommand, startHelperProcess } from "./process-transport.ts";

const texts = {
  stopped: "The Windows input helper stopped.",
  timedOut: "The Windows input helper did not answer in time.",
  notStarted: "The Windows input helper did not start.",
};

/** The client of the PowerShell process that sends mouse and keyboard input on Windows. */
export class InputHelper implements WindowsInput {
  private readonly client: LineClient;

  constructor(env: NodeJS.ProcessEnv, loadFiles: () => Promise<NativeFiles>) {
    // The files are loaded anew at each start, not when the client is created.
    const open = async (signal: AbortSignal) =>
      startHelperProcess(
        {
          command: powerShellCommand(inputHelperScript(await loadFiles())),
          env,
          isAsciiOnly: true,
          startTimeoutMs: 60_000,
          texts,
          describeFailedStart: (how) => (how === "exit" ? texts.stopped : texts.notStarted),
        },
        signal,
      );
    this.client = new LineClient({ open }, texts.stopped);
  }

  /**
   * Resolves to false only when the helper reports success with `typed` false; a reply without
   * `typed` counts as true. A failed batch is not sent again.
   */
  async send(steps: readonly InputHelperStep[], signal: AbortSignal, timeoutMs = 30_000): Promise<boolean> {
    const { ok, typed, error } = await this.client.request({ steps }, { timeoutMs, signal });
    if (ok === true) return typed !== false;
    throw new Error(typeof error === "string" && error !== "" ? error : "Input could not be sent.");
  }

  preStart(): void {
    this.client.preStart();
  }

  stop(): Promise<void> {
    return this.client.stop();
  }
}
