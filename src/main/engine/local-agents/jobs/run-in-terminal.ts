import { ProcessFamily } from "../../../../shared/node/process-family.ts";

export interface TerminalCommand {
  readonly file: string;
  readonly args: readonly string[];
  readonly cwd: string;
  readonly env: NodeJS.ProcessEnv;
  /** Ends the command and everything that it has started. */
  readonly signal: AbortSignal;
  /** Gets the function that types into the terminal. */
  onStart(type: (text: string) => void): void;
  onOutput(chunk: string): void;
}

/** So wide that no address is wrapped. */
const terminal = { name: "xterm-256color", cols: 1_000, rows: 30 };

/** Returns whether the command ended by itself with the exit code 0. */
export async function runInTerminal(command: TerminalCommand): Promise<boolean> {
  const { file, args, cwd, signal } = command;
  const { spawn } = await import("@lydell/node-pty");
  signal.throwIfAborted();
  const variables = { ...command.env, TERM: terminal.name, TERM_PROGRAM: "Tavrino" };
  const family = new ProcessFamily(variables, (env) => {
    const pty = spawn(file, [...args], { ...terminal, cwd, env });
    return { pty, pid: pty.pid, exitCode: null as number | null, signalCode: null };
  });
  const { leader } = family;
  let ending: Promise<void> | undefined;
  const end = () => {
    ending = family.end();
  };
  signal.addEventListener("abort", end);
  leader.pty.onData(command.onOutput);
  command.onStart((text) => leader.pty.write(text));
  const exit = await new Promise<{ exitCode: number; signal?: number }>((resolve) =>
    leader.pty.onExit(resolve),
  );
  leader.exitCode = exit.exitCode;
  signal.removeEventListener("abort", end);
  await ending;
  // A program that a signal has ended is reported with the exit code 0.
  return exit.exitCode === 0 && !exit.signal;
}
