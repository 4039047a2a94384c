/*
 * Lays out the cards of a race and applies the result of one task to the project. Winners and
 * changes are worked out here for all threads together, and each card receives its share by thread
 * id. A single id marks the task being applied, which turns off the apply button on every card
 * until the call has ended. The outcome appears as a notice above the cards.
 */
import { useEffect, useRef, useState } from "react";
import type { Model } from "../../../shared/account/models.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import { FlagIcon } from "../../base/controls/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { RaceCard } from "./race-card.tsx";
import { raceWinners } from "./race-results.ts";
import styles from "./race-view.module.css";
import { useWorktreeChanges } from "./use-worktree-changes.ts";

export interface RaceViewProps {
  readonly title: string;
  /** Those that have been loaded, in the order of the task list. */
  readonly threads: readonly ThreadState[];
  /** Those whose agent waits for the person's approval. */
  readonly waitingIds: ReadonlySet<string>;
  readonly models: readonly Model[];
  onOpenThread(threadId: string): void;
  /** Files of the project itself have changed. */
  onFilesChanged(): void;
}

interface Notice {
  readonly isError: boolean;
  readonly text: string;
}

/**
 * The upper bound for the columns, with 2 as the lower one: 1 thread still gives 2, 3 give 3, and
 * 8 give 5.
 */
const mostColumns = 5;

/** The same task with several models, side by side. */
export function RaceView(props: RaceViewProps) {
  const { title, threads, waitingIds, models, onOpenThread, onFilesChanged } = props;
  const { t } = useLocale();
  const changes = useWorktreeChanges(threads);
  // Undefined when nothing is being applied. One value is enough, as the cards allow only one
  // apply at a time.
  const [applyingId, setApplyingId] = useState<string>();
  const [notice, setNotice] = useState<Notice>();
  const view = useRef<HTMLDivElement>(null);
  const { cheapestId, fastestId } = raceWinners(threads);
  // A model that isn't in the list is shown by its id, so a heading is never left without a name
  // for that reason.
  const nameOf = (id: string) => models.find((model) => model.id === id)?.name ?? id;

  // There is no composer that would take the focus from the tab before.
  useEffect(() => {
    // Takes the focus only if no element has it, so that it isn't pulled away from a field in use.
    // The negative `tabIndex` lets the view be focused from code without becoming a tab stop.
    if (document.activeElement === document.body) view.current?.focus();
  }, []);

  const apply = async ({ summary: { id, modelId } }: ThreadState) => {
    setApplyingId(id);
    // Removes the outcome of the last attempt, which would otherwise seem to belong to this one.
    setNotice(undefined);
    try {
      const answer = await window.orvane.applyWorktree(id);
      // The early return still passes through `finally`, so the cards are released.
      // `onFilesChanged` is skipped, as it is called only after a successful answer.
      if (!answer.ok) return setNotice({ isError: true, text: answer.error });
      const text = t("panel.race.appliedNotice", { model: nameOf(modelId), count: answer.files });
      setNotice({ isError: false, text });
      onFilesChanged();
    } finally {
      // Also reached when the call rejects; without it every apply button would stay off.
      setApplyingId(undefined);
    }
  };

  return (
    <div ref={view} className={styles.view} tabIndex={-1}>
      <header className={styles.head}>
        <h1>
          <FlagIcon size={17} />
          {t("panel.race.heading", { title })}
        </h1>
        <p>{t("panel.race.subtitle", { count: threads.length })}</p>
      </header>
      {notice && (
        <p
          role={notice.isError ? "alert" : "status"}
          className={joinClasses(styles.notice, notice.isError && styles.failed)}
        >
          {notice.text}
        </p>
      )}
      <div className={styles.cards} data-columns={Math.min(mostColumns, Math.max(2, threads.length))}>
        {threads.map((thread, index) => {
          const { id, modelId } = thread.summary;
          return (
            <RaceCard
              key={id}
              number={index + 1}
              thread={thread}
              modelName={nameOf(modelId)}
              isWaiting={waitingIds.has(id)}
              isCheapest={id === cheapestId}
              isFastest={id === fastestId}
              changes={changes.get(id)}
              isApplying={id === applyingId}
              isOff={applyingId !== undefined}
              onOpen={() => onOpenThread(id)}
              onApply={() => apply(thread)}
            />
          );
        })}
      </div>
    </div>
  );
}
