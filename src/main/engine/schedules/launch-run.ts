import type { Model } from "../../../shared/account/models.ts";
import type { ProjectEntry } from "../../../shared/projects/project.ts";
import type { ScheduleEntry, ScheduleRun } from "../../../shared/settings/schedules.ts";
import { isLocalAgent } from "../../../shared/system/local-agent-catalog.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { hasLostFolder } from "../../../shared/threads/has-lost-folder.ts";
import type { ThreadPatch } from "../../../shared/threads/requests.ts";
import type { ThreadUsage } from "../../../shared/threads/thread.ts";
import { keyIsReadable } from "../../core/gateway/read-for-connection.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import { hasCommits } from "../../workspace/git/run-git.ts";
import type { Engine } from "../engine.ts";

const fallbackRunBudgetUsd = 1;

export interface LaunchServices {
  readonly settings: SettingsStore;
  readonly engine: Engine;
  readonly models: { current(): readonly Model[] };
}

export type Launch =
  | { readonly kind: "started"; readonly threadId: string; readonly usageBefore?: ThreadUsage }
  | { readonly kind: "refused"; readonly outcome: ScheduleRun["outcome"]; readonly note: string };

/** Sends the schedule's prompt to a new thread or to its dedicated one. Rejects when the engine does. */
export async function launchRun(
  services: LaunchServices,
  schedule: ScheduleEntry,
  project: ProjectEntry,
): Promise<Launch> {
  const { settings, engine } = services;
  const { defaultModel, defaultBudgetUsd, defaultWorktree, effort } = settings.prefs();
  const { prompt, mode, name } = schedule;
  const wantedModel = schedule.modelId ?? defaultModel ?? "";
  const isLocal = isLocalAgent(wantedModel);

  const problem = isLocal
    ? engine.findPolicyProblem({ mode, modelIds: [wantedModel] })
    : await findGatewayProblem(services);
  if (problem) return { kind: "refused", outcome: "skipped_allowance", note: problem };
  const modelId = isLocal ? wantedModel : resolveModelId(wantedModel, services.models.current());
  if (!modelId)
    return { kind: "refused", outcome: "error", note: translate("core.scheduler.notes.noModelAvailable") };

  const budgetUsd = schedule.budgetUsd || defaultBudgetUsd || fallbackRunBudgetUsd;
  const message = { prompt, mode, modelId, effort };
  const dedicated = await findDedicatedThread(engine, schedule);
  if (dedicated) {
    const threadId = dedicated.summary.id;
    const costBeforeUsd = dedicated.usage.estimatedCost ?? 0;
    await engine.sendMessage({ ...message, threadId, budgetUsd: costBeforeUsd + budgetUsd });
    // It may have been archived since the last run, and would work unseen.
    if (dedicated.summary.archived) await changeThread(engine, threadId, { archived: false });
    return { kind: "started", threadId, usageBefore: dedicated.usage };
  }

  const { path: projectPath, remote } = project;
  // As for tasks that are started by hand, only a repository with a commit can have worktrees.
  const place = remote ? { remote } : { useWorktree: defaultWorktree && (await hasCommits(projectPath)) };
  const threadId = await engine.startThread({ ...message, ...place, projectPath, budgetUsd });
  const title = translate("core.scheduler.threadTitle", { name });
  await changeThread(engine, threadId, { title, unread: true });
  return { kind: "started", threadId };
}

/** After a failure the agent is at work all the same, and the run must be followed. */
async function changeThread(engine: Engine, threadId: string, patch: ThreadPatch): Promise<void> {
  await engine.updateThreads([threadId], patch).catch((error: unknown) => {
    console.error("A scheduled task could not be changed:", error);
  });
}

/** The engine's check also fetches the list of models while that is empty. */
async function findGatewayProblem({ settings, engine }: LaunchServices): Promise<string | null> {
  await keyIsReadable(settings);
  return settings.apiKey() ? engine.findWorkProblem() : translate("core.engine.errors.noApiKey");
}

/** A model that the gateway no longer lists gives way to the first one that it does. */
function resolveModelId(wanted: string, models: readonly Model[]): string {
  return models.some(({ id }) => id === wanted) ? wanted : (models[0]?.id ?? wanted);
}

/** Returns undefined when the thread is gone, has lost its folder, or belongs to the schedule's former project. */
async function findDedicatedThread(
  engine: Engine,
  { target, dedicatedThreadId, projectPath }: ScheduleEntry,
) {
  const thread =
    target === "dedicated_thread" && dedicatedThreadId
      ? await engine.getThread(dedicatedThreadId)
      : undefined;
  return thread?.summary.projectPath === projectPath && !hasLostFolder(thread.summary) ? thread : undefined;
}
