import type { PullRequest } from "../../../shared/projects/pull-requests.ts";
import { BranchIcon } from "../../base/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/locale.tsx";
import { activeThread } from "../workbench/derived.ts";
import { useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./top-bar.module.css";

function stateOf({ state, isDraft }: PullRequest) {
  if (state === "MERGED") return "merged";
  if (state === "CLOSED") return "closed";
  return isDraft ? "draft" : "open";
}

/** The pull request that came of the shown task. */
export function PullRequestPill() {
  const { t } = useLocale();
  const pr = useWorkbenchState((state) => activeThread(state)?.summary.pr);
  if (!pr) return null;
  const state = stateOf(pr);
  return (
    <a
      href={pr.url}
      target="_blank"
      rel="noreferrer"
      className={joinClasses(styles.pill, styles[state])}
      title={`${pr.title} — ${t("wb.app.openOnGithub")}`}
    >
      <BranchIcon size={12} />
      {`PR #${pr.number} · ${t(`core.pr.state.${state}`)}`}
    </a>
  );
}
