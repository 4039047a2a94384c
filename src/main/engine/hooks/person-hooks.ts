/*
 * Runs the commands a person has tied to an event and records what came of them. Those that fit
 * the event and project run one after another, each judged against the thread's rules just before
 * its turn. A refused command yields the same kind of outcome as one that ran, so both reach the
 * thread and the approvals log by the same path. A failed command does not stop the next.
 */
import { randomUUID } from "node:crypto";
import { redactSecrets } from "../../../shared/redact-secrets.ts";
import type { HookEvent } from "../../../shared/settings/hooks.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import { judgeAutomationCommand } from "../../workspace/guard/commands/automation-command.ts";
import type { Approvals } from "../approvals/approvals.ts";
import type { LiveThread } from "../live-thread.ts";
import { type CommandLineRun, runCommandLine } from "./run-command-line.ts";

const keptOutput = 1_200;
const longestAuditDetail = 300;

export interface PersonHooksOptions {
  readonly settings: Pick<SettingsStore, "hooks">;
  readonly approvals: Pick<Approvals, "log" | "rulesFor">;
}

export interface HookOccasion {
  readonly event: HookEvent;
  readonly toolName?: string;
  /** What an edit has written, as full paths. */
  readonly files?: readonly string[];
}

/**
 * Runs the person's own commands for an event, in order. Their outcome is shown in the thread and has no
 * other effect.
 */
export async function runPersonHooks(
  { settings, approvals }: PersonHooksOptions,
  thread: LiveThread,
  { event, toolName, files }: HookOccasion,
): Promise<void> {
  const { cwd, projectPath, remote } = thread.summary;
  const run = thread.run;
  // Nothing runs without a current run, in a remote thread, or in the plan and question modes.
  if (!run || remote || thread.mode === "plan" || thread.mode === "question") return;
  const due = settings
    .hooks()
    .filter((hook) => hook.enabled && hook.event === event && ["*", projectPath].includes(hook.projectPath));
  for (const { command, timeoutSec } of due) {
    const verdict = await judgeAutomationCommand(command, await approvals.rulesFor(thread));
    // The run may have ended while the command was being judged. The remaining commands are then
    // dropped without an entry.
    if (run.isOver) return;
    const end = run.log.begin(event, command);
    // Only the beginning of the output is kept. Several edited files reach the command as one
    // string, joined by colons.
    const outcome: CommandLineRun = verdict.isAllowed
      ? await runCommandLine(command, {
          cwd,
          timeoutSec,
          signal: run.signal,
          keep: { head: keptOutput, tail: 0 },
          env: hookEnvironment({
            EVENT: event,
            PROJECT_PATH: projectPath,
            HOOK_TOOL: toolName,
            HOOK_FILES: files?.join(":"),
          }),
        })
      : {
          ok: false,
          timedOut: false,
          exitCode: null,
          output: verdict.reason ?? translate("core.hooks.errors.blockedBySecurity"),
          durationMs: 0,
        };
    end();
    const { ok, timedOut, output, durationMs } = outcome;
    thread.add({
      kind: "hook",
      id: randomUUID(),
      event,
      command,
      ok,
      ...(timedOut && { timedOut }),
      ...(output !== "" && { output }),
      durationMs,
    });
    // A refused command has neither succeeded nor timed out, so it is logged as "hook-error".
    const decision = ok ? "hook-ok" : timedOut ? "hook-timeout" : "hook-error";
    // Secrets are removed before the cut, since a secret cut in half might no longer be
    // recognised.
    const detail = redactSecrets(command).slice(0, longestAuditDetail);
    approvals.log.recordText(thread, `hook:${event}`, detail, decision);
  }
}

/** Each variable is set under the application's name, and under the former name that older hooks use. */
function hookEnvironment({
  EVENT,
  ...others
}: Readonly<Record<string, string | undefined>>): Readonly<Record<string, string>> {
  // EVENT becomes HOOK_EVENT, so a command reads TAVRINO_HOOK_EVENT or ORVANE_HOOK_EVENT. A value
  // that does not apply, such as the files of an event without an edit, is left out and not set to
  // "undefined".
  const entries = Object.entries({ HOOK_EVENT: EVENT, ...others }).flatMap(([name, value]) =>
    value === undefined
      ? []
      : [
          [`TAVRINO_${name}`, value],
          [`ORVANE_${name}`, value],
        ],
  );
  return Object.fromEntries(entries);
}
