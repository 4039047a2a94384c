import { IconButton } from "../../base/button.tsx";
import { estimateContextUse } from "../../base/context-use.ts";
import { formatContextSize } from "../../base/format-context-size.ts";
import { FolderIcon, LayersIcon, PlusIcon, ServerIcon, SidebarIcon } from "../../base/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/locale.tsx";
import { Spinner } from "../../base/spinner.tsx";
import { useWithShortcut } from "../frame/use-with-shortcut.ts";
import {
  activeThread,
  hasEnvironmentMismatch,
  hasLiveWorktree,
  lastSegment,
  projectEntry,
  remoteLocation,
  workingFolder,
} from "../workbench/derived.ts";
import { showSidebarId } from "../workbench/layout.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./top-bar.module.css";

/** Where the person is, and what the window shows beside the conversation. */
export function TopBar() {
  const sidebarShown = useWorkbenchState((state) => state.sidebarShown);
  return (
    <header className={styles.bar}>
      <div className={styles.title}>
        {!sidebarShown && <SidebarButtons />}
        <Crumb />
      </div>
      <ContextPill />
    </header>
  );
}

function SidebarButtons() {
  const { t } = useLocale();
  const { layout, tabs } = useWorkbench();
  const showHint = useWithShortcut(t("wb.app.showSidebar"), "toggle-sidebar");
  const newHint = useWithShortcut(t("wb.sidebar.newTask"), "new-task");
  return (
    <>
      <IconButton
        id={showSidebarId}
        label={t("wb.app.showSidebar")}
        hint={showHint}
        aria-expanded={false}
        onClick={() => layout.setSidebarShown(true)}
      >
        <SidebarIcon />
      </IconButton>
      <IconButton label={t("wb.sidebar.newTask")} hint={newHint} onClick={tabs.newTask}>
        <PlusIcon />
      </IconButton>
    </>
  );
}

function Crumb() {
  const { t } = useLocale();
  const folder = useWorkbenchState(workingFolder);
  const remote = useWorkbenchState(remoteLocation);
  const summary = useWorkbenchState((state) => activeThread(state)?.summary);
  const project = useWorkbenchState(projectEntry);
  const noFolder = useWorkbenchState((state) => state.noFolder);
  const connections = useWorkbenchState((state) => state.settings?.sshConnections);
  const environment = useWorkbenchState((state) => state.environment);
  const hasMismatch = useWorkbenchState(hasEnvironmentMismatch);

  if (folder) {
    const isCopy = summary !== undefined && hasLiveWorktree(summary);
    const name = summary?.noFolder ? t("wb.sidebar.noFolder") : (project?.name ?? lastSegment(folder));
    const Icon = isCopy ? LayersIcon : FolderIcon;
    return (
      <span className={styles.crumb} title={folder}>
        <Icon size={13} />
        <span>{isCopy ? `${name} · ${t("wb.app.worktreeSuffix")}` : name}</span>
      </span>
    );
  }
  if (remote) {
    const connection = connections?.find(({ id }) => id === remote.connectionId);
    return (
      <span className={styles.crumb} title={`${connection?.host ?? ""}:${remote.path}`}>
        <ServerIcon size={13} />
        <span>{`${lastSegment(remote.path)} · ${connection?.name ?? remote.connectionId}`}</span>
      </span>
    );
  }
  if (noFolder && !summary) {
    return (
      <span className={styles.crumb}>
        <FolderIcon size={13} />
        <span>{t("wb.sidebar.noFolder")}</span>
      </span>
    );
  }
  const isChoosing = hasMismatch && environment !== "local";
  return (
    <span className={styles.muted}>
      {t(isChoosing ? "wb.app.remoteFolderPlaceholder" : "wb.app.noProjectSelected")}
    </span>
  );
}

/** How full the model's context is; a click makes room. */
function ContextPill() {
  const { t, bcp47 } = useLocale();
  const { conversation } = useWorkbench();
  const thread = useWorkbenchState(activeThread);
  const models = useWorkbenchState((state) => state.models);
  const compacting = useWorkbenchState((state) => state.compacting);
  if (!thread) return null;
  const model = models.find(({ id }) => id === thread.summary.modelId);
  const { usedTokens, limitTokens, percent, level } = estimateContextUse(
    thread.contextTokens,
    thread.items,
    model,
  );
  if (usedTokens <= 0) return null;

  const used = usedTokens.toLocaleString(bcp47);
  const describe = () => {
    if (limitTokens === undefined) return t("wb.app.contextOccupancyEstimate", { used });
    const texts = { used, limit: limitTokens.toLocaleString(bcp47), percent: percent ?? 0 };
    const capacity = model?.capacity ?? 0;
    return capacity > limitTokens
      ? t("wb.app.contextOccupancyWithCapacity", { ...texts, capacity: formatContextSize(capacity) })
      : t("wb.app.contextOccupancyWithLimit", texts);
  };
  return (
    <button
      type="button"
      className={joinClasses(styles.pill, level === "high" && styles.warning)}
      title={describe()}
      disabled={thread.running || compacting || thread.items.length < 2}
      onClick={conversation.compact}
    >
      {compacting && <Spinner size={11} />}
      <span className={styles.pillLabel}>{t("wb.app.contextLabel")}</span>
      {percent === undefined
        ? t("wb.app.approxThousandsTokens", { count: Math.round(usedTokens / 1000) })
        : t("wb.app.percentValue", { percent })}
    </button>
  );
}
