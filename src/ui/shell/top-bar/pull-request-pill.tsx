/*
 * Shows the number and state of the pull request recorded in the active thread's summary, and
 * draws nothing if there is none. The pill opens the git tab of the side panel, while the icon
 * button beside it opens the pull request's own url.
 */
import { pullRequestStateWord } from "../../../shared/projects/pull-requests.ts";
import { IconButton } from "../../base/controls/button.tsx";
import { BranchIcon, ExternalLinkIcon } from "../../base/controls/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { activeThread } from "../workbench/derived.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./top-bar.module.css";

/** The pull request that came of the shown task. */
export function PullRequestPill() {
  const { t } = useLocale();
  const { conversation, layout } = useWorkbench();
  // The optional chain covers both a window without an active thread and a thread without a pull
  // request.
  const pr = useWorkbenchState((state) => activeThread(state)?.summary.pr);
  if (!pr) return null;
  const { number, title, url } = pr;
  // This word picks both the CSS class and the text key, so a new state needs an entry in the
  // stylesheet and one in the texts.
  const state = pullRequestStateWord(pr);
  return (
    <span className={styles.pullRequest}>
      <button
        type="button"
        className={joinClasses(styles.pill, styles[state])}
        title={t("wb.app.prTopbarTitle", { title })}
        onClick={() => layout.showPanelTab("git")}
      >
        <BranchIcon size={12} />
        <span>{`PR #${number} · ${t(`core.pr.state.${state}`)}`}</span>
      </button>
      <IconButton
        isSmall
        label={t("wb.app.openPrOnGithubLabel", { number })}
        hint={t("wb.app.openOnGithub")}
        onClick={() => conversation.openTarget(url)}
      >
        <ExternalLinkIcon size={13} />
      </IconButton>
    </span>
  );
}
