/*
 * Lists the uncommitted changes for review, with an AI review button, its findings, and buttons
 * that settle everything at once. `ReviewView` creates one `Review` and hands it to its children,
 * which read its store and call its methods, so they need no callbacks between them. Files are
 * rendered in groups inside `WhenNear`, and each `FileBlock` defers its own content again. The
 * file count flows outward through `onCount`.
 */
import { useEffect, useMemo, useState } from "react";
import { formatMoney } from "../../../shared/account/money.ts";
import type { ReviewFile } from "../../../shared/projects/changes.ts";
import { reviewModelId } from "../../../shared/projects/review-model.ts";
import { Button } from "../../base/controls/button.tsx";
import { CheckIcon, SparkIcon, UndoIcon } from "../../base/controls/icons.tsx";
import { useReturnFocus } from "../../base/controls/return-focus.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { usePreferences } from "../../base/state/preferences.ts";
import { useStore } from "../../base/state/store.ts";
import details from "../details/details.module.css";
import { ActionButton, FolderTab, RefreshFolderButton } from "../details/folder-tab.tsx";
import type { PanelHost } from "../panel.ts";
import { FileBlock, fileHeight } from "./file-block.tsx";
import { Findings } from "./findings.tsx";
import { actionKey, Review, reviewNoticeMs } from "./review.ts";
import { countReviewChars, estimateReviewCost } from "./review-estimate.ts";
import { WhenNear } from "./when-near.tsx";

/**
 * One shared array, so `files` keeps its identity while there is no diff and the memo on it in
 * `AiReviewButton` holds.
 */
const noFiles: readonly ReviewFile[] = [];
/** Files beyond this many, which fill the tallest window, are rendered only when scrolled near. */
const eagerFiles = 8;
/** Watching thousands of files for being near would hold up scrolling. */
const groupSize = 50;

/**
 * Splits in order, with a shorter last group: 120 files give groups of 50, 50 and 20. No files
 * give no groups.
 */
const groupsOf = (files: readonly ReviewFile[]): readonly (readonly ReviewFile[])[] =>
  Array.from({ length: Math.ceil(files.length / groupSize) }, (_, index) =>
    files.slice(index * groupSize, (index + 1) * groupSize),
  );

interface ReviewViewProps {
  readonly host: PanelHost;
  onCount(count: number): void;
}

export function ReviewView({ host, onCount }: ReviewViewProps) {
  const { t } = useLocale();
  // The initializer form creates a single `Review` per mount; `new Review(host)` as a plain
  // argument would build another on every render.
  const [review] = useState(() => new Review(host));
  // What `start()` returns becomes the effect's cleanup, so it runs when the view unmounts.
  useEffect(() => review.activity.start(), [review]);
  const { diff, result } = useStore(review.store, (state) => state);
  const files = diff?.files ?? noFiles;
  // Taken from `fileCount` and not from `files.length`. It drives the heading, the badge and the
  // settle-all buttons, while the blocks below come from `files`.
  const count = diff?.fileCount ?? 0;
  // Reported in an effect because it writes to a store that another component reads, which must
  // not happen during rendering. It falls back to 0 while there is no diff, which hides the badge.
  useEffect(() => onCount(count), [onCount, count]);
  return (
    <FolderTab
      host={host}
      activity={review.activity}
      repository={diff}
      noRepositoryText={t("panel.review.gitRepoRequired")}
      initNoticeMs={reviewNoticeMs}
    >
      <div className={details.row}>
        <h2 className={details.heading}>
          {diff &&
            (count > 0 ? t("panel.review.filesPending", { count }) : t("panel.review.noPendingChanges"))}
        </h2>
        <AiReviewButton host={host} review={review} files={files} />
        <RefreshFolderButton activity={review.activity} />
      </div>
      {result && <Findings host={host} result={result} onDismiss={(id) => review.dismiss(id)} />}
      {count > 0 && <SettleAll review={review} />}
      {groupsOf(files).map((group, groupIndex) => (
        <WhenNear
          // biome-ignore lint/suspicious/noArrayIndexKey: files move up into the first groups
          key={groupIndex}
          className={details.group}
          estimatedHeight={group.reduce((sum, file) => sum + fileHeight(file), 0)}
          isEager={groupIndex === 0}
        >
          {group.map((file, index) => (
            <FileBlock
              key={file.path}
              review={review}
              file={file}
              isEager={groupIndex === 0 && index < eagerFiles}
              onOpenDiff={host.openDiff}
            />
          ))}
        </WhenNear>
      ))}
      {count > 0 && !diff?.hasCommits && <p className={details.note}>{t("panel.review.noCommitsYetNote")}</p>}
    </FolderTab>
  );
}

interface AiReviewButtonProps {
  readonly host: PanelHost;
  readonly review: Review;
  readonly files: readonly ReviewFile[];
}

/**
 * While a review runs, the button is marked with `aria-disabled` rather than disabled by
 * `isReviewing`. `disabled` is kept for having no files or for another action being busy.
 */
function AiReviewButton({ host, review, files }: AiReviewButtonProps) {
  const { t } = useLocale();
  const preferences = usePreferences();
  const models = useStore(host.state, (state) => state.models);
  const isReviewing = useStore(review.store, (state) => state.isReviewing);
  const isBusy = useStore(review.activity.store, (state) => state.busy !== undefined);
  // Counting joins the lines of every hunk, so it is repeated only when `files` changes, not on
  // each change of the stores read above.
  const chars = useMemo(() => countReviewChars(files), [files]);
  const modelId = reviewModelId(preferences, models);
  // Undefined when the chosen id is not in the list, for example while `models` is empty. The
  // title then uses the fallback name, and the estimate is null.
  const model = models.find(({ id }) => id === modelId);
  const hasFiles = files.length > 0;
  // The check for files is needed because the estimate for zero characters is not zero: the prompt
  // and the expected answer are still priced.
  const cost = hasFiles ? estimateReviewCost(chars, model) : null;
  // Carries its own leading space, so the label has no trailing gap when there is no price.
  const estimate = cost === null ? "" : ` (~${formatMoney(cost, preferences)})`;
  return (
    <Button
      isSmall
      icon={<SparkIcon size={13} />}
      isBusy={isReviewing}
      disabled={!hasFiles || isBusy}
      aria-disabled={isReviewing || undefined}
      title={
        hasFiles
          ? t("panel.review.reviewEnabledTitle", {
              model: model?.name ?? t("panel.review.defaultModelFallback"),
            })
          : t("panel.review.reviewDisabledTitle")
      }
      onClick={() => review.runAiReview()}
    >
      {isReviewing ? t("panel.review.reviewingEllipsis") : t("panel.review.runReview") + estimate}
    </Button>
  );
}

/**
 * Accepting everything acts at once, whereas reverting first sets `asksRevertAll`, which shows the
 * question below the buttons. The flag lives in the review's store, so `Review` can change it as
 * well as these buttons.
 */
function SettleAll({ review }: { readonly review: Review }) {
  const { t } = useLocale();
  const asksRevertAll = useStore(review.store, (state) => state.asksRevertAll);
  return (
    <>
      <div className={details.buttons}>
        <ActionButton
          activity={review.activity}
          action={actionKey("accept")}
          look="primary"
          icon={<CheckIcon size={13} />}
          busyText={t("panel.review.acceptingEllipsis")}
          onClick={() => review.settleAll("accept")}
        >
          {t("panel.review.acceptAll")}
        </ActionButton>
        <ActionButton
          activity={review.activity}
          action={actionKey("reject")}
          icon={<UndoIcon size={13} />}
          busyText={t("panel.thread.undoingEllipsis")}
          aria-expanded={asksRevertAll}
          onClick={() => review.askRevertAll(true)}
        >
          {t("panel.review.revertAll")}
        </ActionButton>
      </div>
      {asksRevertAll && <RevertAllQuestion review={review} />}
    </>
  );
}

/**
 * Only the confirm button here calls `settleAll("reject")`. It shares its action key with the
 * "revert all" button above, so both refer to the same action in `review.activity`. Cancel just
 * clears the flag, which removes this row.
 */
function RevertAllQuestion({ review }: { readonly review: Review }) {
  const { t } = useLocale();
  useReturnFocus();
  return (
    <div className={details.buttons}>
      <span role="alert">{t("panel.review.confirmPrompt")}</span>
      <ActionButton
        activity={review.activity}
        action={actionKey("reject")}
        look="danger"
        onClick={() => review.settleAll("reject")}
      >
        {t("panel.review.confirmRevertAll")}
      </ActionButton>
      <Button isSmall look="link" onClick={() => review.askRevertAll(false)}>
        {t("panel.queue.cancel")}
      </Button>
    </div>
  );
}
