/*
 * Builds the label of a working folder: the text for no folder comes first, then the project's
 * name, then the last part of the path. A worktree that still exists adds a suffix.
 */
import type { PublicProject } from "../../../shared/settings/public-settings.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";

/** Names the working folder of a task, or of the next one. */
export function folderLabel(
  folder: string,
  project: PublicProject | undefined,
  summary: ThreadSummary | undefined,
): string {
  const name = summary?.noFolder ? translate("wb.sidebar.noFolder") : (project?.name ?? lastSegment(folder));
  const isCopy = summary?.worktree !== undefined && !summary.worktree.removed;
  return isCopy ? `${name} · ${translate("wb.app.worktreeSuffix")}` : name;
}

/**
 * "/home/me/app/" gives "app"; "/" has no segment that is not empty and comes back whole.
 */
export const lastSegment = (path: string): string =>
  path.split(/[\\/]/).findLast((segment) => segment !== "") ?? path;
