/*
 * Renders the result of an AI review as a card, with a warning above it when the reviewed diff was
 * truncated. It keeps no state of its own: dismissing a finding reports its id through
 * `onDismiss`, and the list changes when a new `result` is passed in. Opening a file and asking
 * for a fix go through `host`, the latter with a prompt built from the finding.
 */
import { formatMoney } from "../../../shared/account/money.ts";
import type { ReviewResult } from "../../../shared/projects/code-review.ts";
import { Button } from "../../base/controls/button.tsx";
import { AlertIcon, CheckIcon } from "../../base/controls/icons.tsx";
import { Pill } from "../../base/controls/marks.tsx";
import { Notice } from "../../base/controls/notice.tsx";

import { useLocale } from "../../base/state/locale.tsx";
import { usePreferences } from "../../base/state/preferences.ts";
import details from "../details/details.module.css";
import type { PanelHost } from "../panel.ts";
import { findingLocation, reviewFindingFixPrompt, severityLabel } from "./finding-fix-prompt.ts";
import styles from "./findings.module.css";

/**
 * Indexed by `finding.severity`, so a new severity needs an entry here, or its pill gets an
 * undefined tone. `severityLabel` likewise needs a text for it.
 */
const severityTones = { high: "danger", medium: "warning", low: "neutral" } as const;

interface FindingsProps {
  readonly host: PanelHost;
  readonly result: ReviewResult;
  onDismiss(findingId: string): void;
}

/** What the AI review found. */
export function Findings({ host, result, onDismiss }: FindingsProps) {
  // The same heading text serves as the visible title and as the accessible name of the section.
  const { t } = useLocale();
  const preferences = usePreferences();
  // A `costUsd` of null means that the price is unknown and is worded that way, while a cost of 0
  // is still formatted as money. An empty `findings` shows the "no findings" line inside the card,
  // so the model and cost stay visible. The location link shows the line number, but `openDiff`
  // receives just the file's path.
  const { findings, modelId, costUsd, diffTruncated } = result;
  const heading = t("panel.review.findingsHeading", { count: findings.length });

  return (
    <>
      {diffTruncated && <Notice tone="warning">{t("panel.fixes.review.diffTruncated")}</Notice>}
      <section className={details.card} aria-label={heading}>
        <div className={styles.head}>
          <h3 className={details.heading}>{heading}</h3>
          <span className={details.note}>
            {modelId} · {costUsd === null ? t("panel.fixes.priceUnknown") : formatMoney(costUsd, preferences)}
          </span>
        </div>
        {findings.length === 0 && (
          <div className={styles.title}>
            <CheckIcon size={14} />
            <p className={details.note}>{t("panel.review.noFindings")}</p>
          </div>
        )}
        {findings.map((finding) => (
          <div key={finding.id} className={details.section}>
            <div className={styles.title}>
              <AlertIcon size={14} />
              <strong className={details.fill}>{finding.title}</strong>
              <Pill tone={severityTones[finding.severity]}>{severityLabel(finding.severity)}</Pill>
            </div>
            <Button
              look="link"
              className={styles.location}
              title={t("panel.review.openInDiffTitle")}
              onClick={() => host.openDiff(finding.file)}
            >
              <span className={details.code}>{findingLocation(finding)}</span>
            </Button>
            <p className={details.prose}>{finding.body}</p>
            <div className={details.buttons}>
              <Button isSmall onClick={() => host.askToFix(reviewFindingFixPrompt(finding), finding.file)}>
                {t("panel.review.askAgentToFix")}
              </Button>
              <Button isSmall look="quiet" onClick={() => onDismiss(finding.id)}>
                {t("panel.review.dismiss")}
              </Button>
            </div>
          </div>
        ))}
      </section>
    </>
  );
}
