/*
 * Draws one task of a comparison as a card: its state, badges, duration, cost, tokens, changes and
 * the start of its last answer, with buttons to open it and to apply its result. The card keeps no
 * state of its own and derives everything from the thread and the props. The same precedence holds
 * for the pill and the answer: waiting for approval comes before running, and running before the
 * outcome. Only a running task uses a clock.
 */
import { formatMoney } from "../../../shared/account/money.ts";
import { formatLocaleNumber } from "../../../shared/texts/numbers.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import { Button } from "../../base/controls/button.tsx";
import { CheckIcon, LayersIcon } from "../../base/controls/icons.tsx";
import { LineCounts } from "../../base/controls/line-counts.tsx";
import { Dot, Pill } from "../../base/controls/marks.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { usePreferences } from "../../base/state/preferences.ts";
import { useClock } from "../../base/state/use-clock.ts";
import { hasCopy, hasErrorNotice, lastAssistantText, runSeconds } from "./race-results.ts";
import styles from "./race-view.module.css";
import type { WorktreeChanges } from "./use-worktree-changes.ts";

export interface RaceCardProps {
  /** Its place in the comparison, from 1. */
  readonly number: number;
  /**
   * The status, the numbers and the answer are all read from this one object, so they belong to
   * the same moment.
   */
  readonly thread: ThreadState;
  readonly modelName: string;
  /** The agent can't go on before the person has decided. */
  readonly isWaiting: boolean;
  /**
   * Independent of `isFastest`: one card can carry both badges, or neither.
   */
  readonly isCheapest: boolean;
  readonly isFastest: boolean;
  /** Undefined until they have been counted, and for a task without a copy of the project. */
  readonly changes: WorktreeChanges | undefined;
  /**
   * True for this card only, whereas `isOff` blocks the button on every card while one result is
   * being applied.
   */
  readonly isApplying: boolean;
  /** The result of one of the tasks is being applied. */
  readonly isOff: boolean;
  onOpen(): void;
  onApply(): void;
}

/**
 * Counted in string units, as `length` and `slice` do. An answer of 420 is shown whole; one of 421
 * is cut to 420 and gets an ellipsis.
 */
const shownAnswer = 420;
/**
 * Stands in for a duration or a change count that isn't known, so that it can't be mistaken for
 * zero.
 */
const unknown = "—";

export function RaceCard(props: RaceCardProps) {
  const { number, thread, modelName, isWaiting, isCheapest, isFastest, onOpen } = props;
  const { t } = useLocale();
  const preferences = usePreferences();
  const { summary, running, usage } = thread;
  // An error notice counts only once the task has stopped, so a task that is running again isn't
  // marked as failed for an earlier error. When false, the attribute is left out altogether
  // instead of being set to "false".
  const hasFailed = !running && hasErrorNotice(thread);
  return (
    <article className={styles.card} data-failed={hasFailed || undefined}>
      <div className={styles.cardHead}>
        <span>{t("panel.race.modelSlot", { n: number })}</span>
        <Status thread={thread} isWaiting={isWaiting} />
      </div>
      <h2 title={summary.modelId}>{modelName}</h2>
      <div className={styles.badges}>
        {isCheapest && <Pill tone="accent">{t("panel.race.cheapest")}</Pill>}
        {isFastest && <Pill tone="accent">{t("panel.race.fastest")}</Pill>}
      </div>
      <dl className={styles.facts}>
        <dt>{t("panel.race.statDuration")}</dt>
        <dd>{running ? <RunningTime thread={thread} /> : <Seconds value={runSeconds(thread)} />}</dd>
        <dt>{t("panel.race.statCost")}</dt>
        <dd>{formatMoney(usage.estimatedCost, preferences)}</dd>
        <dt>{t("panel.race.statTokens")}</dt>
        <dd>{formatLocaleNumber(usage.inputTokens + usage.outputTokens)}</dd>
        <dt>{t("panel.race.statChanges")}</dt>
        <dd>
          <Changes {...props} />
        </dd>
      </dl>
      <Answer thread={thread} isWaiting={isWaiting} />
      <div className={styles.buttons}>
        <Button isSmall onClick={onOpen}>
          {t("panel.race.openTask")}
        </Button>
        <ApplyButton {...props} />
      </div>
    </article>
  );
}

type Activity = Pick<RaceCardProps, "thread" | "isWaiting">;

/**
 * The order of the checks matters: a task that waits for approval may still be marked as running,
 * and has to show the waiting pill.
 */
function Status({ thread, isWaiting }: Activity) {
  const { t } = useLocale();
  if (isWaiting) return <Pill tone="warning">{t("panel.thread.awaitingApproval")}</Pill>;
  if (thread.running) return <Pill>{t("panel.race.statusRunning")}</Pill>;
  if (hasErrorNotice(thread)) return <Pill tone="danger">{t("panel.race.statusError")}</Pill>;
  return <Pill tone="accent">{t("panel.race.statusDone")}</Pill>;
}

function Seconds({ value }: { readonly value: number | null }) {
  const { t } = useLocale();
  // Checks for null and not for falsy, since 0 is a real duration. 12.4 seconds are shown as 12,
  // and 12.5 as 13.
  return value === null ? unknown : t("panel.race.secondsShort", { seconds: Math.round(value) });
}

/**
 * A component of its own so that the clock's hook is mounted only while the task runs, and its
 * ticks render this number again rather than the whole card.
 */
function RunningTime({ thread }: { readonly thread: ThreadState }) {
  return <Seconds value={runSeconds(thread, useClock(1_000))} />;
}

function Changes({ thread, changes }: RaceCardProps) {
  const { t } = useLocale();
  // Both checks are needed: counts read earlier can still be at hand when the copy has been
  // removed since.
  if (!changes || !hasCopy(thread)) return unknown;
  // `lines` may be missing although the number of files is known; then only the files are shown.
  const { files, lines } = changes;
  return (
    <>
      {t("panel.race.fileCount", { count: files })} {lines && <LineCounts {...lines} />}
    </>
  );
}

function Answer({ thread, isWaiting }: Activity) {
  const { t } = useLocale();
  if (isWaiting) {
    return (
      <p className={styles.answer}>
        <Dot state="waiting" /> {t("panel.thread.waitingForYourApproval")}
      </p>
    );
  }
  if (thread.running) {
    return (
      <p className={styles.answer}>
        <Dot state="running" /> {t("panel.race.working")}
      </p>
    );
  }
  const text = lastAssistantText(thread);
  // Covers a task without an assistant item as well as one whose last answer is empty.
  if (!text) return <p className={styles.answer}>{t("panel.race.noResponse")}</p>;
  return (
    <p className={`selectable ${styles.answer} ${styles.text}`} dir="auto">
      {text.length > shownAnswer ? `${text.slice(0, shownAnswer)}…` : text}
    </p>
  );
}

function ApplyButton({ thread, changes, isApplying, isOff, onApply }: RaceCardProps) {
  const { t } = useLocale();
  const { running, summary } = thread;
  const isApplied = summary.worktree?.appliedAt !== undefined;
  // Applying comes before applied, so a result that is applied a second time shows its progress
  // again. Having been applied doesn't disable the button.
  const label = isApplying ? "applying" : isApplied ? "applied" : "applyToProject";
  // `!changes?.files` blocks two cases at once: changes that haven't been counted yet, and a count
  // of 0, where there is nothing to apply.
  return (
    <Button
      isSmall
      look="primary"
      icon={isApplied ? <CheckIcon size={12} /> : <LayersIcon size={12} />}
      isBusy={isApplying}
      disabled={running || isOff || !changes?.files || !hasCopy(thread)}
      onClick={onApply}
    >
      {t(`panel.race.${label}`)}
    </Button>
  );
}
