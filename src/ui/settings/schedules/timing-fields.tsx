/*
 * Renders the inputs that decide when a schedule runs: a frequency choice, followed by either a
 * cron expression or number choices for day, hour and minute. Nothing is stored here. The shown
 * values come from `timing`, and an edit goes to `onChange` as a patch with the one field that
 * changed, which the caller has to merge. Switching the frequency patches `frequency` alone, so
 * the fields that it hides keep their values.
 */
import type { ScheduleSettings } from "../../../shared/settings/schedules.ts";
import { ClockIcon } from "../../base/controls/icons.tsx";
import { TextField } from "../../base/controls/text-field.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { Choice, ChoiceField } from "../lists/choice-field.tsx";
import { Field, FieldGroup, FieldRow } from "../lists/inline-form.tsx";
import { pad2, weekdayName } from "./schedule-texts.ts";
import styles from "./schedules.module.css";

/**
 * `Required` makes the caller fill in all five fields, so the inputs below need no fallback for a
 * missing one.
 */
export type Timing = Required<
  Pick<ScheduleSettings, "frequency" | "minute" | "hour" | "dayOfWeek" | "cronExpr">
>;

const frequencies = ["hourly", "daily", "weekly", "cron"] as const;
const offeredMinutes = [0, 5, 10, 15, 20, 30, 45];
/**
 * Counts from zero: `upTo(7)` gives 0 to 6 and `upTo(24)` gives 0 to 23.
 */
const upTo = (length: number) => Array.from({ length }, (_, index) => index);

export function TimingFields({
  timing,
  onChange,
}: {
  readonly timing: Timing;
  onChange(patch: Partial<Timing>): void;
}) {
  const { t } = useLocale();
  const { frequency } = timing;
  // A stored minute that isn't offered joins the list, so the choice can still show it: 7 gives 0,
  // 5, 7, 10 and so on. The set drops the duplicate when the minute is already there. Without the
  // comparator, `sort` would compare as text and put 10 before 5.
  const minutes = [...new Set([...offeredMinutes, timing.minute])].sort((one, other) => one - other);
  // The choice works with strings, so a number is turned into text for it and back again in
  // `onChange`. `key` both reads the value and names the patched field.
  const numberChoice = (
    key: "dayOfWeek" | "hour" | "minute",
    label: string,
    values: readonly number[],
    labelOf: (value: number) => string,
  ) => (
    <Choice
      label={label}
      align="right"
      value={String(timing[key])}
      options={values.map((value) => ({ value: String(value), label: labelOf(value) }))}
      onChange={(value) => onChange({ [key]: Number(value) })}
    />
  );

  return (
    <FieldRow>
      <ChoiceField
        label={t("settings.schedules.frequencyLabel")}
        icon={<ClockIcon size={14} />}
        value={frequency}
        options={frequencies.map((value) => ({
          value,
          label: t(`settings.schedules.freq.${value}`),
          hint: t(`settings.schedules.freq.${value}Hint`),
        }))}
        onChange={(chosen) => onChange({ frequency: chosen })}
      />
      {frequency === "cron" ? (
        <Field label={t("settings.schedules.cronLabel")}>
          <TextField
            isCode
            dir="ltr"
            spellCheck={false}
            placeholder={t("settings.schedules.cronPlaceholder")}
            value={timing.cronExpr}
            onChange={(event) => onChange({ cronExpr: event.currentTarget.value })}
          />
        </Field>
      ) : (
        <FieldGroup label={t("settings.schedules.timeDetailLabel")}>
          <div className={styles.times}>
            {frequency === "weekly" &&
              numberChoice("dayOfWeek", t("settings.schedules.dayAria"), upTo(7), weekdayName)}
            {frequency !== "hourly" && numberChoice("hour", t("settings.schedules.hourAria"), upTo(24), pad2)}
            {numberChoice(
              "minute",
              t("settings.schedules.minuteAria"),
              minutes,
              (minute) => `:${pad2(minute)}`,
            )}
          </div>
        </FieldGroup>
      )}
    </FieldRow>
  );
}
