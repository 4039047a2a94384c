/*
 * Ties the Git tab together: it makes a Repository for the host, starts its activity after
 * mounting, and passes the status that arrives to the sections below one another. Without a
 * status, the folder tab holds just a refresh button.
 */
import { useEffect, useState } from "react";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import details from "../details/details.module.css";
import { FolderTab, RefreshFolderButton } from "../details/folder-tab.tsx";
import type { PanelHost } from "../panel.ts";
import { BranchRow } from "./branch-row.tsx";
import { CommitSection } from "./commit-section.tsx";
import { PullRequestSection } from "./pull-request-section.tsx";
import { gitNoticeMs, Repository } from "./repository.ts";
import { SyncBar } from "./sync-bar.tsx";

export function GitView({ host }: { readonly host: PanelHost }) {
  const { t } = useLocale();
  // The initializer runs once per mount. Building the Repository directly in the render would make
  // a new one each time, without the status and the messages already written.
  const [repository] = useState(() => new Repository(host));
  // What start() returns is handed to React as the effect's cleanup.
  useEffect(() => repository.activity.start(), [repository]);
  const status = useStore(repository.store, (state) => state.status);
  return (
    <FolderTab
      host={host}
      activity={repository.activity}
      repository={status}
      noRepositoryText={t("panel.git.notAGitRepo")}
      initNoticeMs={gitNoticeMs}
    >
      {status ? (
        <>
          <BranchRow repository={repository} status={status} />
          <SyncBar repository={repository} status={status} />
          <CommitSection repository={repository} status={status} />
          <PullRequestSection host={host} repository={repository} status={status} />
        </>
      ) : (
        <div className={details.row}>
          <span className={details.fill} />
          <RefreshFolderButton activity={repository.activity} />
        </div>
      )}
    </FolderTab>
  );
}
