import { type ReactNode, useEffect, useLayoutEffect, useMemo, useState } from "react";
import type { IpcResult } from "../../../bridge/ipc-result.ts";
import { Button, type ButtonProps, IconButton } from "../../base/controls/button.tsx";
import { RefreshIcon } from "../../base/controls/icons.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { rememberFocus } from "../../base/controls/return-focus.ts";
import { Spinner } from "../../base/controls/spinner.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { NoFolder } from "../no-folder.tsx";
import type { PanelHost } from "../panel.ts";
import styles from "./details.module.css";
import { type FolderActivity, requireOk } from "./folder-activity.ts";

export type Activity = Pick<FolderActivity, "store" | "run" | "refresh">;

interface FolderTabProps {
  readonly host: PanelHost;
  readonly activity: Activity;
  /** Undefined until the folder has been read. */
  readonly repository: { readonly isGitRepo: boolean; readonly problem?: string } | undefined;
  readonly noRepositoryText: string;
  readonly initNoticeMs: number;
  readonly children: ReactNode;
}

/** The frame of a tab that works on a repository: shows its children only when there is one. */
export function FolderTab(props: FolderTabProps) {
  const { host, activity, repository, children } = props;
  const { t } = useLocale();
  const root = useStore(activity.store, (state) => state.place?.root);
  const notice = useStore(activity.store, (state) => state.notice);
  useFocusAfterAction(useStore(activity.store, (state) => state.busy !== undefined));
  if (root === undefined) return <NoFolder host={host} text={t("panel.common.selectProject")} />;
  return (
    <>
      <div className={styles.tab}>
        {repository?.isGitRepo === false ? <NoRepository key={root} root={root} {...props} /> : children}
      </div>
      {notice && (
        <div className={styles.notice}>
          <Notice tone={notice.tone}>{notice.text}</Notice>
        </div>
      )}
    </>
  );
}

function NoRepository({
  host,
  activity,
  repository,
  noRepositoryText,
  initNoticeMs,
  root,
}: FolderTabProps & { readonly root: string }) {
  const { t } = useLocale();
  // A folder that has vanished is no repository either, but creating one there is no help.
  const [listing, setListing] = useState<IpcResult>();
  useEffect(() => {
    const check = () => void host.orvane.listDir(root, "").then(setListing);
    check();
    return host.onFilesChanged(check);
  }, [host, root]);
  if (!listing) return null;
  const problem = listing.ok ? repository?.problem : listing.error;
  if (problem) return <Notice tone="error">{problem}</Notice>;
  const init = () =>
    activity.run("init", async () => {
      requireOk(await host.orvane.gitInit(root));
      return { text: t("panel.common.gitRepoInitialized"), noticeMs: initNoticeMs };
    });
  return (
    <>
      <p className={styles.text}>{noRepositoryText}</p>
      <div className={styles.buttons}>
        <ActionButton
          activity={activity}
          action="init"
          busyText={t("panel.common.creatingEllipsis")}
          onClick={init}
        >
          {t("panel.common.initGitRepo")}
        </ActionButton>
      </div>
    </>
  );
}

/**
 * A button loses the focus while it is disabled. Afterwards the focus returns to it, or to its replacement.
 */
export function useFocusAfterAction(isBusy: boolean): void {
  // Read while rendering: the button is not disabled yet.
  const giveBack = useMemo(() => (isBusy ? rememberFocus() : undefined), [isBusy]);
  useLayoutEffect(() => {
    if (!giveBack) return;
    return () => queueMicrotask(() => document.activeElement === document.body && giveBack());
  }, [giveBack]);
}

interface ActionButtonProps extends ButtonProps {
  readonly activity: Activity;
  /** The key under which its action runs. */
  readonly action: string;
  /** Replaces the label while its action runs. */
  readonly busyText?: string;
}

/** Disabled while any action of the tab runs, with a spinner while its own does. */
export function ActionButton({ activity, action, busyText, disabled, children, ...rest }: ActionButtonProps) {
  const busy = useStore(activity.store, (state) => state.busy);
  return (
    <Button isSmall isBusy={busy === action} disabled={disabled || busy !== undefined} {...rest}>
      {(busy === action && busyText) || children}
    </Button>
  );
}

interface RefreshButtonProps {
  readonly label: string;
  readonly hint?: string;
  readonly isLoading: boolean;
  readonly disabled?: boolean;
  onRefresh(): unknown;
}

/** Keeps the focus while it loads, which also happens without a click. */
export function RefreshButton({ isLoading, onRefresh, ...rest }: RefreshButtonProps) {
  return (
    <IconButton aria-disabled={isLoading} onClick={() => isLoading || onRefresh()} {...rest}>
      {isLoading ? <Spinner size={13} /> : <RefreshIcon size={14} />}
    </IconButton>
  );
}

export function RefreshFolderButton({ activity }: { readonly activity: Activity }) {
  const { t } = useLocale();
  const isLoading = useStore(activity.store, (state) => state.isLoading);
  return (
    <RefreshButton
      label={t(isLoading ? "panel.common.refreshing" : "panel.common.refresh")}
      isLoading={isLoading}
      onRefresh={() => activity.refresh()}
    />
  );
}
