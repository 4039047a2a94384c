/*
 * Draws one row of the task list: a status mark and shortened title above a line with project and
 * age. It works out the texts and marks from the row's threads and leaves clicks, keys and the
 * menu to the shared sidebar row, to which those props pass unchanged. A comparison takes its
 * title and unread state from its first task.
 */
import { ChatIcon, FlagIcon, LayersIcon } from "../../base/controls/icons.tsx";
import { Dot } from "../../base/controls/marks.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { shortenPathTitle } from "../tab-bar/shorten-path-title.ts";
import { formatAge } from "./format-age.ts";
import { SidebarRow, type SidebarRowProps } from "./sidebar-row.tsx";
import styles from "./task-list.module.css";
import { isArchivedRow, isPinnedRow, type TaskRow } from "./task-rows.ts";

interface TaskRowViewProps
  extends Pick<
    SidebarRowProps,
    "isCurrent" | "isMenuOpen" | "onOpen" | "onRename" | "onPin" | "onMenu" | "onKey"
  > {
  readonly row: TaskRow;
  /** Empty where all tasks are of the same project. */
  readonly project: string;
  /**
   * Worked out by the list for the whole row; undefined lets the unread dot or an icon show
   * instead.
   */
  readonly status: "waiting" | "running" | undefined;
  readonly isSelected: boolean;
}

/** A task, or the comparison of several. */
export function TaskRowView({ row, project, status, isSelected, ...rest }: TaskRowViewProps) {
  const { t } = useLocale();
  // Safe to take without a check, as a row's threads are never empty.
  const [first] = row.threads;
  // An archived row shows no pin and offers no pinning, even when a task in it is still marked as
  // pinned.
  const isArchived = isArchivedRow(row);
  // The age of the most recently updated task: times of 100 and 250 give the age of 250.
  const age = formatAge(Math.max(...row.threads.map(({ updatedAt }) => updatedAt)));
  // A comparison tells its number of tasks in place of the project. When this is empty, the age
  // stands alone without the dot between.
  const about = row.group ? t("wb.sidebar.raceMeta", { count: row.threads.length }) : project;
  return (
    <SidebarRow
      {...rest}
      name={first.title}
      title={first.title}
      className={joinClasses(styles.task, first.unread && styles.unread, isArchived && styles.archived)}
      isPressed={isSelected}
      isPinned={isPinnedRow(row) && !isArchived}
      canPin={!isArchived}
    >
      <span className={styles.title}>
        <StatusMark row={row} status={status} />{" "}
        <OneLine kind="name">{shortenPathTitle(first.title)}</OneLine>
      </span>{" "}
      <span className={styles.meta}>{about ? `${about} · ${age}` : age}</span>
    </SidebarRow>
  );
}

/**
 * One mark at a time: waiting or running hides unread, and unread hides the icon of the kind.
 */
function StatusMark({ row, status }: Pick<TaskRowViewProps, "row" | "status">) {
  const { t } = useLocale();
  const [first] = row.threads;
  if (status) {
    const label = t(status === "waiting" ? "wb.tabBar.statusWaiting" : "wb.tabBar.statusRunning");
    return <Dot state={status} label={label} />;
  }
  if (first.unread) return <Dot state="unread" label={t("wb.sidebar.unread")} />;
  // The flag comes first, so a comparison keeps it even when its first task has a worktree.
  const Icon = row.group ? FlagIcon : first.worktree ? LayersIcon : ChatIcon;
  return <Icon size={13} />;
}
