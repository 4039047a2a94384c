/*
 * Lists the projects in the sidebar, pinned ones first, each with a task count or a busy dot, a
 * menu and two ways to move it. Dragging and the keyboard both end in the function from
 * useProjectOrder, which sends the whole new order of paths to the workbench. The rows' other
 * actions go to the workbench too, and the list is drawn from its state. A row does not show its
 * menu itself but fills the slot it is given.
 */
import { type DragEvent, type KeyboardEvent, useMemo, useState } from "react";
import type { PublicProject } from "../../../shared/settings/public-settings.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";
import { IconButton } from "../../base/controls/button.tsx";
import type { ContextMenuItem } from "../../base/controls/context-menu.tsx";
import {
  AlertIcon,
  CloseIcon,
  CopyIcon,
  ExternalLinkIcon,
  FolderIcon,
  PencilIcon,
  PinIcon,
  PlusIcon,
  RefreshIcon,
  ServerIcon,
  UnpinIcon,
} from "../../base/controls/icons.tsx";
import { CountBadge, Dot } from "../../base/controls/marks.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import type { ProjectMenuAction } from "../workbench/project-actions.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import type { RowMenuSlot } from "./row-menu.ts";
import styles from "./sidebar.module.css";
import { SidebarRow, type SidebarRowProps } from "./sidebar-row.tsx";

/**
 * A type of its own lets a row tell a dragged project from files or text dragged over it.
 */
const dragType = "application/x-orvane-project";
/**
 * One shared array, so that the selector returns the same value at each call while there are no
 * settings. A fresh [] would be a different value every time.
 */
const noProjects: readonly PublicProject[] = [];

interface ProjectListProps {
  readonly slot: RowMenuSlot;
  /**
   * Ids of tasks, not of projects. workOf traces them to project paths.
   */
  readonly busyIds: ReadonlySet<string>;
}

export function ProjectList({ slot, busyIds }: ProjectListProps) {
  const { t } = useLocale();
  const { projects: actions } = useWorkbench();
  const projects = useWorkbenchState((state) => state.settings?.projects ?? noProjects);
  const summaries = useWorkbenchState((state) => state.summaries);
  const work = useMemo(() => workOf(summaries, busyIds), [summaries, busyIds]);
  // Each filter keeps the order of the settings within its group. Arrow key steps and drops work
  // on this displayed order too.
  const ordered = [...projects.filter(({ pinned }) => pinned), ...projects.filter(({ pinned }) => !pinned)];
  const moveBeside = useProjectOrder(ordered);
  const drag = useProjectDrag(moveBeside);

  return (
    <section className={styles.projectSection}>
      <div className={styles.heading}>
        <h2>{t("wb.sidebar.projectsHeading")}</h2>
        <IconButton isSmall label={t("wb.sidebar.addProject")} onClick={actions.add}>
          <PlusIcon size={13} />
        </IconButton>
      </div>
      {projects.length === 0 && (
        <button type="button" className={styles.empty} onClick={actions.add}>
          {t("wb.sidebar.emptyProjects")}
        </button>
      )}
      <div className={styles.projects}>
        {ordered.map((project) => (
          <ProjectRow
            key={project.path}
            project={project}
            work={work.get(project.path) ?? noWork}
            slot={slot}
            drag={drag(project)}
            onMove={(step) => {
              // An index of -1 or one past the end gives undefined, so the first row cannot move
              // up nor the last one down.
              const neighbour = ordered[ordered.indexOf(project) + step];
              if (neighbour) moveBeside(project.path, neighbour, step > 0);
            }}
          />
        ))}
      </div>
    </section>
  );
}

interface ProjectWork {
  /** Tasks that are not archived. */
  readonly count: number;
  /**
   * Takes in archived tasks too, which the count leaves out.
   */
  readonly isBusy: boolean;
}

/**
 * Also the starting value in workOf, which makes a new object at each step and so leaves this
 * shared one unchanged.
 */
const noWork: ProjectWork = { count: 0, isBusy: false };

function workOf(
  threads: readonly ThreadSummary[],
  busyIds: ReadonlySet<string>,
): ReadonlyMap<string, ProjectWork> {
  const work = new Map<string, ProjectWork>();
  // Two tasks of one project, of which one is archived and busy, give a count of 1 and isBusy
  // true.
  for (const { id, projectPath, archived } of threads) {
    const { count, isBusy } = work.get(projectPath) ?? noWork;
    work.set(projectPath, { count: count + (archived ? 0 : 1), isBusy: isBusy || busyIds.has(id) });
  }
  return work;
}

function ProjectRow({
  project,
  work,
  slot,
  drag,
  onMove,
}: {
  readonly project: PublicProject;
  readonly work: ProjectWork;
  readonly slot: RowMenuSlot;
  readonly drag: SidebarRowProps["drag"];
  /**
   * A step of 1 moves the row one place down, -1 one place up.
   */
  onMove(step: 1 | -1): void;
}) {
  const { t } = useLocale();
  const { projects, choice, tabs } = useWorkbench();
  // noFolder wins: while it is set no project row is pressed, even if selectedProject still holds
  // a path.
  const isSelected = useWorkbenchState(
    ({ noFolder, selectedProject }) => !noFolder && selectedProject === project.path,
  );
  const connections = useWorkbenchState((state) => state.settings?.sshConnections);
  const { path, name, remote } = project;
  const isMissing = project.missing === true;
  const isPinned = project.pinned === true;
  // Returns a handler, so that run("pin") in the markup starts nothing until the person acts.
  const run = (action: ProjectMenuAction) => () => void projects.run(action, path);

  const hoverText = () => {
    // Tested before remote, so a missing remote folder gets this text and not the name of its
    // server.
    if (isMissing) return t("wb.sidebar.folderMissingTitle", { path });
    if (!remote) return path;
    // The settings may not hold this connection, and its id then stands in for the name.
    const server = connections?.find(({ id }) => id === remote.connectionId)?.name ?? remote.connectionId;
    return t("wb.sidebar.remoteFolderTitle", { server, path: remote.path });
  };

  // Built anew each time the menu opens. "relink" is offered once at most: at the top for a
  // missing folder, or further down for a local folder that is present. A remote folder that is
  // present has no such item.
  const items = (): readonly ContextMenuItem[] => [
    ...(isMissing
      ? [
          {
            label: t("wb.sidebar.locateFolder"),
            icon: <AlertIcon size={14} />,
            onSelect: run("relink"),
          },
          { kind: "separator" as const },
        ]
      : []),
    {
      label: t("wb.sidebar.projectNewTask"),
      icon: <PlusIcon size={14} />,
      disabled: isMissing,
      onSelect: run("new-task"),
    },
    { label: t("wb.common.rename"), icon: <PencilIcon size={14} />, onSelect: run("rename") },
    ...(isMissing || remote
      ? []
      : [
          {
            label: t("wb.sidebar.changeFolder"),
            icon: <RefreshIcon size={14} />,
            onSelect: run("relink"),
          },
        ]),
    isPinned
      ? { label: t("wb.sidebar.unpin"), icon: <UnpinIcon size={14} />, onSelect: run("unpin") }
      : { label: t("wb.sidebar.pinToTop"), icon: <PinIcon size={14} />, onSelect: run("pin") },
    { kind: "separator" },
    ...(remote
      ? []
      : [
          {
            label: t("wb.common.revealInFinder"),
            icon: <ExternalLinkIcon size={14} />,
            disabled: isMissing,
            onSelect: run("reveal"),
          },
        ]),
    { label: t("wb.common.copyPath"), icon: <CopyIcon size={14} />, onSelect: run("copy-path") },
    { kind: "separator" },
    {
      label: t("wb.sidebar.removeFromListEllipsis"),
      icon: <CloseIcon size={14} />,
      danger: true,
      onSelect: run("remove"),
    },
  ];

  /** The keyboard equivalent of dragging. */
  const onKey = (event: KeyboardEvent) => {
    // Other keys pass untouched, and only Alt with the up or down arrow loses its default action.
    if (!event.altKey || (event.key !== "ArrowUp" && event.key !== "ArrowDown")) return;
    event.preventDefault();
    onMove(event.key === "ArrowDown" ? 1 : -1);
  };

  const Icon = remote ? ServerIcon : FolderIcon;
  // The busy dot takes the place of the count. With nothing busy and a count of 0 this is false,
  // and the row then leaves out its end.
  const end = work.isBusy ? (
    <Dot state="running" label={t("wb.sidebar.projectRunningLabel")} />
  ) : (
    work.count > 0 && <CountBadge count={work.count} />
  );
  return (
    <SidebarRow
      name={name}
      title={hoverText()}
      className={styles.project}
      isPressed={isSelected}
      isPinned={isPinned}
      isMenuOpen={slot.menu?.owner === path}
      end={end}
      drag={drag}
      onKey={onKey}
      onOpen={() => {
        choice.select(path);
        tabs.newTask();
      }}
      onRename={run("rename")}
      onPin={run(isPinned ? "unpin" : "pin")}
      onMenu={(place) =>
        slot.open({ ...place, owner: path, label: t("wb.sidebar.projectMenuLabel"), items: items() })
      }
    >
      <span className={joinClasses(styles.projectName, isMissing && styles.missing)}>
        {isMissing ? (
          <AlertIcon
            size={15}
            className={styles.warningIcon}
            role="img"
            aria-hidden={false}
            aria-label={t("wb.sidebar.folderMissingLabel")}
          />
        ) : (
          <Icon size={15} />
        )}{" "}
        <OneLine kind="name">{name}</OneLine>
      </span>
    </SidebarRow>
  );
}

type MoveBeside = (path: string, target: PublicProject, after: boolean) => void;

/** Pinned and unpinned projects are ordered separately. */
function useProjectOrder(ordered: readonly PublicProject[]): MoveBeside {
  const { projects } = useWorkbench();
  return (path, target, after) => {
    const moved = ordered.find((project) => project.path === path);
    // Does nothing for an unknown path, for a row moved beside itself, or across the border
    // between pinned and unpinned. The comparison with target is by identity, so target must come
    // from the same ordered array.
    if (!moved || moved === target || moved.pinned !== target.pinned) return;
    const others = ordered.filter((project) => project !== moved);
    // The index is looked up after the moved project has been taken out. Moving A after C in A, B,
    // C, D leaves B, C, D, where C has index 1. Adding 1 gives 2, and the result is B, C, A, D.
    const index = others.indexOf(target) + (after ? 1 : 0);
    void projects.reorder(others.toSpliced(index, 0, moved).map((project) => project.path));
  };
}

/**
 * Holds one drag for the whole list. The returned function derives each row's mark and handlers
 * from it.
 */
function useProjectDrag(moveBeside: MoveBeside) {
  const [drag, setDrag] = useState<{ path: string; over?: string; after?: boolean }>();

  return (project: PublicProject) => ({
    isDragged: drag?.path === project.path,
    mark: drag?.over === project.path ? (drag.after ? ("after" as const) : ("before" as const)) : undefined,
    onDragStart(event: DragEvent) {
      event.dataTransfer.setData(dragType, project.path);
      event.dataTransfer.effectAllowed = "move";
      setDrag({ path: project.path });
    },
    onDragOver(event: DragEvent) {
      // During dragover the browser reveals only the types of the data, not the data itself, which
      // is why the dragged path is kept in state as well.
      if (!drag || drag.path === project.path || !event.dataTransfer.types.includes(dragType)) return;
      // Without this the browser would not allow a drop on the row.
      event.preventDefault();
      const { top, height } = event.currentTarget.getBoundingClientRect();
      // For a row from 100 to 130 the middle is 115: a pointer at 120 means after, one at 110
      // before.
      const after = event.clientY > top + height / 2;
      // The event keeps firing while the pointer rests, so the state is set only when the mark
      // really changes.
      if (drag.over !== project.path || drag.after !== after) setDrag({ ...drag, over: project.path, after });
    },
    onDrop(event: DragEvent) {
      if (!drag) return;
      event.preventDefault();
      moveBeside(drag.path, project, drag.after ?? false);
      setDrag(undefined);
    },
    // Clears the mark also when the drag is cancelled or ends outside the rows, where onDrop does
    // not run.
    onDragEnd: () => setDrag(undefined),
  });
}
