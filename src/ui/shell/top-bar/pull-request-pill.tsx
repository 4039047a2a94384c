import type { PullRequest } from "../../../shared/projects/pull-requests.ts";
import { IconButton } from "../../base/controls/button.tsx";
import { BranchIcon, ExternalLinkIcon } from "../../base/controls/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { activeThread } from "../workbench/derived.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./top-bar.module.css";

function stateOf({ state, isDraft }: PullRequest) {
  if (state === "MERGED") return "merged";
  if (state === "CLOSED") return "closed";
  return isDraft ? "draft" : "open";
}

/** The pull request that came of the shown task. */
export function PullRequestPill() {
  const { t } = useLocale();
  const { conversation } = useWorkbench();
  const pr = useWorkbenchState((state) => activeThread(state)?.summary.pr);
  if (!pr) return null;
  const { number, title, url } = pr;
  const state = stateOf(pr);
  return (
    <span className={styles.pullRequest}>
      <span className={joinClasses(styles.pill, styles[state])} title={title}>
        <BranchIcon size={12} />
        {`PR #${number} · ${t(`core.pr.state.${state}`)}`}
      </span>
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
