import { callAsText, expression } from "../../../../shared/call-as-text.ts";
import type { RunProcess } from "../run-process.ts";

const automationPermissionHint =
  "If this failed with an authorization error (-1743 or -25211), macOS needs permission: System Settings › " +
  "Privacy & Security › Automation / Accessibility, allow Tavrino (or your terminal during development). Tell the user this.";

export interface AutomationOptions {
  readonly timeoutMs: number;
  /** The error's text when the program gives none. */
  readonly fallback: string;
  readonly signal?: AbortSignal;
}

/** Returns the trimmed output of osascript. */
export async function runOsascript(
  run: RunProcess,
  args: readonly string[],
  { fallback, ...options }: AutomationOptions,
): Promise<string> {
  const { code, stdout, stderr } = await run("osascript", args, options);
  options.signal?.throwIfAborted();
  if (code !== 0) throw new Error(`${stderr || fallback}\n${automationPermissionHint}`);
  return stdout.trim();
}

/**
 * Runs the text of a function as JavaScript for Automation. The input travels inside a JSON list, so that
 * osascript can never take it for one of its options.
 */
export async function runAutomation<Input, Output>(
  run: RunProcess,
  program: (input: Input) => Output,
  input: Input,
  options: AutomationOptions,
): Promise<Output> {
  const call = callAsText(program, expression("JSON.parse(argv[0])[0]"));
  const source = `function run(argv) { return JSON.stringify([${call}]); }`;
  const output = await runOsascript(
    run,
    ["-l", "JavaScript", "-e", source, JSON.stringify([input])],
    options,
  );
  return JSON.parse(output)[0];
}
