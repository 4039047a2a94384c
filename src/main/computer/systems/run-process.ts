import { errorMessage } from "../../../shared/errors.ts";
import { type ChildOptions, runChild } from "../../../shared/node/run-child.ts";

export interface ProcessResult {
  readonly stdout: string;
  /** Trimmed. For a program that could not be started or was ended, the reason. */
  readonly stderr: string;
  readonly code: number;
}

export type RunProcess = (
  program: string,
  args: readonly string[],
  options: Pick<ChildOptions, "signal" | "windowsVerbatimArguments"> & { readonly timeoutMs: number },
) => Promise<ProcessResult>;

const endings = { timeout: "took too long", aborted: "was stopped", limit: "wrote too much" };

/** Runs one of the system's programs without a shell. Never rejects: callers judge the code. */
export const processRunner =
  (env: NodeJS.ProcessEnv): RunProcess =>
  async (program, args, options) => {
    try {
      const { stdout, stderr, code, ended } = await runChild(program, args, {
        ...options,
        env,
        maxBytes: 2 ** 24,
      });
      const output = { stdout: stdout.toString(), stderr: stderr.toString().trim() };
      if (ended === "exit") return { ...output, code: code ?? 1 };
      return { ...output, stderr: output.stderr || `${program} ${endings[ended]}`, code: 1 };
    } catch (error) {
      return { stdout: "", stderr: errorMessage(error), code: 1 };
    }
  };
