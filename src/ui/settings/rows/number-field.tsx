/*
 * Edits one numeric preference as text, kept in the shared settings drafts until it is committed.
 * Each change replaces the draft and clears its error. Committing either stores an error in the
 * draft or drops the draft and saves the number. Without a draft the field shows the stored value.
 */
import { useId } from "react";
import type { PreferenceKey } from "../../../shared/settings/preferences.ts";
import { TextField } from "../../base/controls/text-field.tsx";
import { readNumber } from "../read-field.ts";
import { useEdits, useSetting, useSettings } from "../settings-context.ts";
import { FieldNote } from "./field-note.tsx";
import styles from "./rows.module.css";
import { useIsLocked } from "./setting-label.tsx";

export interface NumberFieldProps {
  readonly setting: PreferenceKey;
  readonly label: string;
  /** Shown after the field. */
  readonly unit?: string | undefined;
  /** An empty field is a value too. */
  readonly isNullable?: boolean | undefined;
  readonly placeholder?: string | undefined;
}

/** Saves on blur and on Enter. An invalid number stays in the field, with an error. */
export function NumberField({ setting, label, unit, isNullable, placeholder }: NumberFieldProps) {
  const noteId = useId();
  const { save, setDraft } = useSettings();
  const value = useSetting(setting);
  const draft = useEdits(({ drafts }) => drafts[setting]);
  const isLocked = useIsLocked(setting);
  const text = draft?.text ?? String(value ?? "");

  const commit = () => {
    // After a valid Enter the draft is gone, so the blur that follows does not save a second time.
    if (!draft) return;
    const isEmpty = text.trim() === "";
    // An emptied field means null where that is allowed. Otherwise it stands for the current
    // value: clearing a stored 5 brings the 5 back and saves nothing.
    const reading = isEmpty ? { value: isNullable ? null : value } : readNumber(setting, text);
    if ("error" in reading) return setDraft(setting, { text, error: reading.error });
    // Lets the field show the stored value again, so "5.0" typed over 5 ends as "5".
    setDraft(setting, undefined);
    if (reading.value !== value) void save(setting, { [setting]: reading.value });
  };

  return (
    <div className={styles.numberField}>
      <div className={styles.withUnit}>
        <TextField
          inputMode="decimal"
          autoComplete="off"
          aria-label={label}
          aria-invalid={Boolean(draft?.error)}
          aria-describedby={draft?.error ? noteId : undefined}
          placeholder={placeholder}
          disabled={isLocked}
          value={text}
          onChange={(event) => setDraft(setting, { text: event.currentTarget.value, error: "" })}
          onBlur={commit}
          onKeyDown={(event) => {
            if (event.key !== "Enter") return;
            // Keeps Enter from submitting a surrounding form.
            event.preventDefault();
            commit();
          }}
        />
        {unit && <span className={styles.unit}>{unit}</span>}
      </div>
      <FieldNote id={noteId} error={draft?.error ?? ""} />
    </div>
  );
}
