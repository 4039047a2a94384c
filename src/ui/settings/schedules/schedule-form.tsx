/*
 * Renders the form that creates or edits a schedule and converts its fields into the input that is
 * saved. The starting values come from the given schedule or from a set of defaults, and the form
 * adds the budget as a text of its own. Saving turns that text into a number or null and takes the
 * enabled state from the current settings instead of the fields. A success closes the form and
 * then shows a toast.
 */
import {
  maxSchedulePrompt,
  type ScheduleEntry,
  type ScheduleInput,
} from "../../../shared/settings/schedules.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { SparkIcon } from "../../base/controls/icons.tsx";
import { TextArea } from "../../base/controls/text-area.tsx";
import { TextField } from "../../base/controls/text-field.tsx";
import { modeOptions, modeText } from "../../base/format/mode-options.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { ChoiceField } from "../lists/choice-field.tsx";
import { Field, FieldRow, InlineForm } from "../lists/inline-form.tsx";
import { useForm } from "../lists/use-form.ts";
import { modelChoices } from "../new-tasks/model-options.ts";
import { useSetting, useSettings } from "../settings-context.ts";
import { TimingFields } from "./timing-fields.tsx";

/**
 * The choice field works with text values while the default model is stored as null. This value
 * stands for null in the list and is turned back in onChange, so it must not equal the id of a
 * model.
 */
const defaultModelChoice = "__default";

/**
 * A new schedule starts as daily at 09:00 in "plan" mode. Day 1 is Monday and matters once the
 * frequency is weekly. The budget that the form shows and saves comes from budgetText, not from
 * budgetUsd here.
 */
const newSchedule = (projectPath = ""): ScheduleInput => ({
  name: "",
  projectPath,
  prompt: "",
  modelId: null,
  frequency: "daily",
  hour: 9,
  minute: 0,
  dayOfWeek: 1,
  target: "new_thread",
  mode: "plan",
  budgetUsd: 0.5,
  missedPolicy: "run_once",
  enabled: true,
});

/**
 * flatMap filters and maps in one pass: an empty array drops a mode, and an array of one keeps it.
 */
const modeChoices = () =>
  modeOptions.flatMap(({ value }) => {
    // Schedules do not offer the "full" mode.
    if (value === "full") return [];
    const hint = value === "ask" ? translate("settings.schedules.askModeHint") : modeText(value, "hint");
    return [{ value, label: modeText(value, "label"), hint }];
  });

/**
 * The key yields two texts: "missed.skip" reads "settings.schedules.missed.skip" and the same with
 * "Hint" at the end, so both must exist. The type parameter keeps the literal type of the value,
 * which lets onChange pass it on as a field value without a cast.
 */
const hinted = <Value extends string>(
  value: Value,
  key: "target.newThread" | "target.dedicatedThread" | "missed.runOnce" | "missed.skip",
) => ({
  value,
  label: translate(`settings.schedules.${key}`),
  hint: translate(`settings.schedules.${key}Hint`),
});

export function ScheduleForm({
  schedule,
  onClose,
}: {
  /**
   * Undefined stands for a new schedule.
   */
  readonly schedule: ScheduleEntry | undefined;
  onClose(): void;
}) {
  const { t } = useLocale();
  const { models, toast } = useSettings();
  const projects = useSetting("projects");
  const defaultModel = useSetting("defaultModel");
  // Its switch may be used while the form is open.
  const enabled = useSetting("schedules").find(({ id }) => id === schedule?.id)?.enabled ?? true;
  // Without a project the path is undefined here, which the default parameter turns into an empty
  // text.
  const initial: ScheduleInput = schedule ?? newSchedule(projects[0]?.path);
  // The cron field is filled even for schedules that do not use it, so that switching to cron
  // starts from a working example, 09:00 from Monday to Friday. A saved budget of null becomes an
  // empty text, while 0 becomes "0".
  const form = useForm({
    ...initial,
    cronExpr: initial.cronExpr ?? "0 9 * * 1-5",
    budgetText: schedule ? String(schedule.budgetUsd ?? "") : "0.50",
  });
  const { fields, change, bind } = form;

  const save = async () => {
    // budgetText exists only in the form and is left out of the input. An edited schedule keeps
    // its id there, because the starting values spread the whole entry.
    const { budgetText, ...input } = fields;
    // A decimal comma is accepted: "1,5" becomes 1.5. The empty text is tested before the
    // conversion because Number("") is 0, which would turn "no limit" into a budget of zero.
    const budget = budgetText.trim().replace(",", ".");
    // Text that is not a number is sent as a value that the main process refuses, never as "no limit".
    const answer = await window.orvane.schedulesSave({
      ...input,
      budgetUsd: budget === "" ? null : Number(budget),
      enabled,
    });
    // Throwing before onClose keeps the form open with its entries.
    if (!answer.ok) throw new Error(answer.error);
    onClose();
    toast("ok", t("settings.schedules.savedToast"));
  };

  return (
    <InlineForm
      {...form.status}
      heading={t(schedule ? "settings.schedules.editHeading" : "settings.schedules.newBtn")}
      closeLabel={t("settings.hooks.closeFormAria")}
      cancelLabel={t("settings.schedules.cancel")}
      saveLabel={t("settings.schedules.save")}
      savingLabel={t("settings.schedules.saving")}
      onSave={() => void form.submit(save)}
      onClose={onClose}
    >
      <FieldRow>
        <Field label={t("settings.schedules.taskNameLabel")}>
          <TextField
            maxLength={80}
            placeholder={t("settings.schedules.taskNamePlaceholder")}
            {...bind("name")}
          />
        </Field>
        <ChoiceField
          label={t("settings.schedules.projectLabel")}
          align="right"
          value={fields.projectPath}
          options={projects.map(({ path, name }) => ({ value: path, label: name, hint: path }))}
          onChange={(projectPath) => change({ projectPath })}
        />
      </FieldRow>
      <Field label={t("settings.schedules.promptLabel")}>
        <TextArea
          rows={3}
          maxLength={maxSchedulePrompt}
          placeholder={t("settings.schedules.promptPlaceholder")}
          {...bind("prompt")}
        />
      </Field>
      <TimingFields timing={fields} onChange={change} />
      <FieldRow>
        <ChoiceField
          searchable
          label={t("settings.schedules.modelLabel")}
          icon={<SparkIcon size={14} />}
          value={fields.modelId ?? defaultModelChoice}
          options={[
            {
              value: defaultModelChoice,
              label: t("settings.schedules.defaultModel"),
              hint: defaultModel || t("settings.schedules.firstModelHint"),
            },
            ...modelChoices(models, fields.modelId),
          ]}
          onChange={(value) => change({ modelId: value === defaultModelChoice ? null : value })}
        />
        <ChoiceField
          heading={t("settings.schedules.permissionModeLabel")}
          label={t("settings.schedules.permissionModeAria")}
          align="right"
          value={fields.mode}
          options={modeChoices()}
          onChange={(mode) => change({ mode })}
        />
      </FieldRow>
      <FieldRow>
        <ChoiceField
          label={t("settings.schedules.targetLabel")}
          value={fields.target}
          options={[
            hinted("new_thread", "target.newThread"),
            hinted("dedicated_thread", "target.dedicatedThread"),
          ]}
          onChange={(target) => change({ target })}
        />
        <ChoiceField
          label={t("settings.schedules.missedPolicyLabel")}
          align="right"
          value={fields.missedPolicy}
          options={[hinted("run_once", "missed.runOnce"), hinted("skip", "missed.skip")]}
          onChange={(missedPolicy) => change({ missedPolicy })}
        />
      </FieldRow>
      <Field label={t("settings.schedules.budgetLabel")}>
        <TextField
          inputMode="decimal"
          placeholder={t("settings.schedules.budgetPlaceholder")}
          {...bind("budgetText")}
        />
      </Field>
    </InlineForm>
  );
}
