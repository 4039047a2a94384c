import { spawn } from "node:child_process";
import { untilAborted } from "../../../agent/until-aborted.ts";
import { findProgram } from "../../../shared/node/find-program.ts";
import { type LendingClipboard, lendClipboard } from "./clipboard-loans.ts";
import { Connection, type FailureTexts, HelperEndedError } from "./connection.ts";

export interface HelperProcess {
  readonly command: readonly [program: string, ...args: string[]];
  readonly env: NodeJS.ProcessEnv;
  readonly isAsciiOnly: boolean;
  readonly clipboard?: LendingClipboard;
  /** Written to its input ahead of any request. */
  readonly firstLines?: readonly string[];
  readonly startTimeoutMs: number;
  readonly texts: FailureTexts;
  /** `errorOutput` is empty, or the beginning of what the process has complained about last. */
  describeFailedStart(how: "timeout" | "exit", errorOutput: string): string;
}

/** The time that a helper gets to release keys and put the clipboard back before it is killed. */
const graceMs = 1_000;

/** Starts a helper that talks over its standard streams, and waits until it is ready. */
export async function startHelperProcess(helper: HelperProcess, signal: AbortSignal): Promise<Connection> {
  const [program, ...args] = helper.command;
  // In a group of its own, Ctrl+C in our terminal reaches neither it nor the programs that it has opened.
  // It needs no watcher: when we are gone, its input ends, and so does it.
  const child = spawn(await findProgram(program, helper.env), args, {
    env: helper.env,
    windowsHide: true,
    detached: process.platform !== "win32",
  });
  let errorTail = "";
  child.stderr.setEncoding("utf8").on("data", (text: string) => {
    errorTail = (errorTail + text).slice(-2_000);
  });
  const ended = new Promise<void>((resolve) => child.once("close", () => resolve()));
  const close = () =>
    new Promise<void>((resolve) => {
      child.stdin.end();
      const timer = setTimeout(() => {
        child.kill();
        resolve();
      }, graceMs);
      void ended.then(() => resolve(clearTimeout(timer)));
    });
  const { isAsciiOnly, clipboard } = helper;
  const transport = {
    input: child.stdin,
    output: child.stdout,
    ended,
    isOwnHelper: true,
    isAsciiOnly,
    ...(clipboard && { lend: lendClipboard(clipboard, ended) }),
    close,
  };
  const connection = new Connection(transport, helper.texts);
  for (const line of helper.firstLines ?? []) child.stdin.write(`${line}\n`);

  const failure = (how: "timeout" | "exit") =>
    helper.describeFailedStart(how, errorTail.trim().slice(0, 400));
  let timer: NodeJS.Timeout | undefined;
  const started = new Promise<void>((resolve, reject) => {
    child.on("error", reject);
    timer = setTimeout(() => reject(new Error(failure("timeout"))), helper.startTimeoutMs);
    void connection.ready.then(resolve);
    void ended.then(() => reject(new HelperEndedError(failure("exit"), false)));
  });
  try {
    await untilAborted(signal, started);
    return connection;
  } catch (error) {
    child.stdin.end();
    child.kill();
    throw error;
  } finally {
    clearTimeout(timer);
  }
}

export const powerShellCommand = (script: string, ...flags: string[]): HelperProcess["command"] => [
  "powershell.exe",
  ...["-NoProfile", "-NonInteractive", ...flags, "-ExecutionPolicy", "Bypass"],
  ...["-EncodedCommand", Buffer.from(script, "utf16le").toString("base64")],
];
