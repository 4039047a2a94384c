import { realpath } from "node:fs/promises";
import { resolve } from "node:path";
import type { LintLoopConfig } from "../../../shared/projects/project.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { judgeAutomationCommand } from "../../workspace/guard/commands/automation-command.ts";
import type { PermissionOptions } from "../../workspace/guard/permission.ts";
import { runCommandLine } from "../hooks/run-command-line.ts";
import { type Diagnostic, readDiagnostics } from "./read-diagnostics.ts";

export type ChecksOutcome =
  | { readonly kind: "blocked"; readonly command: string; readonly reason: string }
  | { readonly kind: "timeout"; readonly command: string }
  | {
      readonly kind: "finished";
      readonly diagnostics: readonly Diagnostic[];
      readonly unreadable: readonly UnreadableFailure[];
    };

/** A check that failed without saying where. */
interface UnreadableFailure {
  readonly command: string;
  readonly exitCode: number | null;
  /** The end of its output. */
  readonly tail: string;
}

const keep = { head: 1_500_000, tail: 500_000 };
const tailLength = 600;

/** The package that a command such as "cd web && npx tsc" enters. */
const startFolderOf = (command: string): string =>
  /^\s*cd\s+(["']?)([^"';&|]+?)\1\s*(?:&&|;)/.exec(command)?.[2] ?? "";

/** Runs a project's type checkers and linters in order, stopping after one that can't finish. */
export async function runChecks(
  { commands, timeoutSec }: LintLoopConfig,
  rules: PermissionOptions,
  signal: AbortSignal,
): Promise<ChecksOutcome> {
  // Checkers name files by their real path. If the folder is gone, the first command says so.
  const cwd = await realpath(rules.cwd).catch(() => rules.cwd);
  const diagnostics: Diagnostic[] = [];
  const unreadable: UnreadableFailure[] = [];
  for (const command of commands) {
    const verdict = await judgeAutomationCommand(command, rules);
    if (!verdict.isAllowed) {
      return {
        kind: "blocked",
        command,
        reason: verdict.reason ?? translate("core.lintLoop.blockedBySecurity"),
      };
    }
    const { ok, timedOut, exitCode, output } = await runCommandLine(command, {
      cwd,
      timeoutSec,
      signal,
      keep,
    });
    if (timedOut) return { kind: "timeout", command };
    if (ok || signal.aborted) continue;
    const found = await readDiagnostics(output, cwd, resolve(cwd, startFolderOf(command)));
    if (found.length > 0) diagnostics.push(...found);
    else unreadable.push({ command, exitCode, tail: output.slice(-tailLength) });
  }
  return { kind: "finished", diagnostics, unreadable };
}
