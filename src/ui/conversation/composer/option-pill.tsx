/*
 * Shows an option as a small pill with a button that calls onOff. It has no state, so it stays
 * until the parent stops drawing it.
 */
import type { ReactNode } from "react";
import { CloseIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./option-pill.module.css";

export interface OptionPillProps {
  readonly icon: ReactNode;
  readonly text: string;
  readonly hint: string;
  /**
   * The accessible name of the button, whose tooltip is just the general text for closing.
   */
  readonly offLabel: string;
  onOff(): void;
}

/** An option of the plus menu that is on, with the way to turn it off. */
export function OptionPill({ icon, text, hint, offLabel, onOff }: OptionPillProps) {
  const { t } = useLocale();
  return (
    <span className={styles.pill} title={hint}>
      {icon}
      <OneLine kind="name">{text}</OneLine>
      <button type="button" aria-label={offLabel} title={t("panel.composer.close")} onClick={onOff}>
        <CloseIcon size={11} />
      </button>
    </span>
  );
}
