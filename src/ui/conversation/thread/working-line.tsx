/*
 * Shows the line below a running conversation: a mark, the label from `workingLabel`, and the
 * elapsed time. The clock ticks in a component of its own, so each second renders only the time
 * and not the label.
 */
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";
import { Dot } from "../../base/controls/marks.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useClock } from "../../base/state/use-clock.ts";
import { formatElapsedSeconds, workingLabel } from "./working-label.ts";
import styles from "./working-line.module.css";

export interface WorkingLineProps {
  readonly items: readonly ThreadItem[];
  readonly hasApprovals: boolean;
  readonly root: string;
  readonly startedAt: number | undefined;
}

/** What the agent is doing, and for how long. */
export function WorkingLine({ items, hasApprovals, root, startedAt }: WorkingLineProps) {
  // The result is not used, but the call renders this again when the language changes, since
  // `workingLabel` translates outside of React.
  useLocale();
  const label = workingLabel(items, hasApprovals, root);
  return (
    <div className={styles.line}>
      {hasApprovals ? <Dot state="waiting" /> : <WorkingDots />}
      <span role="status" className={hasApprovals ? undefined : styles.label}>
        {label}
      </span>
      {startedAt ? <Elapsed startedAt={startedAt} /> : null}
    </div>
  );
}

/** Not a part of what a screen reader is told: it would read every second aloud. */
function Elapsed({ startedAt }: { readonly startedAt: number }) {
  const now = useClock(1_000);
  // A start that lies ahead of the clock's last reading would give a negative time, so it counts
  // as 0.
  const seconds = Math.max(0, Math.floor((now - startedAt) / 1000));
  return <span className={styles.elapsed}>· {formatElapsedSeconds(seconds)}</span>;
}

export function WorkingDots() {
  return (
    <span className={styles.dots} aria-hidden="true">
      <i />
      <i />
      <i />
    </span>
  );
}
