/*
 * The form for adding or editing one hook. `useForm` holds the fields as a copy of the given hook,
 * so typing leaves the saved settings alone until `save` sends the result to the main application,
 * passes the returned settings to `take` and closes the form. An `id` on the hook selects the
 * texts for editing; without one the form is for a new hook.
 */
import { hookEventLabel } from "../../../shared/settings/hook-event-label.ts";
import { type HookInput, hookEvents, hookTimeoutRange } from "../../../shared/settings/hooks.ts";
import { TextField } from "../../base/controls/text-field.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { CodeBlock } from "../lists/card-parts.tsx";
import { ChoiceField } from "../lists/choice-field.tsx";
import { Field, FieldGroup, FieldRow, InlineForm } from "../lists/inline-form.tsx";
import { useForm } from "../lists/use-form.ts";
import { useSetting, useSettings } from "../settings-context.ts";

export function HookForm({ hook, onClose }: { readonly hook: HookInput; onClose(): void }) {
  const { t } = useLocale();
  const { take, toast } = useSettings();
  const projects = useSetting("projects");
  // Its switch may be used while the form is open.
  const enabled = useSetting("hooks").find(({ id }) => id === hook.id)?.enabled ?? true;
  // The timeout is edited as text, since a text field must be able to be empty or half typed;
  // `save` turns it back into a number.
  const form = useForm({ ...hook, timeoutSec: String(hook.timeoutSec) });
  const { fields, change, bind } = form;
  // The trimmed command is what gets previewed and saved, while the field keeps the text as typed.
  // A command of nothing but spaces counts as empty and cannot be saved.
  const command = fields.command.trim();

  const save = async () => {
    // A blank field means the default. The fallback tests the trimmed text and not the number, so
    // " 30 " gives 30 and "0" stays 0 instead of turning into the default.
    const timeoutSec = Number(fields.timeoutSec.trim() || hookTimeoutRange.default);
    // The order matters: the last three values override those in `fields`, which hold the
    // untrimmed command, the timeout as text and the switch as it was when the form opened.
    const answer = await window.orvane.hooksSave({ ...fields, command, timeoutSec, enabled });
    // Throwing hands the failure to `form.submit` and skips the steps below, so the form is not
    // closed and the input is kept.
    if (!answer.ok) throw new Error(answer.error);
    take(answer.settings);
    onClose();
    toast("ok", t("settings.hooks.savedToast"));
  };

  return (
    <InlineForm
      {...form.status}
      label={t(hook.id ? "settings.hooks.editRegionAria" : "settings.hooks.newRegionAria")}
      heading={t(hook.id ? "settings.hooks.editHeading" : "settings.hooks.newHeading")}
      closeLabel={t("settings.hooks.closeFormAria")}
      cancelLabel={t("settings.hooks.cancel")}
      saveLabel={t("settings.hooks.save")}
      savingLabel={t("settings.hooks.saving")}
      canSave={command !== ""}
      onSave={() => void form.submit(save)}
      onClose={onClose}
    >
      <FieldRow>
        <ChoiceField
          label={t("settings.hooks.projectLabel")}
          value={fields.projectPath}
          options={[
            { value: "*", label: t("settings.hooks.allProjects") },
            ...projects.map(({ path, name }) => ({
              value: path,
              label: t("settings.hooks.projectPrefix", { name }),
              hint: path,
            })),
          ]}
          onChange={(projectPath) => change({ projectPath })}
        />
        <ChoiceField
          label={t("settings.hooks.eventTypeLabel")}
          value={fields.event}
          options={hookEvents.map((value) => ({ value, label: hookEventLabel(value) }))}
          onChange={(event) => change({ event })}
        />
        <Field label={t("settings.hooks.timeoutLabel")}>
          <TextField
            inputMode="numeric"
            placeholder={t("settings.hooks.timeoutPlaceholder")}
            {...bind("timeoutSec")}
          />
        </Field>
      </FieldRow>
      <Field label={t("settings.hooks.commandLabel")}>
        <TextField
          isCode
          data-autofocus=""
          spellCheck={false}
          placeholder={t("settings.hooks.commandPlaceholder")}
          {...bind("command")}
        />
      </Field>
      {command && (
        <FieldGroup label={t("settings.hooks.commandPreview")}>
          <CodeBlock>{command}</CodeBlock>
        </FieldGroup>
      )}
    </InlineForm>
  );
}
