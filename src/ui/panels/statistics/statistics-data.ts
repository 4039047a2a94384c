import { useMemo } from "react";
import type { Account } from "../../../shared/account/account.ts";
import type { Model } from "../../../shared/account/models.ts";
import type { PublicProject } from "../../../shared/settings/public-settings.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadState, ThreadSummary } from "../../../shared/threads/thread.ts";
import { type ReadonlyStore, useStore } from "../../base/state/store.ts";
import { useClock } from "../../base/state/use-clock.ts";
import type { HostState } from "../panel.ts";

export const statsScopes = ["session", "project", "all"] as const;
export type StatsScope = (typeof statsScopes)[number];

/** What the dialog computes from, as it was at one tick of its clock. */
export interface StatisticsData {
  readonly now: number;
  /** The tasks of each scope: of the session tab, of the current project, and of every listed project. */
  readonly threads: Readonly<Record<StatsScope, readonly ThreadSummary[]>>;
  /** The task of the session tab. */
  readonly task: ThreadState | undefined;
  readonly isComparison: boolean;
  readonly projectPath: string | undefined;
  readonly projects: readonly PublicProject[];
  readonly models: readonly Model[];
  readonly account: Account | undefined;
}

/** A running task is pushed many times a second; its figures are sampled once a second. */
export function useStatisticsData(state: ReadonlyStore<HostState>): StatisticsData {
  const summaries = useStore(state, (all) => all.summaries);
  const settings = useStore(state, (all) => all.settings);
  const models = useStore(state, (all) => all.models);
  const account = useStore(state, (all) => all.account);
  const session = useStore(state, (all) => all.raceGroup ?? all.thread?.summary.id);
  const isRunning = useMemo(
    () => summaries.some(({ stats }) => stats.runningSince !== undefined),
    [summaries],
  );
  const now = useClock(isRunning ? 1_000 : 30_000);
  return useMemo(() => {
    const { thread, raceGroup, threadStates, selectedProject } = state.get();
    // The list takes over a task's statistics only when its run ends.
    const current = summaries.map((summary) => {
      const stats = threadStates.get(summary.id)?.summary.stats ?? summary.stats;
      return stats === summary.stats ? summary : { ...summary, stats };
    });
    const projects = settings?.projects ?? [];
    const listed = new Set(projects.map(({ path }) => path));
    const all = current.filter((summary) => listed.has(summary.projectPath));

    const isInSession = (summary: ThreadSummary) =>
      session !== undefined && (raceGroup ? summary.raceGroup : summary.id) === session;
    const inSession = current.filter(isInSession);
    const projectPath = inSession.find(({ noFolder }) => !noFolder)?.projectPath ?? selectedProject;
    const threads = {
      session: inSession,
      project: all.filter((summary) => summary.projectPath === projectPath),
      all,
    };
    const isComparison = raceGroup !== undefined;
    return { now, threads, task: thread, isComparison, projectPath, projects, models, account };
  }, [state, summaries, settings, models, account, session, now]);
}

export const projectDisplayName = (
  path: string,
  projects: readonly Pick<PublicProject, "path" | "name">[],
): string =>
  projects.find((project) => project.path === path)?.name ||
  path.split(/[/\\]/).at(-1) ||
  translate("panel.stats.projectFallback");

export const modelName = (modelId: string, models: readonly Model[]): string =>
  models.find(({ id }) => id === modelId)?.name ?? modelId;
