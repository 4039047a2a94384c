/*
 * Runs one script in the sandbox and gathers its value or error, log lines and number of calls
 * into a result. The time limit, the caller's signal and the normal end all abort one controller,
 * whose signal goes to the sandbox and to each handled call.
 */
import { errorMessage } from "../../../shared/errors.ts";
import { type CallArguments, scriptLimits } from "./protocol.ts";
import type { ScriptSandbox } from "./script-sandbox.ts";

export type ComputerScriptResult = { readonly logs: readonly string[]; readonly calls: number } & (
  | { readonly ok: true; readonly value?: unknown }
  | { readonly ok: false; readonly error: string }
);

/** Answers one call of a script. The signal aborts when the run ends in any way. */
export type ScriptCallHandler = (
  method: string,
  args: CallArguments,
  signal: AbortSignal,
) => Promise<unknown>;

export interface ScriptOptions {
  readonly sandbox: Pick<ScriptSandbox, "run">;
  readonly signal?: AbortSignal;
  readonly timeoutMs?: number;
}

/** Runs a script that an agent wrote. Never rejects: every failure is a result. */
export async function runComputerScript(
  code: string,
  handleCall: ScriptCallHandler,
  { sandbox, signal, timeoutMs = 30 * 60_000 }: ScriptOptions,
): Promise<ComputerScriptResult> {
  const logs: string[] = [];
  let calls = 0;
  const run = new AbortController();
  const end = (reason: string) => run.abort(new Error(reason));
  const tooLong = `the script ran longer than ${Math.round(timeoutMs / 1000)} s and was stopped`;
  const timer = setTimeout(end, timeoutMs, tooLong);
  const onAbort = () => end("stopped");
  // A signal that has already aborted fires no event, so it is checked by hand.
  if (signal?.aborted) onAbort();
  signal?.addEventListener("abort", onAbort);

  const call = async (method: string, args: CallArguments) => {
    // A call that arrives after the end is refused and not counted; one whose handler fails is
    // counted.
    run.signal.throwIfAborted();
    calls++;
    return handleCall(method, args, run.signal);
  };
  const log = (text: string) => {
    // Further lines are dropped silently, so a script that logs in a loop can't grow the result
    // without bound.
    if (logs.length < scriptLimits.logLines) logs.push(text.slice(0, scriptLimits.logLineLength));
  };
  try {
    const value = await sandbox.run(code, { call, log }, run.signal);
    // Null and undefined leave the value out, while 0, false and an empty text are kept.
    return { ok: true, ...(value !== null && value !== undefined && { value }), logs, calls };
  } catch (error) {
    return { ok: false, error: errorMessage(error), logs, calls };
  } finally {
    clearTimeout(timer);
    signal?.removeEventListener("abort", onAbort);
    // Stops handlers still at work. After a timeout or stop this changes nothing, as the first
    // reason stays.
    end("finished");
  }
}
