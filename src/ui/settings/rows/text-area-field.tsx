/*
 * Edits a long text or a list as plain text, kept in the shared settings drafts until the field
 * loses focus. A list is joined with one entry per line, after display has reworded it if given.
 * On blur the text is parsed, and either an error goes into the draft beside the text, or the
 * draft is dropped and a changed value is saved.
 */
import { useId } from "react";
import { type PreferenceKey, preferenceSchema } from "../../../shared/settings/preferences.ts";
import { TextArea } from "../../base/controls/text-area.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { isSame } from "../preference-edits.ts";
import { readText } from "../read-field.ts";
import { useEdits, useSetting, useSettings } from "../settings-context.ts";
import { FieldNote } from "./field-note.tsx";

export interface TextAreaFieldProps {
  readonly setting: PreferenceKey;
  readonly label: string;
  readonly rows?: number | undefined;
  readonly placeholder?: string | undefined;
  /** For commands, patterns and the like. */
  readonly isCode?: boolean | undefined;
  /** For a list whose entries are shown in other words than they are stored in. */
  readonly display?: ((stored: readonly string[]) => readonly string[]) | undefined;
}

/** For long texts, and for lists with one entry per line. Saves on blur. */
export function TextAreaField({
  setting,
  label,
  rows = 4,
  placeholder,
  isCode,
  display,
}: TextAreaFieldProps) {
  const { t } = useLocale();
  const noteId = useId();
  const { save, setDraft } = useSettings();
  const stored = useSetting(setting);
  // The reworded list also serves as the baseline for the comparison in commit, because it is what
  // the person saw and edited.
  const value = display && Array.isArray(stored) ? display(stored) : stored;
  const draft = useEdits(({ drafts }) => drafts[setting]);
  const text = draft?.text ?? (Array.isArray(value) ? value.join("\n") : String(value ?? ""));
  const spec = preferenceSchema[setting];

  const commit = () => {
    // Without a draft nothing was typed, so merely passing through the field saves nothing.
    if (!draft) return;
    const reading = readText(setting, text);
    if ("error" in reading) return setDraft(setting, { text, error: reading.error });
    setDraft(setting, undefined);
    // Parsing a list gives a new array each time, so a check by reference would see a change on
    // every commit. A blank line added to a list is dropped by the parser and causes no save.
    if (!isSame(reading.value, value)) void save(setting, { [setting]: reading.value });
  };

  const hint = () => {
    if (spec.kind === "list") return t("settings.controls.onePerLine");
    // Counts the typed text, not the stored one, so it can pass the limit, as in "6001 / 6000",
    // before blur reports the error.
    return spec.kind === "text" && <span dir="ltr">{`${text.length} / ${spec.max}`}</span>;
  };

  return (
    <div>
      <TextArea
        isCode={isCode}
        rows={rows}
        spellCheck={false}
        aria-label={label}
        aria-invalid={Boolean(draft?.error)}
        aria-describedby={noteId}
        placeholder={placeholder}
        value={text}
        onChange={(event) => setDraft(setting, { text: event.currentTarget.value, error: "" })}
        onBlur={commit}
      />
      <FieldNote id={noteId} error={draft?.error ?? ""} hint={hint()} />
    </div>
  );
}
