import { type DragEvent, useState } from "react";
import type { PublicProject } from "../../../shared/settings/public-settings.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";
import { IconButton } from "../../base/button.tsx";
import type { ContextMenuItem } from "../../base/context-menu.tsx";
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
} from "../../base/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/locale.tsx";
import { CountBadge, Dot } from "../../base/marks.tsx";
import type { ProjectMenuAction } from "../workbench/project-actions.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import type { RowMenuSlot } from "./row-menu.ts";
import styles from "./sidebar.module.css";
import { SidebarRow } from "./sidebar-row.tsx";

const dragType = "application/x-orvane-project";
const noProjects: readonly PublicProject[] = [];

interface ProjectListProps {
  readonly slot: RowMenuSlot;
  readonly busyIds: ReadonlySet<string>;
}

export function ProjectList({ slot, busyIds }: ProjectListProps) {
  const { t } = useLocale();
  const { projects: actions } = useWorkbench();
  const projects = useWorkbenchState((state) => state.settings?.projects ?? noProjects);
  const summaries = useWorkbenchState((state) => state.summaries);
  const ordered = [...projects.filter(({ pinned }) => pinned), ...projects.filter(({ pinned }) => !pinned)];
  const drag = useProjectDrag(ordered);

  return (
    <section>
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
            threads={summaries.filter(({ projectPath }) => projectPath === project.path)}
            busyIds={busyIds}
            slot={slot}
            drag={drag(project)}
          />
        ))}
      </div>
    </section>
  );
}

function ProjectRow({
  project,
  threads,
  busyIds,
  slot,
  drag,
}: ProjectListProps & {
  readonly project: PublicProject;
  readonly threads: readonly ThreadSummary[];
  readonly drag: NonNullable<Parameters<typeof SidebarRow>[0]["drag"]>;
}) {
  const { t } = useLocale();
  const { projects, choice, tabs } = useWorkbench();
  const isSelected = useWorkbenchState(
    ({ noFolder, selectedProject }) => !noFolder && selectedProject === project.path,
  );
  const connections = useWorkbenchState((state) => state.settings?.sshConnections);
  const { path, name, remote } = project;
  const isMissing = project.missing === true;
  const isPinned = project.pinned === true;
  const count = threads.filter(({ archived }) => !archived).length;
  const isBusy = threads.some(({ id }) => busyIds.has(id));
  const run = (action: ProjectMenuAction) => () => void projects.run(action, path);

  const hoverText = () => {
    if (isMissing) return t("wb.sidebar.folderMissingTitle", { path });
    if (!remote) return path;
    const server = connections?.find(({ id }) => id === remote.connectionId)?.name ?? remote.connectionId;
    return t("wb.sidebar.remoteFolderTitle", { server, path: remote.path });
  };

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

  const Icon = remote ? ServerIcon : FolderIcon;
  const end = isBusy ? (
    <Dot state="running" label={t("wb.sidebar.projectRunningLabel")} />
  ) : (
    count > 0 && <CountBadge count={count} />
  );
  return (
    <SidebarRow
      name={name}
      title={hoverText()}
      className={styles.project}
      isCurrent={isSelected}
      isPinned={isPinned}
      isMenuOpen={slot.menu?.owner === path}
      end={end}
      drag={drag}
      onOpen={() => {
        choice.select(path);
        tabs.newTask();
      }}
      onRename={run("rename")}
      onPin={run(isPinned ? "unpin" : "pin")}
      onMenu={(x, y, fromButton) => {
        const menu = { owner: path, x, y, label: t("wb.sidebar.projectMenuLabel"), items: items() };
        if (fromButton) slot.openFromButton({ ...menu, align: "right" });
        else slot.open(menu);
      }}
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
        )}
        <span>{name}</span>
      </span>
    </SidebarRow>
  );
}

/** Pinned projects and the others each keep to themselves. */
function useProjectDrag(ordered: readonly PublicProject[]) {
  const { projects } = useWorkbench();
  const [drag, setDrag] = useState<{ path: string; over?: string; after?: boolean }>();

  const drop = (target: PublicProject) => {
    const moved = ordered.find(({ path }) => path === drag?.path);
    setDrag(undefined);
    if (!moved || moved === target || moved.pinned !== target.pinned) return;
    const others = ordered.filter((project) => project !== moved);
    const index = others.indexOf(target) + (drag?.after ? 1 : 0);
    void projects.reorder(others.toSpliced(index, 0, moved).map(({ path }) => path));
  };

  return (project: PublicProject) => ({
    isDragged: drag?.path === project.path,
    mark: drag?.over === project.path ? (drag.after ? ("after" as const) : ("before" as const)) : undefined,
    onDragStart(event: DragEvent) {
      event.dataTransfer.setData(dragType, project.path);
      event.dataTransfer.effectAllowed = "move";
      setDrag({ path: project.path });
    },
    onDragOver(event: DragEvent) {
      if (!drag || drag.path === project.path || !event.dataTransfer.types.includes(dragType)) return;
      event.preventDefault();
      const { top, height } = event.currentTarget.getBoundingClientRect();
      const after = event.clientY > top + height / 2;
      if (drag.over !== project.path || drag.after !== after) setDrag({ ...drag, over: project.path, after });
    },
    onDrop(event: DragEvent) {
      if (!drag) return;
      event.preventDefault();
      drop(project);
    },
    onDragEnd: () => setDrag(undefined),
  });
}
