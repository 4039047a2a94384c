/*
 * Shows one hook run as a single line with icon, outcome, command and duration, and keeps its
 * output folded behind a link button. The success flag of the item picks the icon, the ARIA role
 * and the warning style together, while the open state only decides whether the output stands
 * below the line.
 */
import { hookEventLabel } from "../../../shared/settings/hook-event-label.ts";
import type { HookItem } from "../../../shared/threads/thread-items.ts";
import { Button } from "../../base/controls/button.tsx";
import { AlertIcon, TerminalIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { durationText } from "../duration-text.ts";
import { useRememberedState } from "../remembered-state.ts";
import styles from "./event-lines.module.css";

/** A command of the person's own that ran around a step of the agent. */
export function HookLine({ item }: { readonly item: HookItem }) {
  const { t } = useLocale();
  // The key starts with a word of its own, so a notice or a reasoning block with the same id has a
  // different key.
  const [isOpen, setIsOpen] = useRememberedState(`hook ${item.id}`, false);
  const { ok, timedOut, command, durationMs, output } = item;
  // Success is checked first, so timedOut matters only for a run that did not succeed.
  const outcome = ok ? "hookRan" : timedOut ? "hookTimedOut" : "hookWarning";
  return (
    <div role={ok ? "note" : "status"} className={joinClasses(!ok && styles.warning)}>
      <div className={styles.hook}>
        {ok ? <TerminalIcon size={14} /> : <AlertIcon size={14} />}
        <span className={styles.outcome}>
          {t(`panel.thread.${outcome}`, { event: hookEventLabel(item.event) })}:
        </span>
        <OneLine kind="code" className={styles.command}>
          {command}
        </OneLine>
        <span className={styles.duration}>{durationText(durationMs)}</span>
        {output && (
          <Button look="link" aria-expanded={isOpen} onClick={() => setIsOpen(!isOpen)}>
            {t(isOpen ? "panel.subagent.hide" : "panel.thread.outputLabel")}
          </Button>
        )}
      </div>
      {isOpen && (
        <pre className={joinClasses("selectable", styles.output)} dir="ltr">
          {output}
        </pre>
      )}
    </div>
  );
}
