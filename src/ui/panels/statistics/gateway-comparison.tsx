/*
 * Fetches the gateway's usage for today and for this month and shows it in a table next to the
 * figures computed from the threads. A request text identifies each fetch, and the answer is
 * stored together with the text it belongs to. An answer is shown only while its text equals the
 * current one, so a new request brings back the loading state without resetting anything. Our own
 * figures are computed from `threads` and `now` and don't wait for a new fetch.
 */
import { useEffect, useState } from "react";
import type { Orvane } from "../../../bridge/orvane.ts";
import { rangeStart } from "../../../shared/threads/period-statistics.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";
import { Button } from "../../base/controls/button.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { Note, Section } from "./building-blocks.tsx";
import { sumTotals, threadRows } from "./range-figures.ts";
import styles from "./statistics-dialog.module.css";
import { formatCost, formatUsage } from "./statistics-metrics.ts";

type Answer = Awaited<ReturnType<Orvane["gatewayUsage"]>>;

const hourMs = 3_600_000;
/**
 * The order matters: the starts are sent to the gateway in this order, and the table reads the
 * usage by the same index.
 */
const periods = [
  { range: "today", label: "panel.stats.today" },
  { range: "month", label: "panel.stats.thisMonth" },
] as const;

interface GatewayComparisonProps {
  readonly orvane: Orvane;
  readonly threads: readonly ThreadSummary[];
  readonly now: number;
}

/** Our estimates beside what the gateway has billed. It is asked again each full hour. */
export function GatewayComparison({ orvane, threads, now }: GatewayComparisonProps) {
  const { t } = useLocale();
  const [refreshes, setRefreshes] = useState(0);
  const [received, setReceived] = useState<{ readonly request: string; readonly answer: Answer }>();
  // Changes when a new hour begins or the refresh button is pressed, and each change makes the
  // effect run again. Between these, a new `now` leaves the text as it is.
  const request = `${Math.floor(now / hourMs)} ${refreshes}`;
  useEffect(() => {
    // The cleanup clears this flag, so an answer that arrives after a newer request or after
    // unmounting is dropped instead of replacing the newer state.
    let isWanted = true;
    // Reading the clock here keeps `now` out of the dependencies. With it there, every tick of
    // `now` would ask the gateway again.
    void orvane
      .gatewayUsage(periods.map(({ range }) => rangeStart(range, Date.now())))
      .then((answer) => isWanted && setReceived({ request, answer }));
    return () => {
      isWanted = false;
    };
  }, [orvane, request]);
  const answer = received?.request === request ? received.answer : undefined;
  // `aria-disabled` leaves the button focusable and clickable while loading, so the handler itself
  // has to check for an answer before it starts another request.
  const refresh = (
    <Button isSmall look="link" aria-disabled={!answer} onClick={() => answer && setRefreshes(refreshes + 1)}>
      {t(answer ? "panel.common.refresh" : "panel.stats.loadingEllipsis")}
    </Button>
  );
  return (
    <Section title={t("panel.stats.compareWithGateway")} control={refresh}>
      <Comparison answer={answer} threads={threads} now={now} />
    </Section>
  );
}

function Comparison(props: Omit<GatewayComparisonProps, "orvane"> & { readonly answer: Answer | undefined }) {
  const { answer, threads, now } = props;
  const { t } = useLocale();
  // The order of the checks follows the answer: none yet, then a failed one with its error, then a
  // successful one without usage, which means the gateway doesn't support it.
  if (!answer) {
    return (
      <Note>
        <Spinner size={11} /> {t("panel.stats.readingGatewayUsage")}
      </Note>
    );
  }
  if (!answer.ok) return <Notice tone="error">{answer.error}</Notice>;
  const { usage } = answer;
  if (!usage) return <Note>{t("panel.stats.gatewayUsageNotSupported")}</Note>;
  return (
    <>
      <table className={styles.comparison}>
        <thead>
          <tr>
            <td />
            <th scope="col">{t("panel.stats.orvaneEstimateCol")}</th>
            <th scope="col">{t("panel.stats.gatewayUsageCol")}</th>
          </tr>
        </thead>
        <tbody>
          {periods.map(({ range, label }, index) => {
            const ours = sumTotals(threadRows(threads, range, now));
            // A period that is absent from the usage is shown as zeros. The gateway gives a single
            // token count, so it is passed below as input with an output of 0.
            const { costUsd = 0, requests = 0, tokens = 0 } = usage[index] ?? {};
            return (
              <tr key={range}>
                <th scope="row">{t(label)}</th>
                <td>
                  {formatCost(ours.costUsd)}
                  <small>{formatUsage(ours.requests, ours.inputTokens, ours.outputTokens)}</small>
                </td>
                <td>
                  {formatCost(costUsd)}
                  <small>{formatUsage(requests, tokens, 0)}</small>
                </td>
              </tr>
            );
          })}
        </tbody>
      </table>
      <Note>{t("panel.stats.gatewayCompareNote")}</Note>
    </>
  );
}
