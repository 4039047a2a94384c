/*
 * Lets a person type an amount and hands it on only once it could be read. The typed text is a
 * draft that lives here, while the amount itself belongs to the caller and comes back through
 * `valueUsd`, which then overwrites the draft. Enter and the button take the same path:
 * `readBudget` gives either an error, shown below the field, or an amount for `onApply`.
 */
import { useId, useState } from "react";
import { currencySymbol, toDisplayAmount } from "../../../shared/account/money.ts";
import { joinClasses } from "../join-classes.ts";
import { useLocale } from "../state/locale.tsx";
import { usePreferences } from "../state/preferences.ts";
import styles from "./budget-input.module.css";
import { Button } from "./button.tsx";
import { readBudget } from "./read-budget.ts";
import { TextField } from "./text-field.tsx";

export interface BudgetInputProps {
  readonly valueUsd: number | null;
  onApply(amountUsd: number): void;
  /** For a menu. */
  readonly isCompact?: boolean;
}

/** An amount of the person's own choice, in the currency that they see. */
export function BudgetInput({ valueUsd, onApply, isCompact }: BudgetInputProps) {
  const { t } = useLocale();
  const preferences = usePreferences();
  const errorId = useId();
  // Compared below as displayed text, so a preference that changes how the amount is shown refills
  // the field too, and an amount that looks the same leaves the draft alone.
  const stored = valueUsd === null ? "" : toDisplayAmount(valueUsd, preferences);
  const [shown, setShown] = useState(stored);
  const [text, setText] = useState(stored);
  const [error, setError] = useState("");
  // The field follows a new amount without being remounted, which would drop its focus.
  if (stored !== shown) {
    // React renders again at once after a state change during rendering. Recording `stored` here
    // makes the next comparison equal and so ends the repetition.
    setShown(stored);
    setText(stored);
    setError("");
  }

  const apply = () => {
    const read = readBudget(text, preferences);
    if ("error" in read) return setError(read.error);
    setError("");
    onApply(read.amountUsd);
  };

  return (
    <div className={joinClasses(styles.budget, isCompact && styles.compact)}>
      <div className={styles.row}>
        <span className={styles.symbol}>{currencySymbol(preferences)}</span>
        <TextField
          value={text}
          inputMode="decimal"
          placeholder={t("panel.budget.placeholder")}
          aria-label={t("panel.budget.ariaLabel")}
          aria-invalid={error !== ""}
          aria-describedby={error ? errorId : undefined}
          onChange={(event) => {
            setText(event.currentTarget.value);
            setError("");
          }}
          onKeyDown={(event) => {
            // Escape passes on to whatever surrounds the field. Other keys stop here, so that a
            // menu around it does not take typed characters as its own keys.
            if (event.key === "Escape") return;
            event.stopPropagation();
            if (event.key !== "Enter") return;
            event.preventDefault();
            apply();
          }}
        />
        <Button isSmall={isCompact} onClick={apply}>
          {t("panel.budget.apply")}
        </Button>
      </div>
      {error && (
        <p id={errorId} role="alert" className={styles.error}>
          {error}
        </p>
      )}
    </div>
  );
}
