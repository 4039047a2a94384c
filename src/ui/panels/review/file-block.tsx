/*
 * Renders one changed file of the review as a foldable block with its hunks and the buttons that
 * accept or reject them. `FileBlock` and `FileBody` wrap their content in `WhenNear` with a height
 * computed from line counts, so the constants here have to follow the stylesheet. Decisions go to
 * the shared `Review`: `settle` takes a file, or a file and a hunk, and `actionKey` gets the same
 * arguments so that each button is tied to its own action. The fold state is also kept in
 * `Review`, outside the components.
 */
import { memo, useState } from "react";
import type { DiffHunk, ReviewFile } from "../../../shared/projects/changes.ts";
import { IconButton } from "../../base/controls/button.tsx";
import {
  CheckIcon,
  ChevronDownIcon,
  ChevronRightIcon,
  ColumnsIcon,
  TrashIcon,
  UndoIcon,
} from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { ChangedFile } from "../details/changed-file.tsx";
import { ActionButton } from "../details/folder-tab.tsx";
import { CompactDiff, diffLinePx } from "./compact-diff.tsx";
import styles from "./file-block.module.css";
import { actionKey, type Review } from "./review.ts";
import { WhenNear } from "./when-near.tsx";

const headAndFootPx = 74;
const hunkHeadPx = 30;
/**
 * Hunks with an index below this are passed to `WhenNear` as eager.
 */
const eagerHunks = 3;

/**
 * A hunk of 10 lines is estimated at 30 + 10 × 18 = 210 px. Lines wrap in `CompactDiff`, so the
 * real height can be larger.
 */
const hunkHeight = ({ lines }: DiffHunk) => hunkHeadPx + lines.length * diffLinePx;

interface FileProps {
  readonly review: Review;
  readonly file: ReviewFile;
}

interface FileBlockProps extends FileProps {
  readonly isEager: boolean;
  onOpenDiff(path: string): void;
}

/**
 * Starts from the fixed head and foot and adds each hunk: hunks of 10 and 5 lines give 74 + 210 +
 * 120 = 404 px, and a file without hunks gives 74. The review view sums these values to estimate a
 * whole group.
 */
export const fileHeight = ({ hunks }: ReviewFile): number =>
  hunks.reduce((sum, hunk) => sum + hunkHeight(hunk), headAndFootPx);

/**
 * `memo` compares props by identity, so a block is skipped only while `review`, `file` and
 * `onOpenDiff` stay the same objects. Passing an inline arrow function as `onOpenDiff` would
 * render every block again.
 */
export const FileBlock = memo(function FileBlock(props: FileBlockProps) {
  return (
    <WhenNear estimatedHeight={fileHeight(props.file)} isEager={props.isEager}>
      <FoldingFile {...props} />
    </WhenNear>
  );
});

function FoldingFile({ review, file, onOpenDiff }: FileBlockProps) {
  const { t } = useLocale();
  const { path, status } = file;
  // `review.folded` is read just once, when the block mounts. It lets a block that was unmounted
  // come back folded as it was left.
  const [isOpen, setIsOpen] = useState(!review.folded.has(path));
  const toggle = () => {
    // Changing the set causes no render by itself, so the set and the local state must be updated
    // together.
    if (isOpen) review.folded.add(path);
    else review.folded.delete(path);
    setIsOpen(!isOpen);
  };
  return (
    <section className={styles.block} aria-label={path}>
      <div className={styles.head}>
        <button type="button" className={styles.fold} aria-expanded={isOpen} onClick={toggle}>
          {isOpen ? <ChevronDownIcon size={13} /> : <ChevronRightIcon size={13} className="mirrored" />}
          <ChangedFile file={file} />
        </button>
        {status !== "D" && (
          <IconButton
            isSmall
            label={t("panel.review.compareFileInEditorAria", { path })}
            hint={t("panel.review.compareInEditorTitle")}
            onClick={() => onOpenDiff(path)}
          >
            <ColumnsIcon size={13} />
          </IconButton>
        )}
      </div>
      {isOpen && <FileBody review={review} file={file} />}
    </section>
  );
}

function FileBody({ review, file }: FileProps) {
  const { t } = useLocale();
  const isNew = file.status === "A";
  // The counts say that lines changed but no hunks came with them, for example 5,000 additions and
  // an empty `hunks`. A change with no hunks and zero counts gets no note. For a binary file the
  // binary note wins.
  const isLeftOut = file.hunks.length === 0 && file.additions + file.deletions > 0;
  return (
    <>
      {(file.binary || isLeftOut) && (
        <p className={styles.note}>
          {t(file.binary ? "panel.review.binaryFileNote" : "panel.review.tooLargeNote")}
        </p>
      )}
      {file.hunks.map((hunk) => (
        <WhenNear key={hunk.index} estimatedHeight={hunkHeight(hunk)} isEager={hunk.index < eagerHunks}>
          <Hunk review={review} file={file} hunk={hunk} />
        </WhenNear>
      ))}
      <div className={styles.foot}>
        <ActionButton
          activity={review.activity}
          action={actionKey("accept", file)}
          icon={<CheckIcon size={12} />}
          onClick={() => review.settle("accept", file)}
        >
          {t("panel.review.acceptFile")}
        </ActionButton>
        <ActionButton
          activity={review.activity}
          action={actionKey("reject", file)}
          look="quiet"
          icon={isNew ? <TrashIcon size={12} /> : <UndoIcon size={12} />}
          onClick={() => review.settle("reject", file)}
        >
          {t(isNew ? "panel.review.trashFile" : "panel.review.revertFile")}
        </ActionButton>
      </div>
    </>
  );
}

/**
 * Accept and reject for a single hunk are offered for status "M" alone; files with another status
 * are settled as a whole in the foot. The pattern keeps just the range of the header, so `@@ -10,6
 * +10,8 @@ function run()` is shown as `@@ -10,6 +10,8 @@`, and a header that doesn't match is
 * shown in full.
 */
function Hunk({ review, file, hunk }: FileProps & { readonly hunk: DiffHunk }) {
  const { t } = useLocale();
  return (
    <>
      <div className={styles.hunkHead}>
        <OneLine kind="code" className={styles.range}>
          {/^@@.*?@@/.exec(hunk.header)?.[0] ?? hunk.header}
        </OneLine>
        {file.status === "M" && (
          <>
            <ActionButton
              activity={review.activity}
              action={actionKey("accept", file, hunk)}
              look="quiet"
              icon={<CheckIcon size={12} />}
              aria-label={t("panel.review.acceptHunkAria")}
              title={t("panel.review.acceptTitle")}
              onClick={() => review.settle("accept", file, hunk)}
            >
              {t("panel.review.acceptShort")}
            </ActionButton>
            <ActionButton
              activity={review.activity}
              action={actionKey("reject", file, hunk)}
              look="quiet"
              icon={<UndoIcon size={12} />}
              aria-label={t("panel.review.revertHunkAria")}
              title={t("panel.review.revertShort")}
              onClick={() => review.settle("reject", file, hunk)}
            >
              {t("panel.review.revertShort")}
            </ActionButton>
          </>
        )}
      </div>
      <CompactDiff lines={hunk.lines} />
    </>
  );
}
