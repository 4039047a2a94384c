/*
 * Decides after a run whether the agent has to run again to fix errors in what it changed. The
 * project's checks yield diagnostics, these are narrowed to errors in changed files, and the
 * result is either the next round's prompt or undefined, which ends the loop. A fixing run carries
 * its own round, so the count and the changed files pass from run to run through it and not
 * through state kept here. The run can end while the checks are awaited, so isOver is asked again
 * after them.
 */
import { access } from "node:fs/promises";
import { join } from "node:path";
import { lintLoopLimits } from "../../../shared/projects/lint-loop.ts";
import type { LintLoopConfig } from "../../../shared/projects/project.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import type { Approvals } from "../approvals/approvals.ts";
import type { EngineParts, RunChanges } from "../engine-parts.ts";
import type { LiveThread } from "../live-thread.ts";
import type { Run } from "../run.ts";
import type { CheckRound } from "./check-round.ts";
import { findDebugLeftovers } from "./debug-leftovers.ts";
import { fixPrompt, listDiagnostics } from "./describe-diagnostics.ts";
import { projectRelativePath } from "./project-relative-path.ts";
import type { Diagnostic } from "./read-diagnostics.ts";
import { runChecks } from "./run-checks.ts";

export interface CheckOptions extends Pick<EngineParts, "snapshots" | "limits"> {
  readonly settings: Pick<SettingsStore, "projects">;
  readonly approvals: Pick<Approvals, "rulesFor">;
}

/**
 * This shortens only the list that the person reads; the prompt is built from all errors.
 */
const mostInNotice = 40;
const mostLeftovers = 5;

/** Checks what a run has changed. Returns what the agent should fix in another run, if anything. */
export async function checkRun(
  options: CheckOptions,
  thread: LiveThread,
  run: Run,
  changes: RunChanges,
): Promise<CheckRound | undefined> {
  // Comes before the returns below, so a debug thread is warned even if its project has no checks.
  if (thread.mode === "debug") await warnOfLeftovers(options, thread, changes);
  const { projectPath, remote } = thread.summary;
  const checks = options.settings.projects().find(({ path }) => path === projectPath)?.lintLoop;
  if (!checks?.enabled || remote || run.isOver) return undefined;

  const { checkRound } = run;
  // A fixing run that changed nothing would meet the same errors again, so the loop ends here and
  // repeats the previous round's count and summary. Any other run without changes ends silently.
  if (changes.files.length === 0) {
    if (checkRound) {
      const { errorCount: count, errorSummary: summary } = checkRound;
      thread.addNotice(translate("core.fixes.lint.noChange", { count, summary }), "warn");
    }
    return undefined;
  }
  const mayChange = thread.mode !== "plan" && thread.mode !== "question";
  if (!mayChange || thread.state.budgetHit) return undefined;
  // If the first run changed a.ts and its fixing run only b.ts, both are checked; otherwise an
  // unfixed error in a.ts would count as gone.
  const changedFiles = [...new Set([...(checkRound?.changedFiles ?? []), ...changes.files])];
  const errors = await findErrors(options, thread, run, checks, changedFiles);
  // An empty list is truthy and still reaches nextRound, which reports the pass. Only undefined,
  // for checks without a usable result, skips it.
  const next = errors && !run.isOver ? await nextRound(options, thread, run, checks, errors) : undefined;
  return next && { ...next, changedFiles };
}

async function warnOfLeftovers(
  { snapshots }: CheckOptions,
  thread: LiveThread,
  { before, after, files }: RunChanges,
): Promise<void> {
  // Without a snapshot from both sides of the run there is nothing to compare.
  if (!before || !after || files.length === 0) return;
  // The diff is optional; without it the run still succeeded.
  const diff = await snapshots.diff(thread.summary.cwd, before, after).catch(() => "");
  const leftovers = await findDebugLeftovers(diff);
  if (leftovers.length === 0) return;
  const locations = leftovers
    .slice(0, mostLeftovers)
    .map(({ file, line, snippet }) => `${file}:${line} (${snippet.slice(0, 60)})`)
    .join(", ");
  thread.addNotice(translate("core.engine.notices.debugLeftover", { locations }), "warn");
}

/**
 * Returns the errors in what the run has changed; undefined if the checks couldn't run, in which case the
 * person is told why.
 */
async function findErrors(
  { approvals }: CheckOptions,
  thread: LiveThread,
  run: Run,
  checks: LintLoopConfig,
  changedFiles: readonly string[],
): Promise<readonly Diagnostic[] | undefined> {
  // The rules are fetched anew for each round, and the run's signal is handed on to the checks.
  const outcome = await runChecks(checks, await approvals.rulesFor(thread), run.signal);
  if (run.isOver) return undefined;
  if (outcome.kind === "blocked") {
    const { command, reason } = outcome;
    thread.addNotice(translate("core.engine.notices.lintBlocked", { command, reason }), "warn");
    return undefined;
  }
  if (outcome.kind === "timeout") {
    const { command } = outcome;
    const seconds = checks.timeoutSec;
    thread.addNotice(translate("core.engine.notices.lintTimedOut", { command, seconds }), "warn");
    return undefined;
  }
  // Told even when other commands gave readable errors, as those alone would hide this failure.
  for (const { command, exitCode, tail } of outcome.unreadable) {
    const code = String(exitCode ?? "?");
    thread.addNotice(translate("core.fixes.lint.unparsedFailure", { command, code, tail }), "warn");
  }
  const errors = await errorsIn(outcome.diagnostics, changedFiles, thread.summary.cwd);
  // A failure with unreadable output doesn't count as a pass.
  return errors.length === 0 && outcome.unreadable.length > 0 ? undefined : errors;
}

export async function errorsIn(
  diagnostics: readonly Diagnostic[],
  changedFiles: readonly string[],
  folder: string,
): Promise<readonly Diagnostic[]> {
  // Both sides must have the same form to be compared: with the folder "/p", the changed file
  // "/p/a" becomes "a".
  const changed = new Set(changedFiles.map((path) => projectRelativePath(path, folder)));
  const relevant: Diagnostic[] = [];
  for (const diagnostic of diagnostics.filter(({ severity }) => severity === "error")) {
    const file = await findChangedFile(diagnostic.file, changed, folder);
    // The diagnostic takes the changed file's path, so that "src/a.ts" and "web/src/a.ts" for one
    // error get the same key below.
    if (file !== undefined) relevant.push({ ...diagnostic, file });
  }
  // Severity and code are left out, so two checkers that report the same message at the same place
  // count once. The later one is kept, at the position of the first.
  const keyOf = ({ file, line, column = 0, message }: Diagnostic) =>
    JSON.stringify([file, line, column, message]);
  return [...new Map(relevant.map((diagnostic) => [keyOf(diagnostic), diagnostic])).values()];
}

/** A checker that ran in a package, as "npm run lint --workspace web" does, names files relative to that. */
async function findChangedFile(
  file: string,
  changed: ReadonlySet<string>,
  folder: string,
): Promise<string | undefined> {
  if (changed.has(file)) return file;
  // The slash keeps whole names apart: "a.ts" matches "web/a.ts" but not "web/data.ts".
  const inPackages = [...changed].filter((path) => path.endsWith(`/${file}`));
  if (inPackages.length === 0) return undefined;
  // If the file exists directly in the folder, the checker meant that one, and it is unchanged.
  // Only a failed access lets the path stand for a file in a package.
  return access(join(folder, file)).then(
    () => undefined,
    // The agent can find out which of several it is.
    () => (inPackages.length === 1 ? inPackages[0] : file),
  );
}

async function nextRound(
  { limits }: CheckOptions,
  thread: LiveThread,
  { checkRound }: Run,
  { maxRounds }: LintLoopConfig,
  errors: readonly Diagnostic[],
): Promise<Omit<CheckRound, "changedFiles"> | undefined> {
  // Zero means that the run came from the person's message and not from a round of fixing.
  const last = checkRound?.round ?? 0;
  const count = errors.length;
  const max = allowedRounds(maxRounds);
  if (count === 0) {
    // Without an earlier round nothing had been wrong, so a pass at the first try stays silent.
    if (last > 0) thread.addNotice(translate("core.engine.notices.lintPassed", { round: last, max }));
    return undefined;
  }
  const errorSummary = listDiagnostics(errors, mostInNotice);
  // With a maximum of 3, the errors left after round 3 are listed for the person and no fourth
  // round starts.
  if (last >= max) {
    thread.addNotice(translate("core.fixes.lint.maxRounds", { max, count, summary: errorSummary }), "warn");
    return undefined;
  }
  if (!(await mayWork(limits, thread))) {
    thread.addNotice(translate("core.engine.notices.lintLimitReached", { count }), "warn");
    return undefined;
  }
  const round = last + 1;
  thread.addNotice(translate("core.engine.notices.lintRound", { round, max, count }));
  return { round, prompt: fixPrompt(errors, round, max), errorCount: count, errorSummary };
}

function allowedRounds(maxRounds: number): number {
  // Zero and NaN are falsy and give the default. Others lose their fraction before they are
  // clamped, so 2.7 counts as 2.
  const { min, max, default: usual } = lintLoopLimits.maxRounds;
  return Math.min(max, Math.max(min, Math.trunc(maxRounds || usual)));
}

async function mayWork(
  limits: CheckOptions["limits"],
  { mode, state, summary }: LiveThread,
): Promise<boolean> {
  const { budgetUsd, modelId } = summary;
  // A null budget means no limit, and an unknown cost counts as nothing. A budget of 0 is used up
  // from the start, since 0 >= 0.
  if (budgetUsd !== null && (state.usage.estimatedCost ?? 0) >= budgetUsd) return false;
  // Any rejection means no, so that a reached limit ends the loop with a notice instead of an
  // error.
  return limits.assertMayWork({ mode, modelIds: [modelId] }).then(
    () => true,
    () => false,
  );
}
