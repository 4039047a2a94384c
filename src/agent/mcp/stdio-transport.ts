/*
 * Runs an MCP server as a child process and exchanges JSON-RPC messages with it, one per line,
 * over its standard input and output. Starting checks the folder, finds the program, spawns it and
 * wires its streams; from then on each chunk of output is split into messages for `onmessage` and
 * other lines for `onOutput`. A failed spawn, an exit or a flood is only reported through
 * `onLost`. Ending the processes takes a call of `close`, which calls `onclose` last.
 */
import type { ChildProcess } from "node:child_process";
import { stat } from "node:fs/promises";
import { setTimeout as wait } from "node:timers/promises";
import { getDefaultEnvironment } from "@modelcontextprotocol/sdk/client/stdio.js";
import type { Transport } from "@modelcontextprotocol/sdk/shared/transport.js";
import { type JSONRPCMessage, JSONRPCMessageSchema } from "@modelcontextprotocol/sdk/types.js";
import spawn from "cross-spawn";
import { errorCode, errorMessage } from "../../shared/errors.ts";
import { endGroupWithUs } from "../../shared/node/end-with-us.ts";
import { findProgram, onlyInstalledPrograms } from "../../shared/node/find-program.ts";
import { endProcessTree, signalGroup, turnToStart } from "../../shared/node/run-child.ts";
import { translate } from "../../shared/texts/translate.ts";
import { floodFailure, McpFailure, maxMessageBytes } from "./mcp-failure.ts";
import type { StdioAddress, TransportEvents } from "./mcp-transport.ts";

/** For ending at the end of its input, as the protocol asks, and then for ending at SIGTERM. */
const graceMs = { afterInput: 300, afterSignal: 1_000 };

/** Most servers are started by "npx", which is a ".cmd" file. */
const startableEndings = [".com", ".exe", ".bat", ".cmd"];

/**
 * Decides both whether the child is detached, which makes it a group's leader, and whether the
 * last SIGKILL goes to that group.
 */
const hasGroups = process.platform !== "win32";

/**
 * A server as a child process that leads its own process group. The library's transport ends only the first
 * process, which for "npx" or "sh -c" is not the server.
 */
export class StdioTransport implements Transport {
  onmessage?: (message: JSONRPCMessage) => void;
  onclose?: () => void;

  private readonly address: StdioAddress;
  private readonly events: TransportEvents;
  private running?: {
    readonly child: ChildProcess;
    readonly closed: Promise<void>;
  };
  /**
   * Set by the first `close`. From then on `start` spawns nothing and `read` drops what still
   * arrives.
   */
  private closing?: Promise<void>;
  private unfinishedLine = "";
  private bytesSinceMessage = 0;

  constructor(address: StdioAddress, events: TransportEvents) {
    this.address = address;
    this.events = events;
  }

  async start(): Promise<void> {
    const { command, args, cwd, env } = this.address;
    // Without this check a missing folder reads as a missing command.
    await stat(cwd).catch(() => {
      throw new McpFailure(translate("core.mcp.failures.folderMissing", { folder: cwd }));
    });
    // Later entries win, so a variable from the address replaces a default of the same name.
    const environment = { ...getDefaultEnvironment(), ...onlyInstalledPrograms(process.platform), ...env };
    const program = await findProgram(command, environment, { endings: startableEndings }).catch((error) => {
      throw startFailure(command, error);
    });
    await turnToStart();
    // `close` may have been called during the waits above, when there was no child to end. Its
    // promise is kept, so a child spawned now would not be ended by calling it again.
    if (this.closing) throw new McpFailure(translate("core.mcp.failures.closed"));
    const child = spawn(program, args, {
      cwd,
      env: environment,
      detached: hasGroups,
      windowsHide: true,
    });
    // Unlike "exit", "close" waits until the child's streams have closed too, so its last output
    // has been read by then.
    const closed = new Promise<void>((resolve) => child.once("close", () => resolve()));
    this.running = { child, closed };
    endGroupWithUs(child.pid);

    child.on("error", (error) => this.events.onLost(startFailure(command, error)));
    // A failed write means that the server has gone, which "exit" reports.
    child.stdin?.on("error", () => {});
    child.stdout?.setEncoding("utf8").on("data", (text: string) => this.read(text));
    child.stderr?.setEncoding("utf8").on("data", this.events.onOutput);
    child.on("exit", async (code, signal) => {
      // Its last output may still be in the pipes.
      await this.closedWithin(graceMs.afterInput);
      // Node gives either a signal or a code: a killed server reads as "SIGKILL", one that ended
      // with code 3 as "exit 3".
      const reason = signal ?? `exit ${code}`;
      this.events.onLost(new McpFailure(translate("core.mcp.failures.exited", { reason })));
    });
  }

  async send(message: JSONRPCMessage): Promise<void> {
    this.running?.child.stdin?.write(`${JSON.stringify(message)}\n`);
  }

  close(): Promise<void> {
    // Repeated calls share one promise, so the processes are ended once and `onclose` is called
    // once, even if ending them fails.
    this.closing ??= this.endProcesses().finally(() => this.onclose?.());
    return this.closing;
  }

  private async endProcesses(): Promise<void> {
    const { child } = this.running ?? {};
    if (child?.pid === undefined) return;
    child.stdin?.end();
    await this.closedWithin(graceMs.afterInput);
    endProcessTree(child, graceMs.afterSignal);
    await this.closedWithin(graceMs.afterSignal);
    // Sent even if the first process has closed, as others in its group may outlive it. With all
    // three waits used up, ending takes about 300 + 1000 + 1000 ms.
    if (hasGroups) signalGroup(child.pid, "SIGKILL");
    await this.closedWithin(graceMs.afterSignal);
    child.stdout?.destroy();
    child.stderr?.destroy();
  }

  private async closedWithin(timeoutMs: number): Promise<void> {
    // Resolves in both cases without telling which came first. The timer has no ref, so it doesn't
    // keep our own process running.
    await Promise.race([this.running?.closed, wait(timeoutMs, undefined, { ref: false })]);
  }

  private read(text: string): void {
    if (this.closing) return;
    this.bytesSinceMessage += text.length;
    // Returns before the text is kept, so an endless line stops filling the memory.
    if (this.bytesSinceMessage > maxMessageBytes) {
      this.events.onLost(floodFailure());
      return;
    }
    const lines = text.split("\n");
    // A chunk can end anywhere. After `{"a":1}\n{"b"` the rest `{"b"` is kept, and a following
    // `:2}\n` completes it to `{"b":2}`.
    lines[0] = this.unfinishedLine + lines[0];
    this.unfinishedLine = lines.pop() ?? "";
    // Many servers log to their standard output as well, which does no harm.
    const others: string[] = [];
    for (const line of lines) {
      const message = parseMessage(line);
      if (message) {
        // What is left of the chunk already belongs to the next message, so the count restarts
        // from its length and not from zero.
        this.bytesSinceMessage = this.unfinishedLine.length;
        this.onmessage?.(message);
      } else others.push(line);
    }
    if (others.length > 0) this.events.onOutput(`${others.join("\n")}\n`);
  }
}

function parseMessage(line: string): JSONRPCMessage | undefined {
  // Spares log lines the parsing. A line that passes but is no valid message counts as other
  // output too.
  if (!line.includes('"jsonrpc"')) return undefined;
  try {
    return JSONRPCMessageSchema.parse(JSON.parse(line));
  } catch {
    return undefined;
  }
}

const startFailure = (command: string, error: unknown): McpFailure =>
  new McpFailure(
    errorCode(error) === "ENOENT"
      ? translate("core.mcp.failures.commandNotFound", { command })
      : translate("core.mcp.failures.notStarted", {
          command,
          reason: errorCode(error) ?? errorMessage(error),
        }),
  );
