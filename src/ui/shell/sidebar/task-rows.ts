import type { ThreadSummary } from "../../../shared/threads/thread.ts";

/** One row of the task list: a task, or all tasks that compare models on one prompt. */
export interface TaskRow {
  readonly key: string;
  /** The race group; absent for a single task. */
  readonly group?: string;
  /** In list order; never empty. */
  readonly threads: readonly [ThreadSummary, ...ThreadSummary[]];
}

export interface TaskSections {
  readonly pinned: readonly TaskRow[];
  readonly recent: readonly TaskRow[];
  readonly archived: readonly TaskRow[];
}

export interface TaskFilter {
  readonly text: string;
  /** Undefined shows the tasks of all projects. */
  readonly project: string | undefined;
  /** The names of the listed projects, by path. */
  readonly projectNames: ReadonlyMap<string, string>;
  readonly noFolderLabel: string;
}

export const idsOf = (row: TaskRow): readonly string[] => row.threads.map(({ id }) => id);
export const isPinnedRow = (row: TaskRow): boolean => row.threads.some(({ pinned }) => pinned);
export const isArchivedRow = (row: TaskRow): boolean => row.threads.every(({ archived }) => archived);

export const projectLabel = (thread: ThreadSummary, filter: TaskFilter): string =>
  thread.noFolder ? filter.noFolderLabel : (filter.projectNames.get(thread.projectPath) ?? "");

/** Tasks of projects that were removed from the list stay on the disk, but are not shown. */
export const isListed = (thread: ThreadSummary, filter: TaskFilter): boolean =>
  thread.noFolder === true || filter.projectNames.has(thread.projectPath);

/** A comparison stands where its latest task stands. */
export function taskSections(threads: readonly ThreadSummary[], filter: TaskFilter): TaskSections {
  const wanted = filter.text.trim().toLowerCase();
  const isVisible = (thread: ThreadSummary) =>
    isListed(thread, filter) &&
    (filter.project === undefined || thread.projectPath === filter.project) &&
    (wanted === "" || `${thread.title} ${projectLabel(thread, filter)}`.toLowerCase().includes(wanted));

  const rows = new Map<
    string,
    { key: string; group?: string; threads: [ThreadSummary, ...ThreadSummary[]] }
  >();
  for (const thread of threads.filter(isVisible)) {
    const group = thread.raceGroup;
    const key = group ? `race:${group}` : thread.id;
    const row = rows.get(key);
    if (row) row.threads.push(thread);
    else rows.set(key, { key, ...(group && { group }), threads: [thread] });
  }
  const all: readonly TaskRow[] = [...rows.values()];
  const live = all.filter((row) => !isArchivedRow(row));
  return {
    pinned: live.filter(isPinnedRow),
    recent: live.filter((row) => !isPinnedRow(row)),
    archived: all.filter(isArchivedRow),
  };
}

/** The rows from one to another, both included; none when one of them is not in view. */
export function rowsBetween(rows: readonly TaskRow[], fromKey: string, toKey: string): readonly TaskRow[] {
  const from = rows.findIndex(({ key }) => key === fromKey);
  const to = rows.findIndex(({ key }) => key === toKey);
  return from < 0 || to < 0 ? [] : rows.slice(Math.min(from, to), Math.max(from, to) + 1);
}
