/*
 * Draws one pull request as a card, with its state, branches and check results, a merge row while
 * it is open, and its review comments on demand. The pull request is a prop and is replaced from
 * outside, for instance after a merge. The chosen merge method and the comments that were read
 * live in the card's own state and are gone once it unmounts. Merging and reading go through the
 * repository, while opening the page and handing a comment to the agent go through the host.
 */
import { useState } from "react";
import {
  type CheckSummary,
  type MergeMethod,
  mergeMethods,
  type PrComment,
  type PullRequest,
  pullRequestStateWord,
} from "../../../shared/projects/pull-requests.ts";
import { Button, IconButton } from "../../base/controls/button.tsx";
import { Dropdown } from "../../base/controls/dropdown.tsx";
import { ExternalLinkIcon } from "../../base/controls/icons.tsx";
import { Pill } from "../../base/controls/marks.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import details from "../details/details.module.css";
import { ActionButton, useFocusAfterAction } from "../details/folder-tab.tsx";
import type { PanelHost } from "../panel.ts";
import { prCommentFixPrompt } from "./comment-fix-prompt.ts";
import styles from "./git.module.css";
import type { Repository } from "./repository.ts";

/**
 * Indexed with the result of pullRequestStateWord, so each word it can return needs a tone here.
 */
const stateTones = { open: "accent", merged: "accent", closed: "danger", draft: "neutral" } as const;

interface CardProps {
  readonly host: PanelHost;
  readonly repository: Repository;
  readonly pr: PullRequest;
}

export function PullRequestCard(props: CardProps) {
  const { t } = useLocale();
  // One branch name is enough for the line of branches to appear: a missing head becomes "?" and a
  // missing base "main", so a head of "fix" alone reads "fix → main". Checks are left out when
  // there are none, be it undefined or a total of zero.
  const { number, title, url, headRefName, baseRefName, checks } = props.pr;
  const state = pullRequestStateWord(props.pr);
  return (
    <div className={details.card}>
      <div className={details.row}>
        <Pill tone={stateTones[state]}>{t(`core.pr.state.${state}`)}</Pill>
        <strong>{`#${number}`}</strong>
        <OneLine kind="name" className={details.fill} title={title}>
          {title}
        </OneLine>
        <IconButton
          isSmall
          label={t("panel.git.openPrOnGithubAria")}
          hint={t("panel.git.openOnGithubTitle")}
          onClick={() => props.host.openTarget(url)}
        >
          <ExternalLinkIcon size={13} />
        </IconButton>
      </div>
      {(headRefName || baseRefName) && (
        <code className={joinClasses(details.note, details.code)}>
          {`${headRefName ?? "?"} → ${baseRefName ?? "main"}`}
        </code>
      )}
      {checks && checks.total > 0 && <Checks checks={checks} />}
      {state === "open" && <MergeRow {...props} />}
      <Comments {...props} />
    </div>
  );
}

/**
 * A count of zero gets no pill, so 5 passed, 0 failed and 1 pending show as two pills.
 */
function Checks({ checks: { pass, fail, pending } }: { readonly checks: CheckSummary }) {
  const { t } = useLocale();
  return (
    <div className={details.buttons}>
      <span className={details.note}>{t("panel.git.ciChecksLabel")}</span>
      {pass > 0 && <Pill tone="accent">{t("panel.git.ciPassed", { count: pass })}</Pill>}
      {fail > 0 && <Pill tone="danger">{t("panel.git.ciFailed", { count: fail })}</Pill>}
      {pending > 0 && <Pill tone="warning">{t("panel.git.ciPending", { count: pending })}</Pill>}
    </div>
  );
}

function MergeRow({ repository, pr }: CardProps) {
  const { t } = useLocale();
  // Kept only here, so a newly mounted card starts with "squash" again. The dropdown hands back a
  // plain value that is cast to MergeMethod, which holds as long as the options are made from
  // mergeMethods alone.
  const [method, setMethod] = useState<MergeMethod>("squash");
  return (
    <div className={joinClasses(details.row, styles.choiceRow)}>
      <div className={styles.choice}>
        <Dropdown
          look="field"
          label={t("panel.git.mergeMethodLabel")}
          value={method}
          options={mergeMethods.map((value) => ({
            value,
            label: t(`core.pr.mergeMethods.${value}.label`),
            hint: t(`core.pr.mergeMethods.${value}.hint`),
          }))}
          onChange={(value) => setMethod(value as MergeMethod)}
        />
      </div>
      <ActionButton
        activity={repository.activity}
        action="pr-merge"
        isSmall={false}
        busyText={t("panel.git.mergingEllipsis")}
        onClick={() => repository.pullRequests.merge(pr, method)}
      >
        {t("panel.git.mergePrButton")}
      </ActionButton>
    </div>
  );
}

function Comments({ host, repository, pr }: CardProps) {
  const { t } = useLocale();
  // Actions of the whole tab count here, not just those of this card: while a commit runs, for
  // example, the comments can't be opened or closed.
  const isBusy = useStore(repository.activity.store, (state) => state.busy !== undefined);
  // Undefined means closed and an empty array means read without finding any. The two must stay
  // apart: the first offers to show comments, the second shows a note and offers to hide them.
  const [comments, setComments] = useState<readonly PrComment[]>();
  const [isLoading, setIsLoading] = useState(false);
  // Loading disables the very button that was pressed, which can cost it the keyboard focus, so
  // the hook is told when loading begins and ends.
  useFocusAfterAction(isLoading);
  const load = async () => {
    setIsLoading(true);
    // A failed read gives undefined, which leaves the comments closed and the button ready for
    // another try. The loading flag is cleared only after this line, so it relies on readComments
    // resolving after a failure and not rejecting.
    setComments(await repository.pullRequests.readComments(pr));
    setIsLoading(false);
  };
  // The number is known only after a read, so the label for showing comments goes without one.
  // Hiding drops the comments, and the next opening reads them afresh.
  const label = comments
    ? t("panel.git.hideReviewComments", { count: comments.length })
    : t("panel.git.showReviewComments");
  return (
    <>
      <div className={details.buttons}>
        <Button
          isSmall
          look="link"
          isBusy={isLoading}
          disabled={isLoading || isBusy}
          aria-expanded={comments !== undefined}
          onClick={comments ? () => setComments(undefined) : load}
        >
          {isLoading ? t("panel.git.loadingCommentsEllipsis") : label}
        </Button>
      </div>
      {comments?.length === 0 && <p className={details.note}>{t("panel.git.noReviewComments")}</p>}
      {comments?.map((comment) => (
        <div key={comment.id} className={details.section}>
          <div className={details.buttons}>
            <strong>{`@${comment.author}`}</strong>
            {comment.path && (
              <code className={joinClasses(details.note, details.code)}>
                {comment.line ? `${comment.path}:${comment.line}` : comment.path}
              </code>
            )}
          </div>
          <p className={details.prose}>{comment.body}</p>
          <div className={details.buttons}>
            <Button
              isSmall
              onClick={() => host.askToFix(prCommentFixPrompt(comment, pr.number), comment.path)}
            >
              {t("panel.git.fixPrCommentWithAgent")}
            </Button>
          </div>
        </div>
      ))}
    </>
  );
}
