import { type KeyboardEvent, type MouseEvent, memo, useCallback, useMemo, useRef, useState } from "react";
import { Button, IconButton } from "../../base/button.tsx";
import type { ContextMenuItem } from "../../base/context-menu.tsx";
import {
  ArchiveIcon,
  ChatIcon,
  ChevronRightIcon,
  CloseIcon,
  DownloadIcon,
  ExternalLinkIcon,
  FlagIcon,
  LayersIcon,
  PencilIcon,
  PinIcon,
  SearchIcon,
  TrashIcon,
  UndoIcon,
  UnpinIcon,
} from "../../base/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/locale.tsx";
import { CountBadge, Dot } from "../../base/marks.tsx";
import { shortenPathTitle } from "../tab-bar/shorten-path-title.ts";
import { activeRace, activeThreadId, hasLiveWorktree } from "../workbench/derived.ts";
import type { ThreadAction } from "../workbench/thread-actions.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import { formatAge } from "./format-age.ts";
import type { RowMenuSlot } from "./row-menu.ts";
import styles from "./sidebar.module.css";
import { SidebarRow } from "./sidebar-row.tsx";
import { useStoredFlag } from "./stored-flags.ts";
import {
  idsOf,
  isArchivedRow,
  isListed,
  isPinnedRow,
  projectLabel,
  rowsBetween,
  type TaskFilter,
  type TaskRow,
  taskSections,
} from "./task-rows.ts";

const showAllKey = "orvane.sidebar.showAll";
const archiveOpenKey = "orvane.sidebar.archiveOpen";
const nothingSelected: ReadonlySet<string> = new Set();

interface TaskListProps {
  readonly slot: RowMenuSlot;
  readonly runningIds: ReadonlySet<string>;
  readonly waitingIds: ReadonlySet<string>;
  readonly selection: ReadonlySet<string>;
  onSelect(selection: ReadonlySet<string>): void;
}

export function TaskList({ slot, runningIds, waitingIds, selection, onSelect }: TaskListProps) {
  const { t } = useLocale();
  const { threads, tabs } = useWorkbench();
  const summaries = useWorkbenchState((state) => state.summaries);
  const projects = useWorkbenchState((state) => state.settings?.projects);
  const selectedProject = useWorkbenchState(({ noFolder, selectedProject }) =>
    noFolder ? undefined : selectedProject,
  );
  const currentThread = useWorkbenchState(activeThreadId);
  const currentRace = useWorkbenchState(activeRace);
  const [text, setText] = useState("");
  const [isSearching, setIsSearching] = useState(false);
  const [showsAll, setShowsAll] = useStoredFlag(showAllKey);
  const [isArchiveOpen, setIsArchiveOpen] = useStoredFlag(archiveOpenKey);
  const anchor = useRef<string>(undefined);
  const list = useRef<HTMLDivElement>(null);

  const scope = showsAll ? undefined : selectedProject;
  const filter = useMemo(
    (): TaskFilter => ({
      text,
      project: scope,
      projectNames: new Map(projects?.map(({ path, name }) => [path, name])),
      noFolderLabel: t("wb.sidebar.noFolder"),
    }),
    [text, scope, projects, t],
  );
  const { pinned, recent, archived } = useMemo(() => taskSections(summaries, filter), [summaries, filter]);
  const archivedCount = useMemo(
    () => summaries.filter((thread) => thread.archived && isListed(thread, filter)).length,
    [summaries, filter],
  );
  const visible = [...pinned, ...recent, ...(isArchiveOpen ? archived : [])];
  const isSelected = (row: TaskRow) => idsOf(row).every((id) => selection.has(id));
  const selectedRows = visible.filter(isSelected);

  const open = (row: TaskRow) => (row.group ? tabs.openRace(row.group) : tabs.openThread(row.threads[0].id));
  /** What an action on a row is meant for: the whole selection when the row is part of it. */
  const targets = (row: TaskRow) => (selection.size > 1 && isSelected(row) ? selectedRows : [row]);
  const run = (action: ThreadAction, rows: readonly TaskRow[]) => {
    onSelect(nothingSelected);
    void threads.run(action, rows.flatMap(idsOf));
  };

  const onClick = (row: TaskRow, event: MouseEvent | KeyboardEvent) => {
    if (event.ctrlKey || event.metaKey) {
      const next = new Set(selection);
      const isWhole = isSelected(row);
      for (const id of idsOf(row)) isWhole ? next.delete(id) : next.add(id);
      anchor.current = row.key;
      return onSelect(next);
    }
    const range = event.shiftKey && anchor.current ? rowsBetween(visible, anchor.current, row.key) : [];
    if (range.length > 0) return onSelect(new Set([...selection, ...range.flatMap(idsOf)]));
    onSelect(nothingSelected);
    anchor.current = row.key;
    open(row);
  };

  const onKey = (row: TaskRow, event: KeyboardEvent<HTMLElement>) => {
    if (event.key === "Delete" || event.key === "Backspace") {
      void threads.run("delete", targets(row).flatMap(idsOf));
    } else if (event.key === "ArrowDown" || event.key === "ArrowUp") {
      const rows = [...(list.current?.querySelectorAll<HTMLElement>("[role=button]") ?? [])];
      rows[rows.indexOf(event.currentTarget) + (event.key === "ArrowDown" ? 1 : -1)]?.focus();
    } else return;
    event.preventDefault();
  };

  const openMenu = (row: TaskRow, x: number, y: number, fromButton?: boolean) => {
    const rows = targets(row);
    if (!isSelected(row)) onSelect(new Set(idsOf(row)));
    const items = taskMenu(rows, (action) => (action === "open" ? open(row) : run(action, rows)));
    const menu = { owner: row.key, x, y, label: t("wb.sidebar.taskMenuLabel"), items };
    if (fromButton) slot.openFromButton({ ...menu, align: "right" });
    else slot.open(menu);
  };

  // Rows are drawn once for each change of their task; what they do is always the latest.
  const actions = useRef({ onClick, onKey, openMenu, run, targets });
  actions.current = { onClick, onKey, openMenu, run, targets };

  const draw = (row: TaskRow) => {
    const ids = idsOf(row);
    return (
      <TaskRowView
        key={row.key}
        row={row}
        threads={row.threads}
        actions={actions}
        project={scope && !row.group ? "" : projectLabel(row.threads[0], filter)}
        status={
          ids.some((id) => waitingIds.has(id))
            ? "waiting"
            : ids.some((id) => runningIds.has(id))
              ? "running"
              : undefined
        }
        isCurrent={row.group ? row.group === currentRace : row.threads[0].id === currentThread}
        isSelected={isSelected(row)}
        isMenuOpen={slot.menu?.owner === row.key}
      />
    );
  };

  const toggleSearch = () => {
    setIsSearching(!isSearching);
    setText("");
  };
  const projectName = projects?.find(({ path }) => path === selectedProject)?.name;

  return (
    <section className={styles.tasks}>
      <div className={styles.heading}>
        <h2>{t("wb.sidebar.tabTasks")}</h2>
        {selectedProject && (
          <button
            type="button"
            className={styles.scope}
            aria-pressed={showsAll}
            title={t(showsAll ? "wb.sidebar.showSelectedProjectOnly" : "wb.sidebar.showAllProjects")}
            onClick={() => setShowsAll(!showsAll)}
          >
            {showsAll ? t("wb.sidebar.allProjects") : projectName}
          </button>
        )}
        <IconButton
          isSmall
          label={t("wb.sidebar.searchTasks")}
          aria-pressed={isSearching}
          onClick={toggleSearch}
        >
          <SearchIcon size={13} />
        </IconButton>
      </div>

      {isSearching && (
        <div className={styles.search}>
          <SearchIcon size={13} />
          <input
            // biome-ignore lint/a11y/noAutofocus: the person has just asked for the field
            autoFocus
            value={text}
            spellCheck={false}
            aria-label={t("wb.sidebar.searchTasks")}
            placeholder={t("wb.sidebar.searchTasksPlaceholder")}
            onChange={(event) => setText(event.currentTarget.value)}
            onKeyDown={(event) => event.key === "Escape" && toggleSearch()}
          />
          {text && (
            <IconButton isSmall label={t("wb.sidebar.clearSearch")} onClick={() => setText("")}>
              <CloseIcon size={12} />
            </IconButton>
          )}
        </div>
      )}

      {selection.size > 1 && !slot.menu && (
        <div className={styles.selection}>
          <span role="status">{t("wb.sidebar.selectedCount", { count: selectedRows.length })}</span>
          <Button look="link" onClick={() => onSelect(nothingSelected)}>
            {t("wb.common.clear")}
          </Button>
        </div>
      )}

      {/* biome-ignore lint/a11y/noStaticElementInteractions: Escape anywhere in the list empties the selection */}
      <div
        ref={list}
        className={styles.rows}
        onKeyDown={(event) => event.key === "Escape" && selection.size > 0 && onSelect(nothingSelected)}
      >
        {pinned.length + recent.length + archived.length === 0 && (
          <p className={styles.nothing}>
            {t(text.trim() ? "wb.sidebar.noMatchingTasks" : "wb.sidebar.noTasksYet")}
          </p>
        )}
        {pinned.length > 0 && (
          <>
            <h3 className={styles.label}>
              <PinIcon size={11} />
              {t("wb.sidebar.pinnedSection")}
            </h3>
            {pinned.map(draw)}
            {recent.length > 0 && <h3 className={styles.label}>{t("wb.sidebar.recentSection")}</h3>}
          </>
        )}
        {recent.map(draw)}
        {(archived.length > 0 || (archivedCount > 0 && !text.trim())) && (
          <>
            <button
              type="button"
              className={joinClasses(styles.label, styles.archive)}
              aria-expanded={isArchiveOpen}
              onClick={() => setIsArchiveOpen(!isArchiveOpen)}
            >
              <ChevronRightIcon size={11} className={styles.chevron} />
              <ArchiveIcon size={12} />
              {t("wb.sidebar.archiveSection")}
              <CountBadge count={text.trim() ? archived.length : archivedCount} />
            </button>
            {isArchiveOpen && archived.map(draw)}
            {isArchiveOpen && archived.length === 0 && (
              <p className={styles.nothing}>{t("wb.sidebar.emptyArchiveInView")}</p>
            )}
          </>
        )}
      </div>
    </section>
  );

  function taskMenu(
    rows: readonly TaskRow[],
    act: (action: ThreadAction) => void,
  ): readonly ContextMenuItem[] {
    const count = rows.length;
    const [only] = count === 1 ? rows : [];
    const first = only?.threads[0];
    const isAllPinned = rows.every(isPinnedRow);
    const isAllArchived = rows.every(isArchivedRow);
    const item = (label: string, Icon: typeof ChatIcon, action: ThreadAction, hint?: string) => ({
      label,
      icon: <Icon size={14} />,
      ...(hint && { hint }),
      onSelect: () => act(action),
    });
    return [
      ...(first
        ? [
            item(t("wb.sidebar.menuOpen"), ChatIcon, "open"),
            item(t("wb.sidebar.menuOpenWindow"), ExternalLinkIcon, "open-window"),
            item(
              t(first.unread ? "wb.sidebar.menuMarkRead" : "wb.sidebar.menuMarkUnread"),
              ChatIcon,
              "toggle-unread",
            ),
            item(
              t(hasLiveWorktree(first) ? "wb.sidebar.menuMoveToLocal" : "wb.sidebar.menuMoveToWorktree"),
              LayersIcon,
              "toggle-worktree",
            ),
            item(t("wb.common.rename"), PencilIcon, "rename", "F2"),
          ]
        : []),
      isAllPinned
        ? item(t("wb.sidebar.menuUnpin", { count }), UnpinIcon, "unpin")
        : item(t("wb.sidebar.menuPin", { count }), PinIcon, "pin"),
      isAllArchived
        ? item(t("wb.sidebar.menuUnarchive", { count }), UndoIcon, "unarchive")
        : item(t("wb.sidebar.menuArchive", { count }), ArchiveIcon, "archive"),
      item(t("wb.sidebar.menuExportMarkdown", { count }), DownloadIcon, "export"),
      { kind: "separator" },
      { ...item(t("wb.sidebar.menuDelete", { count }), TrashIcon, "delete", "⌫"), danger: true },
    ];
  }
}

interface TaskRowActions {
  onClick(row: TaskRow, event: MouseEvent | KeyboardEvent): void;
  onKey(row: TaskRow, event: KeyboardEvent<HTMLElement>): void;
  openMenu(row: TaskRow, x: number, y: number, fromButton?: boolean): void;
  run(action: ThreadAction, rows: readonly TaskRow[]): void;
  targets(row: TaskRow): readonly TaskRow[];
}

interface TaskRowViewProps {
  readonly row: TaskRow;
  readonly threads: TaskRow["threads"];
  readonly actions: { readonly current: TaskRowActions };
  readonly project: string;
  readonly status: "waiting" | "running" | undefined;
  readonly isCurrent: boolean;
  readonly isSelected: boolean;
  readonly isMenuOpen: boolean;
}

const TaskRowView = memo(
  function TaskRowView({ row, actions, project, status, isMenuOpen, ...props }: TaskRowViewProps) {
    const { t } = useLocale();
    const [first] = row.threads;
    const isPinned = isPinnedRow(row);
    const isArchived = isArchivedRow(row);
    const title = shortenPathTitle(first.title);
    const age = formatAge(Math.max(...row.threads.map(({ updatedAt }) => updatedAt)));
    const about = row.group ? t("wb.sidebar.raceMeta", { count: row.threads.length }) : project;
    const open = useCallback(
      (event: MouseEvent | KeyboardEvent) => actions.current.onClick(row, event),
      [actions, row],
    );
    return (
      <SidebarRow
        name={first.title}
        title={first.title}
        className={joinClasses(styles.task, first.unread && styles.unread, isArchived && styles.archived)}
        isCurrent={props.isCurrent}
        isPressed={props.isSelected}
        isPinned={isPinned && !isArchived}
        canPin={!isArchived}
        isMenuOpen={isMenuOpen}
        onOpen={open}
        onRename={() => {
          if (actions.current.targets(row).length === 1) actions.current.run("rename", [row]);
        }}
        onPin={() => actions.current.run(isPinned ? "unpin" : "pin", [row])}
        onMenu={(x, y, fromButton) => actions.current.openMenu(row, x, y, fromButton)}
        onKey={(event) => actions.current.onKey(row, event)}
      >
        <span className={styles.taskTitle}>
          <StatusMark row={row} status={status} />
          <span>{title}</span>
        </span>
        <span className={styles.meta}>{about ? `${about} · ${age}` : age}</span>
      </SidebarRow>
    );
  },
  (before, after) =>
    before.threads.length === after.threads.length &&
    before.threads.every((thread, index) => thread === after.threads[index]) &&
    before.project === after.project &&
    before.status === after.status &&
    before.isCurrent === after.isCurrent &&
    before.isSelected === after.isSelected &&
    before.isMenuOpen === after.isMenuOpen,
);

function StatusMark({ row, status }: Pick<TaskRowViewProps, "row" | "status">) {
  const { t } = useLocale();
  const [first] = row.threads;
  if (status) {
    const label = t(status === "waiting" ? "wb.tabBar.statusWaiting" : "wb.tabBar.statusRunning");
    return <Dot state={status} label={label} />;
  }
  if (first.unread) return <Dot state="unread" label={t("wb.sidebar.unread")} />;
  const Icon = row.group ? FlagIcon : first.worktree ? LayersIcon : ChatIcon;
  return <Icon size={13} />;
}
