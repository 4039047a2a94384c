import { setTimeout as wait } from "node:timers/promises";
import { isGroupAlive } from "../../../../shared/node/end-with-us.ts";
import { findProgram } from "../../../../shared/node/find-program.ts";
import { endProcessTree } from "../../../../shared/node/run-child.ts";

export interface TerminalCommand {
  readonly file: string;
  readonly args: readonly string[];
  readonly cwd: string;
  readonly env: NodeJS.ProcessEnv;
  /** Ends the command and its process group. */
  readonly signal: AbortSignal;
  /** Gets the function that types into the terminal. */
  onStart(type: (text: string) => void): void;
  onOutput(chunk: string): void;
}

/** So wide that no address is wrapped. */
const terminal = { name: "xterm-256color", cols: 1_000, rows: 30 };
const endDelayMs = 250;

/** Returns whether the command ended by itself with the exit code 0. */
export async function runInTerminal(command: TerminalCommand): Promise<boolean> {
  const { file, args, cwd, signal } = command;
  const [{ spawn }, program] = await Promise.all([
    import("@lydell/node-pty"),
    findProgram(file, command.env),
  ]);
  signal.throwIfAborted();
  const env = { ...command.env, TERM: terminal.name, TERM_PROGRAM: "Tavrino" };
  const pty = spawn(program, [...args], { ...terminal, cwd, env });
  let ending: Promise<void> | undefined;
  const end = () => {
    ending = endGroup(pty.pid);
  };
  signal.addEventListener("abort", end);
  pty.onData(command.onOutput);
  command.onStart((text) => pty.write(text));
  const exit = await new Promise<{ exitCode: number; signal?: number }>((resolve) => pty.onExit(resolve));
  signal.removeEventListener("abort", end);
  await ending;
  // A program that a signal has ended is reported with the exit code 0.
  return exit.exitCode === 0 && !exit.signal;
}

/** Not a `ProcessFamily`: a sign-in may have started the person's browser, which has to stay. */
async function endGroup(pid: number): Promise<void> {
  endProcessTree({ pid }, endDelayMs);
  const giveUpAt = performance.now() + 2 * endDelayMs;
  while (isGroupAlive(pid) && performance.now() < giveUpAt) await wait(10);
}
