/*
 * Shows what a finished turn changed in the files, and lets the person undo the changes or redo
 * them. Both go through one function, which also handles going ahead in spite of conflicts. An
 * answer that names conflicts opens a warning with a button to force the step, and a failed one
 * shows its error. Whether the run counts as undone is read from the run record and not kept here,
 * so the card turns round only when the item itself changes.
 */
import { useContext, useState } from "react";
import type { RunRecord, UserItem } from "../../../shared/threads/thread-items.ts";
import { Button } from "../../base/controls/button.tsx";
import { DisclosureChevron } from "../../base/controls/disclosure-chevron.tsx";
import { AlertIcon, ExternalLinkIcon, PencilIcon, RedoIcon, UndoIcon } from "../../base/controls/icons.tsx";
import { LineCounts } from "../../base/controls/line-counts.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { LostFolderContext, useConversationActions } from "../conversation-actions.ts";
import { OpenTargetContext } from "../markdown/open-target.ts";
import { useRememberedState } from "../remembered-state.ts";
import { baseName } from "../tools/paths.ts";
import { openableRunFiles } from "./openable-run-files.ts";
import styles from "./run-card.module.css";

/**
 * An answer can be `ok` and still carry conflicts: the card then shows the warning and not the
 * error line.
 */
export type UndoRunAnswer =
  | { readonly ok: true; readonly conflicts?: readonly string[] }
  | { readonly ok: false; readonly error: string };

export interface RunCardProps {
  readonly item: UserItem;
  readonly root: string;
}

/**
 * `force` covers both directions, so that the button in the warning shows the progress and not the
 * one in the head.
 */
type Action = "undo" | "redo" | "force";

/**
 * With 8 conflicts the warning names the first 6 and adds a text for the other 2; with 6 or fewer
 * it names them all.
 */
const namedConflicts = 6;

/** The files that a finished turn changed. */
export function RunCard({ item, ...rest }: RunCardProps) {
  const { run } = item;
  // A run without `after` or without changed files gets no card. The check sits outside `Card`
  // because that one calls hooks, which mustn't come after an early return.
  if (!run?.after || run.files.length === 0) return null;
  return <Card {...rest} itemId={item.id} run={run} />;
}

function Card({
  itemId,
  run,
  root,
}: Omit<RunCardProps, "item"> & { readonly itemId: string; readonly run: RunRecord }) {
  const { t } = useLocale();
  const { open } = useContext(OpenTargetContext);
  const { undoRun } = useConversationActions();
  const hasLostFolder = useContext(LostFolderContext);
  // The key contains the undone state, so a card that is mounted again looks up what was chosen in
  // that state. While it stays mounted, the list keeps its present value even if the key changes.
  const [isOpen, setIsOpen] = useRememberedState(`run ${itemId} ${run.undone}`, false);
  const [action, setAction] = useState<Action>();
  // The warning is visible exactly while this list has entries; cancelling just empties it.
  const [conflicts, setConflicts] = useState<readonly string[]>([]);
  const [error, setError] = useState("");
  const { files, undone = false } = run;

  // `redo` gives the direction and `force` goes ahead despite conflicts. Both buttons pass the
  // current `undone` as `redo`: a run that is undone can only be redone, and the other way round.
  const act = async (redo: boolean, force: boolean) => {
    // Force is looked at first: `act(true, false)` gives "redo", but `act(true, true)` gives
    // "force".
    setAction(force ? "force" : redo ? "redo" : "undo");
    // Only the error is cleared up front. The conflicts stay, because the button that forces the
    // step sits inside their warning and has to show its progress there.
    setError("");
    try {
      const answer = await undoRun(itemId, redo, force);
      // A successful answer without conflicts empties the list and so closes the warning. A failed
      // one leaves the list alone, and the error appears beside it.
      if (answer.ok) setConflicts(answer.conflicts ?? []);
      else setError(answer.error);
    } finally {
      // Needed after a rejection as well, since every button that starts a step is disabled while
      // an action is set.
      setAction(undefined);
    }
  };

  // Once a run is undone, the line counts and the buttons for opening its files disappear, and the
  // main button offers to redo. A lost folder removes only that main button. Paths are relative to
  // `root`, so it is put in front before a file is opened in its default application.
  return (
    <section className={styles.card}>
      <div className={styles.head}>
        <button
          type="button"
          className={styles.toggle}
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          {undone ? <UndoIcon size={14} /> : <PencilIcon size={14} />}
          <span>
            {undone
              ? t("panel.thread.changesUndone")
              : t("panel.thread.filesChanged", { count: files.length })}
          </span>
          {!undone && (
            <LineCounts
              added={sum(files.map(({ additions }) => additions))}
              removed={sum(files.map(({ deletions }) => deletions))}
            />
          )}
          <DisclosureChevron className={styles.chevron} />
        </button>
        <div className={styles.buttons}>
          {!undone &&
            openableRunFiles(files).map(({ path }) => (
              <Button
                key={path}
                isSmall
                look="quiet"
                icon={<ExternalLinkIcon size={12} />}
                title={t("panel.thread.openInDefaultAppTitle", { path })}
                onClick={() => void open(`${root}/${path}`)}
              >
                <OneLine kind="name" className={styles.name}>
                  {t("panel.thread.openFileButton", { name: baseName(path) })}
                </OneLine>
              </Button>
            ))}
          {!hasLostFolder && (
            <Button
              isSmall
              icon={undone ? <RedoIcon size={12} /> : <UndoIcon size={12} />}
              isBusy={action === "undo" || action === "redo"}
              disabled={action !== undefined}
              title={undone ? undefined : t("panel.thread.undoRunTitle")}
              onClick={() => act(undone, false)}
            >
              {t(undoLabel(undone, action))}
            </Button>
          )}
        </div>
      </div>
      {conflicts.length > 0 && (
        <div role="alert" className={styles.conflicts}>
          <AlertIcon size={15} />
          <div>
            <p>
              <strong>{t("panel.thread.conflictHeading")}</strong>{" "}
              {conflicts.slice(0, namedConflicts).join(", ")}
              {conflicts.length > namedConflicts &&
                t("panel.thread.conflictMoreFiles", { count: conflicts.length - namedConflicts })}
              .
            </p>
            <p className={styles.note}>{t("panel.thread.conflictWarning")}</p>
            <div className={styles.buttons}>
              <Button
                isSmall
                look="danger"
                isBusy={action === "force"}
                disabled={action !== undefined}
                onClick={() => act(undone, true)}
              >
                {t(
                  action === "force"
                    ? "panel.race.applying"
                    : undone
                      ? "panel.thread.redoAnyway"
                      : "panel.thread.undoAnyway",
                )}
              </Button>
              <Button isSmall disabled={action !== undefined} onClick={() => setConflicts([])}>
                {t("panel.queue.cancel")}
              </Button>
            </div>
          </div>
        </div>
      )}
      {error && (
        <p role="alert" className={styles.error}>
          {error}
        </p>
      )}
      {isOpen && <FileList run={run} />}
    </section>
  );
}

/**
 * Returns the key of a text, not the text. A forced step falls through to the resting label,
 * because its progress is shown on the button in the warning.
 */
function undoLabel(undone: boolean, action: Action | undefined) {
  if (action === "redo") return "panel.race.applying";
  if (action === "undo") return "panel.thread.undoingEllipsis";
  return undone ? "panel.thread.redo" : "panel.thread.undo";
}

/**
 * Files that were deleted, and all files of an undone run, are plain text: what the run left
 * behind may not be there to open. The others are buttons that pass the path on as it stands,
 * without the root.
 */
function FileList({ run }: { readonly run: RunRecord }) {
  const { t } = useLocale();
  const { openFile } = useConversationActions();
  return (
    <ul className={styles.files}>
      {run.files.map(({ path, status, additions, deletions }) => (
        <li key={path}>
          <span className={styles.status} data-status={status}>
            {status}
          </span>
          {status === "D" || run.undone ? (
            <OneLine kind="path" className={styles.path}>
              {path}
            </OneLine>
          ) : (
            <button
              type="button"
              className={styles.path}
              title={t("panel.thread.openInEditor")}
              onClick={() => openFile(path)}
            >
              <OneLine kind="path" title={null}>
                {path}
              </OneLine>
            </button>
          )}
          <LineCounts added={additions} removed={deletions} />
        </li>
      ))}
    </ul>
  );
}

/**
 * Starts from 0, so an empty list gives 0 instead of the error that `reduce` throws without a
 * start value. Being a `const` below its users is fine, since they call it only while rendering,
 * after the module has been evaluated.
 */
const sum = (counts: readonly number[]) => counts.reduce((total, count) => total + count, 0);
