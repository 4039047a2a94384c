/*
 * Draws a controlled on/off button: a press only reports the opposite of `checked`, and the state
 * shown changes once the owner passes the new value.
 */
import styles from "./switch.module.css";

export interface SwitchProps {
  readonly checked: boolean;
  onChange(isOn: boolean): void;
  /** Its name for a screen reader. */
  readonly label: string;
  readonly disabled?: boolean;
}

export function Switch({ checked, onChange, label, disabled }: SwitchProps) {
  return (
    <button
      type="button"
      role="switch"
      aria-checked={checked}
      aria-label={label}
      disabled={disabled}
      className={styles.switch}
      onClick={() => onChange(!checked)}
    />
  );
}
