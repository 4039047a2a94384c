/*
 * Renders the form for a new rule and turns its fields into the request that creates it. The field
 * values live in the parent's form object and therefore outlast this component. Saving goes
 * through form.submit, and after a success the form closes, its texts are emptied and the parent
 * reloads. The chosen mode decides whether the patterns or a description can be entered.
 */
import type { NewRule, RuleMode } from "../../../shared/settings/rules.ts";
import { splitGlobs } from "../../../shared/settings/split-globs.ts";
import { ChecklistIcon } from "../../base/controls/icons.tsx";
import { TextArea } from "../../base/controls/text-area.tsx";
import { TextField } from "../../base/controls/text-field.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { ChoiceField } from "../lists/choice-field.tsx";
import { Field, FieldRow, InlineForm } from "../lists/inline-form.tsx";
import type { Form } from "../lists/use-form.ts";
import { useSettings } from "../settings-context.ts";
import { ruleModeOptions } from "./rule-mode-options.ts";

interface RuleFields {
  readonly scope: NewRule["scope"];
  readonly name: string;
  readonly mode: RuleMode;
  readonly description: string;
  /**
   * The patterns as one typed text, split into a list only when the rule is created.
   */
  readonly globsText: string;
  readonly body: string;
}

/**
 * The sample pattern is a real value and not a placeholder, so it is sent if the user picks the
 * "glob" mode and leaves it as it is.
 */
export const newRuleFields: RuleFields = {
  scope: "global",
  name: "",
  mode: "always",
  description: "",
  globsText: "src/**/*.tsx",
  body: "",
};

export interface RuleFormProps {
  readonly form: Form<RuleFields>;
  /** Absent while no project can take a rule. */
  readonly projectPath: string | undefined;
  /**
   * Awaited before the success toast, which therefore waits for the parent's refresh.
   */
  onCreated(): Promise<void>;
  /**
   * Called when the user closes the form and also after a rule has been created.
   */
  onClose(): void;
}

export function RuleForm({ form, projectPath, onCreated, onClose }: RuleFormProps) {
  const { t } = useLocale();
  const { toast } = useSettings();
  const { fields, change, bind } = form;
  const { scope, mode } = fields;

  const create = async () => {
    // The request takes a list of patterns, so the text is kept out of what is spread into it.
    const { globsText, ...rule } = fields;
    const answer = await window.orvane.rulesCreate({
      ...rule,
      projectPath: scope === "project" ? projectPath : undefined,
      globs: mode === "glob" ? splitGlobs(globsText) : [],
    });
    // A refusal leaves before the form closes and the texts are emptied, so the entries remain for
    // another try.
    if (!answer.ok) throw new Error(answer.error);
    onClose();
    // The form object survives the closing, so the texts have to be emptied here or the next
    // opening would show them again. The mode and the patterns stay as they were.
    change({ name: "", description: "", body: "" });
    await onCreated();
    toast("ok", t("settings.rules.createdToast"));
  };

  return (
    <InlineForm
      {...form.status}
      heading={t("settings.rules.newRuleHeading")}
      closeLabel={t("settings.hooks.closeFormAria")}
      cancelLabel={t("settings.rules.cancel")}
      saveLabel={t("settings.rules.createBtn")}
      savingLabel={t("settings.rules.creating")}
      onSave={() => void form.submit(create)}
      onClose={onClose}
    >
      <Field label={t("settings.rules.ruleNameField")}>
        <TextField
          maxLength={64}
          spellCheck={false}
          placeholder={t("settings.rules.ruleNamePlaceholder")}
          {...bind("name")}
        />
      </Field>
      <FieldRow>
        <ChoiceField
          label={t("settings.rules.scopeField")}
          value={scope}
          options={[
            {
              value: "project",
              label: t("settings.rules.createScopeProject"),
              hint: t("settings.rules.createScopeProjectHint"),
              disabled: !projectPath,
            },
            {
              value: "global",
              label: t("settings.rules.createScopeGlobal"),
              hint: t("settings.rules.createScopeGlobalHint"),
            },
          ]}
          onChange={(chosen) => change({ scope: chosen })}
        />
        <ChoiceField
          label={t("settings.rules.applyModeField")}
          icon={<ChecklistIcon size={14} />}
          align="right"
          value={mode}
          options={ruleModeOptions()}
          onChange={(chosen) => change({ mode: chosen })}
        />
      </FieldRow>
      {mode === "glob" ? (
        <Field label={t("settings.rules.globsField")}>
          <TextField
            isCode
            spellCheck={false}
            placeholder={t("settings.rules.globsPlaceholder")}
            {...bind("globsText")}
          />
        </Field>
      ) : (
        <Field
          label={t(
            mode === "agent_requested"
              ? "settings.rules.shortDescRequired"
              : "settings.rules.shortDescOptional",
          )}
        >
          <TextField placeholder={t("settings.rules.shortDescPlaceholder")} {...bind("description")} />
        </Field>
      )}
      <Field label={t("settings.rules.bodyField")}>
        <TextArea rows={4} placeholder={t("settings.rules.bodyPlaceholder")} {...bind("body")} />
      </Field>
    </InlineForm>
  );
}
