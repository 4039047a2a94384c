/*
 * Shows one of three standings for a repository (no remote, no upstream, or the distances to the
 * upstream) beside a push button. All of it is derived from the `status` prop, apart from the
 * force-push row, which also depends on `offersForce` in the repository's store. Both buttons end
 * in `repository.push`, with `false` for the normal push and `true` for the forced one.
 */
import type { GitStatus } from "../../../shared/projects/git-status.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { AlertIcon, UploadIcon } from "../../base/controls/icons.tsx";
import { Pill } from "../../base/controls/marks.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import details from "../details/details.module.css";
import { ActionButton } from "../details/folder-tab.tsx";
import styles from "./git.module.css";
import type { RepositoryProps } from "./repository.ts";

/** How far the branch is ahead of or behind its remote, and the push button. */
export function SyncBar({ repository, status }: RepositoryProps) {
  const { t } = useLocale();
  // Read from the store rather than from `status`, so the force-push row can appear without a new
  // status. The row also needs a remote, whatever this flag says.
  const offersForce = useStore(repository.store, (state) => state.offersForce);
  const hasRemote = status.remotes.length > 0;
  return (
    <>
      <div className={styles.sync}>
        <Standing status={status} />
        <ActionButton
          activity={repository.activity}
          action="push"
          icon={<UploadIcon size={13} />}
          disabled={!hasRemote || !status.branch || !status.lastCommit}
          title={pushTitle(status)}
          busyText={t("panel.git.pushingEllipsis")}
          onClick={() => repository.push(false)}
        >
          {pushLabel(status)}
        </ActionButton>
      </div>
      {offersForce && hasRemote && (
        <div className={details.buttons}>
          <p className={details.note}>{t("panel.git.forcePushPrompt")}</p>
          <ActionButton
            activity={repository.activity}
            action="force-push"
            look="tinted"
            busyText={t("panel.git.pushingEllipsis")}
            onClick={() => repository.push(true)}
          >
            {t("panel.git.forcePushButton")}
          </ActionButton>
        </div>
      )}
    </>
  );
}

/**
 * The checks run from least to most configured: the distances are reached only once there is a
 * remote and an upstream to measure against.
 */
function Standing({ status }: { readonly status: GitStatus }) {
  const { t } = useLocale();
  const { remotes, upstream, ahead, behind } = status;
  const [remote] = remotes;
  if (remote === undefined) {
    return (
      <span title={t("panel.git.noRemoteHint")}>
        <Pill tone="warning">
          <AlertIcon size={11} />
          {t("panel.git.noRemoteBadge")}
        </Pill>
      </span>
    );
  }
  // The badge names the first remote, while the tooltip lists them all.
  if (upstream === null) {
    return (
      <span title={t("panel.git.remotesTitle", { remotes: remotes.join(", ") })}>
        <Pill>{t("panel.git.noUpstreamBadge", { remote })}</Pill>
      </span>
    );
  }
  // A zero count becomes `false` and is filtered out, so 2 ahead and 0 behind gives the pill `↑2
  // ↓0` and the ahead text alone. With both at zero the joined string is empty, and `||` falls
  // through to the up-to-date text.
  const distances = [
    ahead > 0 && t("panel.git.aheadCount", { count: ahead }),
    behind > 0 && t("panel.git.behindCount", { count: behind }),
  ].filter(Boolean);
  return (
    <span className={details.row} title={t("panel.git.trackingBranchTitle", { upstream })}>
      <Pill tone={ahead > 0 ? "accent" : "neutral"}>{`↑${ahead} ↓${behind}`}</Pill>
      <span className={details.note}>{distances.join(" · ") || t("panel.git.upToDate")}</span>
    </span>
  );
}

/**
 * The missing remote is tested before the missing branch, so a repository lacking both is told
 * about the remote.
 */
function pushTitle({ remotes, branch, hasUpstream }: GitStatus): string {
  if (remotes.length === 0) return translate("panel.git.pushDisabledNoRemote");
  if (!branch) return translate("panel.git.pushDisabledNoBranch");
  return translate(hasUpstream ? "panel.git.pushTitle" : "panel.git.publishTitle");
}

/**
 * Without a remote this falls through to the push wording, on a button that is then disabled.
 */
function pushLabel({ remotes, hasUpstream, ahead }: GitStatus): string {
  if (remotes.length > 0 && !hasUpstream) return translate("panel.git.publishBranch");
  return ahead > 0 ? translate("panel.git.pushWithCount", { count: ahead }) : translate("panel.git.push");
}
