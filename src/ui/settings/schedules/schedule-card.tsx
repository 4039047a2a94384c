/*
 * Shows one schedule as a card with its timing, next and last run, history and controls.
 * Switching, starting and removing are sent as requests, and the card draws its content from the
 * schedule that the parent passes in, not from a copy. Folding and editing are left to the parent.
 * The only state kept here is whether a start request is under way.
 */
import { useState } from "react";
import { flushSync } from "react-dom";
import { formatMoney } from "../../../shared/account/money.ts";
import type { ScheduleEntry, ScheduleRun } from "../../../shared/settings/schedules.ts";
import { Button } from "../../base/controls/button.tsx";
import { ExternalLinkIcon, PlayIcon } from "../../base/controls/icons.tsx";
import { Dot, Tag } from "../../base/controls/marks.tsx";
import { rememberFocus } from "../../base/controls/return-focus.ts";
import { Switch } from "../../base/controls/switch.tsx";
import { modeText } from "../../base/format/mode-options.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { Card, CardDetail, EditButton, RemoveButton } from "../lists/card-list.tsx";
import { FoldButton, SubList, SubRow } from "../lists/card-parts.tsx";
import { ButtonRow } from "../lists/list-page.tsx";
import { ActionButton } from "../rows/action-button.tsx";
import { useSetting, useSettings } from "../settings-context.ts";
import { describeSchedule, formatScheduleTime, outcomeLabel } from "./schedule-texts.ts";
import styles from "./schedules.module.css";

export interface ScheduleCardProps {
  readonly schedule: ScheduleEntry;
  readonly isUnfolded: boolean;
  /**
   * Called to open the history as well as to close it; the parent works out which.
   */
  onFold(): void;
  onEdit(): void;
}

/**
 * Amounts are passed around in US dollars, and the currency and rate from the settings are applied
 * only at display. The card, its facts and the history rows share this hook, so they show money
 * alike.
 */
function useMoney(): (amountUsd: number) => string {
  const currency = useSetting("currency");
  const usdRate = useSetting("usdRate");
  return (amountUsd) => formatMoney(amountUsd, { currency, usdRate });
}

export function ScheduleCard({ schedule, isUnfolded, onFold, onEdit }: ScheduleCardProps) {
  const { t } = useLocale();
  const { take, toast } = useSettings();
  const money = useMoney();
  // A budget of null means that there is no limit and gets no badge. The test is against null, so
  // a budget of 0 still shows as an amount.
  const { id, name, enabled, budgetUsd, history } = schedule;
  // Names both the button and the list that it unfolds.
  const historyLabel = t("settings.schedules.historyBtn", { count: history.length });

  const remove = async () => {
    // The push that removes this card arrives before the reply.
    const restoreFocus = rememberFocus();
    // The focus was recorded before this wait because the pressed button goes away together with
    // its card.
    const settings = await window.orvane.schedulesRemove(id);
    // React could otherwise put the rendering off until after restoreFocus, which would then run
    // while the old list is still on the page.
    flushSync(() => take(settings));
    restoreFocus();
    toast("ok", t("settings.schedules.removedToast", { name }));
  };

  return (
    <Card
      icon={<Dot state={enabled ? "on" : "off"} />}
      title={name}
      isDimmed={!enabled}
      badges={
        <>
          <Tag>{describeSchedule(schedule)}</Tag>
          <Tag>{modeText(schedule.mode, "label")}</Tag>
          {budgetUsd !== null && (
            <Tag>{t("settings.schedules.budgetBadge", { amount: money(budgetUsd) })}</Tag>
          )}
        </>
      }
      details={<ScheduleFacts schedule={schedule} />}
      actions={
        <>
          <EditButton
            label={t("settings.schedules.editAria", { name })}
            hint={t("settings.schedules.editTitle")}
            onClick={onEdit}
          />
          <RemoveButton
            label={t("settings.schedules.removeAria", { name })}
            hint={t("settings.schedules.removeTitle")}
            onClick={remove}
          />
          <Switch
            label={t("settings.schedules.enabledAria", { name })}
            checked={enabled}
            onChange={(isOn) => void window.orvane.schedulesToggle({ id, enabled: isOn })}
          />
        </>
      }
    >
      <div className={styles.runButtons}>
        <ButtonRow>
          <RunNowButton schedule={schedule} />
          <FoldButton isOpen={isUnfolded} onClick={onFold}>
            {historyLabel}
          </FoldButton>
        </ButtonRow>
      </div>
      {isUnfolded && (
        <SubList label={historyLabel}>
          {history.length === 0 && <SubRow>{t("settings.schedules.noHistory")}</SubRow>}
          {history.map((run) => (
            <RunRow key={run.id} run={run} />
          ))}
        </SubList>
      )}
    </Card>
  );
}

function ScheduleFacts({ schedule }: { readonly schedule: ScheduleEntry }) {
  const { t } = useLocale();
  const money = useMoney();
  const { projectPath, target, enabled, nextRunAt } = schedule;
  // A schedule can refer to a project that is not in the settings; the card then shows the path in
  // place of the name.
  const project = useSetting("projects").find(({ path }) => path === projectPath);
  // The first entry counts as the latest run, so the history has to come with the newest first. An
  // empty history gives undefined, and the line about the last run is left out.
  const [last] = schedule.history;
  // A disabled schedule shows the text for that state even if nextRunAt holds a time. The cost is
  // tested by its type and not by its truth, so a run that cost 0 still shows an amount.
  return (
    <>
      <CardDetail>
        {t("settings.schedules.cardProjectLabel")}{" "}
        <b className={styles.fact}>{project?.name ?? projectPath}</b>
        {` · ${t("settings.schedules.cardTargetLabel")} `}
        {t(
          target === "dedicated_thread"
            ? "settings.schedules.cardTargetDedicated"
            : "settings.schedules.cardTargetNew",
        )}
        {` · ${t("settings.schedules.cardNextRunLabel")} `}
        <b className={styles.fact}>
          {enabled ? formatScheduleTime(nextRunAt) : t("settings.schedules.disabled")}
        </b>
      </CardDetail>
      {last && (
        <CardDetail>
          {t("settings.schedules.lastRunPrefix", { time: formatScheduleTime(last.startedAt) })}{" "}
          <b className={styles.fact}>{outcomeLabel(last.outcome)}</b>
          {typeof last.costUsd === "number" && ` · ${money(last.costUsd)}`}
          {last.note && ` — ${last.note}`}
        </CardDetail>
      )}
    </>
  );
}

function RunNowButton({ schedule: { id, name } }: { readonly schedule: ScheduleEntry }) {
  const { t } = useLocale();
  const { toast } = useSettings();
  // Each card has its own flag, so starting one schedule leaves the button texts of the others
  // alone.
  const [isStarting, setIsStarting] = useState(false);
  const run = async () => {
    setIsStarting(true);
    // The flag is reset when the request fails as well, or the button would go on reading as
    // running. finally passes the rejection on, so no toast below is reached in that case.
    const answer = await window.orvane.schedulesRunNow(id).finally(() => setIsStarting(false));
    // An answer can be ok although nothing was started, for which skippedReason gives the cause.
    // It has to be tested before the success toast, or a skipped run would be reported as started.
    if (!answer.ok) toast("error", answer.error);
    else if (answer.skippedReason) toast("warn", answer.skippedReason);
    else toast("ok", t("settings.schedules.startedToast", { name }));
  };
  return (
    <ActionButton icon={<PlayIcon size={13} />} title={t("settings.schedules.runNow")} action={run}>
      {t(isStarting ? "settings.schedules.running" : "settings.schedules.runNow")}
    </ActionButton>
  );
}

function RunRow({ run: { startedAt, outcome, costUsd, note, threadId } }: { readonly run: ScheduleRun }) {
  const { t } = useLocale();
  const { openThread } = useSettings();
  const money = useMoney();
  // The button depends on threadId, so a run without a thread shows just its time, outcome, cost
  // and note.
  return (
    <SubRow
      action={
        threadId && (
          <Button
            isSmall
            look="quiet"
            icon={<ExternalLinkIcon size={13} />}
            onClick={() => openThread(threadId)}
          >
            {t("settings.schedules.openTask")}
          </Button>
        )
      }
    >
      <strong>{formatScheduleTime(startedAt)}</strong> · {outcomeLabel(outcome)}
      {typeof costUsd === "number" && ` · ${money(costUsd)}`}
      {note && <CardDetail>{note}</CardDetail>}
    </SubRow>
  );
}
