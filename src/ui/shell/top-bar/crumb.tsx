/*
 * Names the place of work at the start of the top bar. The cases are tried in a fixed order and
 * the first that fits is drawn: a local folder, a remote location, work without a folder, and last
 * a muted placeholder. The values come from selectors on the workbench state, and all hooks run
 * before the first return, as React demands.
 */
import { FolderIcon, LayersIcon, ServerIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { folderLabel, lastSegment } from "../../base/format/folder-label.ts";
import { useLocale } from "../../base/state/locale.tsx";
import {
  activeThread,
  hasEnvironmentMismatch,
  hasLiveWorktree,
  projectEntry,
  remoteLocation,
  workingFolder,
} from "../workbench/derived.ts";
import { useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./top-bar.module.css";

/** The folder in which the shown task works, or the next one will. */
export function Crumb() {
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
    // A task with a live worktree gets the layers icon, as its tab does.
    const isCopy = summary !== undefined && hasLiveWorktree(summary);
    const Icon = isCopy ? LayersIcon : FolderIcon;
    return (
      <span className={styles.crumb} title={folder}>
        <Icon size={13} />
        <OneLine kind="name">{folderLabel(folder, project, summary)}</OneLine>
      </span>
    );
  }
  if (remote) {
    // The settings or the connection may be missing. The label then falls back to the connection's
    // id, and the tooltip starts with an empty host, as in ":/srv/app".
    const connection = connections?.find(({ id }) => id === remote.connectionId);
    return (
      <span className={styles.crumb} title={`${connection?.host ?? ""}:${remote.path}`}>
        <ServerIcon size={13} />
        <OneLine kind="name">{`${lastSegment(remote.path)} · ${connection?.name ?? remote.connectionId}`}</OneLine>
      </span>
    );
  }
  // The noFolder flag counts only while no thread is shown; with a thread, the placeholder below
  // appears instead.
  if (noFolder && !summary) {
    return (
      <span className={styles.crumb}>
        <FolderIcon size={13} />
        <OneLine kind="name">{t("wb.sidebar.noFolder")}</OneLine>
      </span>
    );
  }
  // Asks for a remote folder only if the environment does not match and is not the local one;
  // otherwise the text says that no project is selected.
  const isChoosing = hasMismatch && environment !== "local";
  return (
    <span className={styles.muted}>
      {t(isChoosing ? "wb.app.remoteFolderPlaceholder" : "wb.app.noProjectSelected")}
    </span>
  );
}
