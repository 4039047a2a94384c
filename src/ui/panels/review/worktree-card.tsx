import { useEffect, useState } from "react";
import { formatClockTime } from "../../../shared/texts/times.ts";
import { Button } from "../../base/controls/button.tsx";
import { ConfirmDialog } from "../../base/controls/confirm-dialog.tsx";
import { LayersIcon, TrashIcon } from "../../base/controls/icons.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import details from "../details/details.module.css";
import type { ActivityState } from "../details/folder-activity.ts";
import { useFocusAfterAction } from "../details/folder-tab.tsx";
import type { PanelHost } from "../panel.ts";
import styles from "./worktree-card.module.css";

interface WorktreeProps {
  readonly host: PanelHost;
  readonly threadId: string;
}

/** The separate copy in which the shown task works. */
export function WorktreeCard({ host, threadId }: WorktreeProps) {
  const { t } = useLocale();
  const worktree = useStore(host.state, ({ thread }) => thread?.summary.worktree);
  const isRunning = useStore(host.state, ({ thread }) => thread?.running === true);
  const [busy, setBusy] = useState<"apply" | "remove">();
  const [notice, setNotice] = useState<ActivityState["notice"]>();
  const [asksRemove, setAsksRemove] = useState(false);
  useFocusAfterAction(busy !== undefined);
  if (!worktree) return null;
  const { path, branch, removed, appliedAt } = worktree;
  const lastApplied = appliedAt && t("panel.right.lastApplied", { time: formatClockTime(appliedAt) });

  const fail = (text: string) => {
    if (host.state.get().thread?.summary.id === threadId) setNotice({ tone: "error", text });
    else host.toast("error", text);
  };
  const apply = async () => {
    setNotice(undefined);
    setBusy("apply");
    const answer = await host.orvane.applyWorktree(threadId).finally(() => setBusy(undefined));
    if (!answer.ok) return fail(answer.error);
    setNotice({ tone: "ok", text: t("panel.right.worktreeApplied", { count: answer.files }) });
    await host.reloadFiles();
  };
  const remove = async () => {
    setAsksRemove(false);
    setNotice(undefined);
    setBusy("remove");
    const answer = await host.orvane.removeWorktree(threadId).finally(() => setBusy(undefined));
    if (answer.ok) setNotice({ tone: "ok", text: t("panel.right.worktreeTrashed") });
    else fail(answer.error);
  };

  return (
    <section className={joinClasses(details.card, styles.card)} aria-label={t("panel.right.worktreeTitle")}>
      <div>
        <div className={details.row}>
          <LayersIcon size={14} />
          <h2 className={details.heading}>{t("panel.right.worktreeTitle")}</h2>
        </div>
        <OneLine kind="code" className={joinClasses(details.note, details.code)} title={path}>
          {branch}
        </OneLine>
      </div>
      {removed ? (
        <p className={details.note}>{t("panel.right.worktreeRemovedNote")}</p>
      ) : (
        <div className={details.buttons}>
          <Button
            isSmall
            look="primary"
            isBusy={busy === "apply"}
            disabled={busy !== undefined || isRunning}
            title={isRunning ? t("panel.right.applyWhenDoneTitle") : undefined}
            onClick={apply}
          >
            {t(busy === "apply" ? "panel.race.applying" : "panel.race.applyToProject")}
          </Button>
          <Button
            isSmall
            icon={<TrashIcon size={12} />}
            isBusy={busy === "remove"}
            disabled={busy !== undefined}
            onClick={() => setAsksRemove(true)}
          >
            {t(busy === "remove" ? "panel.right.removingEllipsis" : "panel.composer.remove")}
          </Button>
        </div>
      )}
      {notice && <Notice tone={notice.tone}>{notice.text}</Notice>}
      {!notice && lastApplied && <p className={details.note}>{lastApplied}</p>}
      {asksRemove && (
        <ConfirmDialog
          danger
          title={t("panel.right.removeWorktreeTitle")}
          confirmLabel={t("panel.right.removeWorktreeConfirm")}
          body={
            <div className={styles.question}>
              <p>{t("panel.right.removeWorktreeBody", { branch })}</p>
              <PendingChanges host={host} threadId={threadId} />
              {lastApplied && <p>{lastApplied}</p>}
              {isRunning && <p>{t("panel.right.removeWorktreeRunning")}</p>}
            </div>
          }
          onConfirm={remove}
          onCancel={() => setAsksRemove(false)}
        />
      )}
    </section>
  );
}

/** Says nothing when the changes can't be counted: the copy can still be removed. */
function PendingChanges({ host, threadId }: WorktreeProps) {
  const { t } = useLocale();
  const [count, setCount] = useState<number | "counting" | "unknown">("counting");
  useEffect(() => {
    host.orvane.worktreePending(threadId).then(
      (answer) => setCount(answer.ok ? answer.files : "unknown"),
      () => setCount("unknown"),
    );
  }, [host, threadId]);
  if (count === "unknown") return null;
  if (count === "counting") return <p>{t("panel.right.removeWorktreeChecking")}</p>;
  return (
    <p>
      {count > 0 ? t("panel.right.removeWorktreePending", { count }) : t("panel.right.removeWorktreeClean")}
    </p>
  );
}
