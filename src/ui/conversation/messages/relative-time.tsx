/*
 * Shows how long ago a moment was, measured against useClock, with the full date as tooltip. The
 * time must be valid, because toISOString throws a RangeError for NaN.
 */
import { formatDateTime, formatRelativeTime } from "../../../shared/texts/times.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useClock } from "../../base/state/use-clock.ts";
import styles from "./message-actions.module.css";

export function RelativeTime({ at, everyMs }: { readonly at: number; readonly everyMs?: number }) {
  const { bcp47 } = useLocale();
  const now = useClock(everyMs);
  return (
    <time className={styles.time} dateTime={new Date(at).toISOString()} title={formatDateTime(at)}>
      {formatRelativeTime(at, now, bcp47)}
    </time>
  );
}
