/*
 * Draws the sidebar's task list and turns clicks, keys and menu choices on its rows into selection
 * changes, opened tabs and thread actions. Summaries from the workbench pass through a filter into
 * pinned, recent and archived rows, which become one flat array of entries for the long list. The
 * selection belongs to the parent and holds thread ids, while rows, the range anchor and focus go
 * by row key. Handlers are built anew on each render, so they work on the rows and selection of
 * that render.
 */
import { type KeyboardEvent, type MouseEvent, useEffect, useMemo, useReducer, useRef, useState } from "react";
import { Button, IconButton } from "../../base/controls/button.tsx";
import { DisclosureChevron } from "../../base/controls/disclosure-chevron.tsx";
import { ArchiveIcon, CloseIcon, PinIcon, SearchIcon } from "../../base/controls/icons.tsx";
import { type ListEntry, LongList, type LongListHandle } from "../../base/controls/long-list.tsx";
import { CountBadge } from "../../base/controls/marks.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { activeRace, activeThreadId } from "../workbench/derived.ts";
import type { ThreadAction } from "../workbench/thread-actions.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import type { MenuPlace, RowMenuSlot } from "./row-menu.ts";
import { useStoredFlag } from "./stored-flags.ts";
import styles from "./task-list.module.css";
import { taskMenu } from "./task-menu.tsx";
import { TaskRowView } from "./task-row-view.tsx";
import {
  idsOf,
  isListed,
  isPinnedRow,
  projectLabel,
  rowsBetween,
  type TaskFilter,
  type TaskRow,
  taskSections,
} from "./task-rows.ts";

/**
 * One shared set, so clearing an already cleared selection hands the parent the same reference
 * again.
 */
const nothingSelected: ReadonlySet<string> = new Set();
const rowHeight = 42;
const labelHeight = 30;
/** In a narrow sidebar some languages need two lines. */
const messageHeight = 46;

interface TaskListProps {
  /**
   * Holds the one open row menu; its owner is compared with row keys to mark the row it belongs
   * to.
   */
  readonly slot: RowMenuSlot;
  readonly runningIds: ReadonlySet<string>;
  readonly waitingIds: ReadonlySet<string>;
  /**
   * Thread ids, not row keys: a comparison of three tasks puts three ids in here.
   */
  readonly selection: ReadonlySet<string>;
  onSelect(selection: ReadonlySet<string>): void;
}

export function TaskList({ slot, runningIds, waitingIds, selection, onSelect }: TaskListProps) {
  const { t } = useLocale();
  const { threads, tabs } = useWorkbench();
  const summaries = useWorkbenchState((state) => state.summaries);
  const projects = useWorkbenchState((state) => state.settings?.projects);
  // While no folder is chosen this is undefined, which lists the tasks of all projects and leaves
  // out the scope button in the heading.
  const selectedProject = useWorkbenchState(({ noFolder, selectedProject }) =>
    noFolder ? undefined : selectedProject,
  );
  const currentThread = useWorkbenchState(activeThreadId);
  const currentRace = useWorkbenchState(activeRace);
  useRenderOnFocus();
  const [text, setText] = useState("");
  const [isSearching, setIsSearching] = useState(false);
  const [showsAll, setShowsAll] = useStoredFlag("orvane.sidebar.showAll");
  const [isArchiveOpen, setIsArchiveOpen] = useStoredFlag("orvane.sidebar.archiveOpen");
  // Key of the row last clicked plainly or with Ctrl or Cmd, where a Shift range starts. It is a
  // ref because nothing drawn depends on it.
  const anchor = useRef<string>(undefined);
  const list = useRef<LongListHandle>(null);
  const searchButton = useRef<HTMLButtonElement>(null);

  const scope = showsAll ? undefined : selectedProject;
  const isFiltered = text.trim() !== "";
  // Memoized because both computations below take the filter object as a dependency; a new object
  // on each render would make them run every time.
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
  // Counts single tasks over all listed projects, whatever the search text and scope. A comparison
  // of three archived tasks adds 3 here but is one row in the archived section.
  const archivedCount = useMemo(
    () => summaries.filter((thread) => thread.archived && isListed(thread, filter)).length,
    [summaries, filter],
  );
  // The rows in the order they are drawn, without those of a closed archive. Arrow keys and Shift
  // ranges walk this array, so its order must match that of the entries below.
  const visible = [...pinned, ...recent, ...(isArchiveOpen ? archived : [])];
  // A comparison counts as selected only when all its tasks are; one of three leaves it
  // unselected.
  const isSelected = (row: TaskRow) => idsOf(row).every((id) => selection.has(id));
  // Selected rows that the search, scope or closed archive hides are left out, so actions on the
  // selection reach only rows in view.
  const selectedRows = selection.size > 0 ? visible.filter(isSelected) : [];

  const open = (row: TaskRow) => (row.group ? tabs.openRace(row.group) : tabs.openThread(row.threads[0].id));
  /** What an action on a row is meant for: the whole selection when the row is part of it. */
  const targets = (row: TaskRow) => (selection.size > 1 && isSelected(row) ? selectedRows : [row]);
  // Actions work on thread ids, so one on a comparison is sent for each of its tasks.
  const run = (action: ThreadAction, rows: readonly TaskRow[]) => {
    void threads.run(action, rows.flatMap(idsOf));
  };

  // Ctrl or Cmd toggles a row, Shift adds a range, and anything else opens the row. Key events
  // skip both modifier branches and go straight to opening.
  const onClick = (row: TaskRow, event: MouseEvent | KeyboardEvent) => {
    const isClick = event.type === "click";
    if (isClick && (event.ctrlKey || event.metaKey)) {
      const next = new Set(selection);
      // Decided before the loop changes anything, so all ids of a row go the same way: with one of
      // two tasks selected, a click adds both, and the next removes both.
      const isWhole = isSelected(row);
      for (const id of idsOf(row)) isWhole ? next.delete(id) : next.add(id);
      anchor.current = row.key;
      return onSelect(next);
    }
    const isRange = isClick && event.shiftKey && anchor.current !== undefined;
    // Empty when the anchor's row is no longer in view, for instance filtered out; the click then
    // opens the row like a plain one.
    const range = isRange ? rowsBetween(visible, anchor.current ?? "", row.key) : [];
    // The range joins what is already selected. The anchor stays, so a further Shift click
    // measures from the same row.
    if (range.length > 0) return onSelect(new Set([...selection, ...range.flatMap(idsOf)]));
    onSelect(nothingSelected);
    anchor.current = row.key;
    open(row);
  };

  const onKey = (row: TaskRow, event: KeyboardEvent<HTMLElement>) => {
    if (event.key === "Delete" || event.key === "Backspace") {
      // Deletes the whole selection when the focused row belongs to it, otherwise just this row.
      run("delete", targets(row));
    } else if (event.key === "ArrowDown" || event.key === "ArrowUp") {
      // Past either end the index finds nothing and the focus stays: from the first row, ArrowUp
      // looks up -1.
      const next = visible[visible.indexOf(row) + (event.key === "ArrowDown" ? 1 : -1)];
      if (next) list.current?.focus(next.key);
    } else return;
    // Reached only for the keys handled above; others keep their usual effect.
    event.preventDefault();
  };

  const openMenu = (row: TaskRow, place: MenuPlace) => {
    // Taken before the selection changes and kept by the menu's callback, so a choice acts on the
    // rows the menu was opened for.
    const rows = targets(row);
    // A row outside the selection replaces it, so that what is highlighted agrees with what the
    // menu acts on.
    if (!isSelected(row)) onSelect(new Set(idsOf(row)));
    const items = taskMenu(rows, (action) => {
      onSelect(nothingSelected);
      // Opening goes through the tabs, not through a thread action. The menu offers it for one row
      // only.
      if (action === "open") open(row);
      else run(action, rows);
    });
    slot.open({ ...place, owner: row.key, label: t("wb.sidebar.taskMenuLabel"), items });
  };

  // Waiting wins over running: a comparison with one waiting and two running tasks shows as
  // waiting.
  const statusOf = (row: TaskRow) => {
    const ids = idsOf(row);
    if (ids.some((id) => waitingIds.has(id))) return "waiting";
    return ids.some((id) => runningIds.has(id)) ? "running" : undefined;
  };

  // Renaming does nothing while several rows are the target. Pinning from the row itself concerns
  // that row alone, even inside a larger selection. The project is left blank for a single task
  // when the list is limited to one project.
  const rowEntry = (row: TaskRow): ListEntry => ({
    key: row.key,
    height: rowHeight,
    draw: () => (
      <TaskRowView
        row={row}
        project={scope && !row.group ? "" : projectLabel(row.threads[0], filter)}
        status={statusOf(row)}
        isCurrent={row.group ? row.group === currentRace : row.threads[0].id === currentThread}
        isSelected={isSelected(row)}
        isMenuOpen={slot.menu?.owner === row.key}
        onOpen={(event) => onClick(row, event)}
        onRename={() => targets(row).length === 1 && run("rename", [row])}
        onPin={() => run(isPinnedRow(row) ? "unpin" : "pin", [row])}
        onMenu={(place) => openMenu(row, place)}
        onKey={(event) => onKey(row, event)}
      />
    ),
  });
  // For everything that is not a task: headings, the archive button and messages. Their keys share
  // one list with the row keys and must differ from them.
  const entry = (key: string, draw: ListEntry["draw"], height = labelHeight): ListEntry => ({
    key,
    height,
    isAlwaysDrawn: true,
    draw,
  });

  const message = (key: string, text: string): ListEntry =>
    entry(key, () => <p className={styles.nothing}>{text}</p>, messageHeight);

  // Without a search the archive button stays even if the archived tasks all belong to other
  // projects: with 4 of them it shows 4, and opening it gives the empty message. During a search
  // it needs a matching row.
  const hasArchive = archived.length > 0 || (archivedCount > 0 && !isFiltered);
  // The recent heading appears only below pinned rows; alone, recent tasks need no label to set
  // them apart.
  const entries: readonly ListEntry[] = [
    ...(pinned.length + recent.length + archived.length === 0
      ? [message("nothing", t(isFiltered ? "wb.sidebar.noMatchingTasks" : "wb.sidebar.noTasksYet"))]
      : []),
    ...(pinned.length > 0
      ? [
          entry("pinned", () => (
            <h3 className={styles.label}>
              <PinIcon size={11} />
              {t("wb.sidebar.pinnedSection")}
            </h3>
          )),
          ...pinned.map(rowEntry),
        ]
      : []),
    ...(pinned.length > 0 && recent.length > 0
      ? [entry("recent", () => <h3 className={styles.label}>{t("wb.sidebar.recentSection")}</h3>)]
      : []),
    ...recent.map(rowEntry),
    ...(hasArchive
      ? [
          entry("archive", () => (
            <button
              type="button"
              className={styles.archive}
              aria-expanded={isArchiveOpen}
              onClick={() => setIsArchiveOpen(!isArchiveOpen)}
            >
              <DisclosureChevron size={11} />
              <ArchiveIcon size={12} />
              {t("wb.sidebar.archiveSection")}
              <CountBadge count={isFiltered ? archived.length : archivedCount} />
            </button>
          )),
        ]
      : []),
    ...(hasArchive && isArchiveOpen ? archived.map(rowEntry) : []),
    ...(hasArchive && isArchiveOpen && archived.length === 0
      ? [message("empty-archive", t("wb.sidebar.emptyArchiveInView"))]
      : []),
  ];

  const toggleSearch = () => {
    // Closing and opening both empty the text, so a hidden field never goes on filtering the list.
    setIsSearching(!isSearching);
    setText("");
  };
  const projectName = projects?.find(({ path }) => path === selectedProject)?.name;

  return (
    <section className={styles.tasks} aria-label={t("wb.sidebar.tabTasks")}>
      <div className={styles.heading}>
        {selection.size > 1 ? (
          <>
            <span role="status" className={styles.selected}>
              {t("wb.sidebar.selectedCount", { count: selectedRows.length })}
            </span>
            <Button look="link" className={styles.clear} onClick={() => onSelect(nothingSelected)}>
              {t("wb.common.clear")}
            </Button>
          </>
        ) : (
          <>
            <h2>{t("wb.sidebar.tabTasks")}</h2>
            {selectedProject && (
              <button
                type="button"
                className={styles.scope}
                aria-pressed={showsAll}
                title={t(showsAll ? "wb.sidebar.showSelectedProjectOnly" : "wb.sidebar.showAllProjects")}
                onClick={() => setShowsAll(!showsAll)}
              >
                <OneLine kind="name">{showsAll ? t("wb.sidebar.allProjects") : projectName}</OneLine>
              </button>
            )}
          </>
        )}
        <IconButton
          ref={searchButton}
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
            onKeyDown={(event) => {
              // While an input method is composing, Escape and the arrows belong to it.
              if (event.nativeEvent.isComposing) return;
              if (event.key === "Escape") {
                toggleSearch();
                // Closing removes the focused field, so the focus is handed to the button that
                // opened it.
                searchButton.current?.focus();
              } else if (event.key === "ArrowDown" && visible[0]) list.current?.focus(visible[0].key);
              else return;
              event.preventDefault();
            }}
          />
          {text && (
            <IconButton isSmall label={t("wb.sidebar.clearSearch")} onClick={() => setText("")}>
              <CloseIcon size={12} />
            </IconButton>
          )}
        </div>
      )}

      <LongList
        ref={list}
        entries={entries}
        onKeyDown={(event) => event.key === "Escape" && selection.size > 0 && onSelect(nothingSelected)}
      />
    </section>
  );
}

/** The tasks' ages are worked out while rendering, and are stale when the person comes back to the window. */
function useRenderOnFocus(): void {
  // Each dispatch returns a new object, which React sees as changed state and renders. The focus
  // event arrives as the action and is ignored.
  const [, render] = useReducer(() => ({}), {});
  useEffect(() => {
    window.addEventListener("focus", render);
    // React keeps the dispatch function the same over renders, so this removes exactly the
    // listener added above.
    return () => window.removeEventListener("focus", render);
  }, []);
}
