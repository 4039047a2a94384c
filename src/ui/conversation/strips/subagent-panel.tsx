/*
 * Lists the sub-agents of a task with their state, use and cost, and lets the person stop a
 * running one or read what it gave back. The panel keeps whether the strip is open and the id of
 * the one row whose output is shown; the rows get this as a flag and report presses. The records
 * themselves come from the prop, and stopping goes out by id through onStop.
 */
import { useState } from "react";
import { formatMoney } from "../../../shared/account/money.ts";
import { formatLocaleNumber, formatTokens } from "../../../shared/texts/numbers.ts";
import type { SubagentRecord } from "../../../shared/threads/thread.ts";
import { Button } from "../../base/controls/button.tsx";
import { LayersIcon, StopIcon } from "../../base/controls/icons.tsx";
import { Dot, Pill } from "../../base/controls/marks.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { usePreferences } from "../../base/state/preferences.ts";
import { Strip, StripHead } from "./strip.tsx";
import styles from "./subagent-panel.module.css";

export interface SubagentPanelProps {
  readonly subagents: readonly SubagentRecord[];
  onStop(subagentId: string): void;
}

/**
 * Maps the status of a sub-agent to the state of its dot. The words cross over: a sub-agent that
 * is "done" gets the dot "on", and the dot "done" is for one that was stopped.
 */
const dots = { running: "running", done: "on", error: "error", stopped: "done" } as const;

/** The task's sub-agents. The parent remounts it for each task. */
export function SubagentPanel({ subagents, onStop }: SubagentPanelProps) {
  const { t } = useLocale();
  const preferences = usePreferences();
  const [isOpen, setIsOpen] = useState(true);
  // A single id, so opening the output of one row closes that of another, and pressing the same
  // row again sets it back to undefined.
  const [shownId, setShownId] = useState<string>();
  if (subagents.length === 0) return null;
  const running = subagents.filter(({ status }) => status === "running").length;
  // Covers every sub-agent, running ones included. A cost that isn't known counts as nothing:
  // 0.02, unknown and 0.03 add up to 0.05.
  const total = subagents.reduce((sum, { costUsd }) => sum + (costUsd ?? 0), 0);
  return (
    <Strip label={t("panel.subagent.regionAria")}>
      <StripHead icon={LayersIcon} isOpen={isOpen} onToggle={() => setIsOpen(!isOpen)}>
        <strong>{t("panel.subagent.heading", { count: subagents.length })}</strong>
        {running > 0 && <Pill tone="warning">{t("panel.subagent.runningBadge", { count: running })}</Pill>}
        <span className={styles.cost}>· {formatMoney(total, preferences)}</span>
      </StripHead>
      {isOpen && (
        <ul className={styles.agents}>
          {subagents.map((subagent) => (
            <SubagentRow
              key={subagent.id}
              subagent={subagent}
              isShown={shownId === subagent.id}
              onToggle={() => setShownId(shownId === subagent.id ? undefined : subagent.id)}
              onStop={() => onStop(subagent.id)}
            />
          ))}
        </ul>
      )}
    </Strip>
  );
}

interface SubagentRowProps {
  readonly subagent: SubagentRecord;
  /** With its output. */
  readonly isShown: boolean;
  /**
   * Called from two places, the task itself and the link beside it, which both open and close the
   * output.
   */
  onToggle(): void;
  onStop(): void;
}

function SubagentRow({ subagent, isShown, onToggle, onStop }: SubagentRowProps) {
  const { t } = useLocale();
  const preferences = usePreferences();
  const { task, status, requests, inputTokens, outputTokens, costUsd, result, error } = subagent;
  // An error goes before a result, and an empty error falls through to the result. When neither
  // has text, the task can't be pressed, there is no link, and aria-expanded is left off because
  // there is nothing to expand.
  const output = error || result;
  return (
    <li>
      <div className={styles.agent}>
        <Dot state={dots[status]} />
        <button
          type="button"
          className={styles.task}
          title={task}
          disabled={!output}
          aria-expanded={output ? isShown : undefined}
          onClick={onToggle}
        >
          <OneLine kind="name">{task}</OneLine>
          <small>
            {t("panel.subagent.itemMeta", {
              status: t(`panel.subagent.status.${status}`),
              requests: t("panel.common.requestCount", {
                count: requests,
                formatted: formatLocaleNumber(requests),
              }),
              tokens: t("panel.common.tokenCount", { formatted: formatTokens(inputTokens + outputTokens) }),
              cost: formatMoney(costUsd, preferences),
            })}
          </small>
        </button>
        {status === "running" && (
          <Button
            isSmall
            look="tinted"
            icon={<StopIcon size={12} />}
            aria-label={t("panel.subagent.stopAria", { task })}
            title={t("panel.subagent.stopTitle")}
            onClick={onStop}
          >
            {t("panel.composer.stop")}
          </Button>
        )}
        {output && (
          <Button look="link" onClick={onToggle}>
            {t(isShown ? "panel.subagent.hide" : "panel.subagent.result")}
          </Button>
        )}
      </div>
      {isShown && output && (
        <pre className={joinClasses("selectable", styles.output, error && styles.error)} dir="auto">
          {output}
        </pre>
      )}
    </li>
  );
}
