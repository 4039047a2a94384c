import { type ChildOptions, runChild } from "../../shared/node/run-child.ts";

export class ProgramError extends Error {
  /** Null when the program was ended. */
  readonly exitCode: number | null;

  constructor(message: string, exitCode: number | null) {
    super(message);
    this.exitCode = exitCode;
  }
}

/** Returns the program's trimmed output. Rejects with a `ProgramError` when it fails. */
export async function runProgram(
  program: string,
  args: readonly string[],
  options: Pick<ChildOptions, "env" | "input" | "timeoutMs">,
): Promise<string> {
  const { code, stdout, stderr, ended } = await runChild(program, args, { timeoutMs: 60_000, ...options });
  if (code === 0) return stdout.toString().trim();
  const reason = ended === "timeout" ? "took too long" : `failed (code ${code})`;
  throw new ProgramError(stderr.toString().trim() || `${program} ${reason}`, code);
}
