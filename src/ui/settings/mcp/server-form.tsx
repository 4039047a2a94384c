/*
 * Renders the form that creates or edits one MCP server. The server prop seeds the field values,
 * which the inputs then read and change through the shared form object. The transport decides the
 * middle part: "stdio" shows the command and argument inputs, while "http" and "sse" share a
 * single URL input. Saving turns the fields back into a server input, sends it through
 * window.orvane, then refreshes the settings and closes the form.
 */
import { formatCommandLine } from "../../../shared/settings/mcp-names.ts";
import type { McpServer } from "../../../shared/settings/mcp-servers.ts";
import { Notice } from "../../base/controls/notice.tsx";
import { TextArea } from "../../base/controls/text-area.tsx";
import { TextField } from "../../base/controls/text-field.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { CodeBlock } from "../lists/card-parts.tsx";
import { ChoiceField } from "../lists/choice-field.tsx";
import { Field, FieldGroup, FieldRow, InlineForm } from "../lists/inline-form.tsx";
import { type Form, useForm } from "../lists/use-form.ts";
import { useSetting, useSettings } from "../settings-context.ts";
import { secretLikeArgIndexes } from "./secret-arguments.ts";
import { SecretRows } from "./secret-rows.tsx";
import { argumentsOf, type ServerFields, serverFields, serverInputOf } from "./server-fields.ts";

export interface ServerFormProps {
  /** Without an id it is a new server. */
  readonly server: Partial<McpServer>;
  /**
   * Called once the server is stored, before the settings are reloaded and before onClose.
   */
  onSaved(): void;
  onClose(): void;
}

export function ServerForm({ server, onSaved, onClose }: ServerFormProps) {
  const { t } = useLocale();
  const { reload, toast } = useSettings();
  // serverFields turns a partial server into form values, so new and existing servers go through
  // the same inputs; serverInputOf is the way back on save.
  const form = useForm(serverFields(server));
  const { fields, change, bind } = form;
  // Its switch may be used while the form is open.
  const enabled = useSetting("mcpServers").find(({ id }) => id === server.id)?.enabled ?? true;

  const save = async () => {
    // The form has no input for the enabled state, so it is passed in from the current settings. A
    // server without a match there, such as a new one, is saved as enabled.
    const answer = await window.orvane.mcpSaveServer(serverInputOf(fields, enabled));
    // Throwing hands the message to form.submit and skips everything below, so a refused save
    // neither reloads, closes nor shows a toast.
    if (!answer.ok) throw new Error(answer.error);
    onSaved();
    // Awaited so that the form closes only after the settings have been fetched again.
    await reload();
    onClose();
    // A warning still means the server was saved; its text replaces the usual success message.
    toast(answer.warning ? "warn" : "ok", answer.warning ?? t("settings.mcp.savedToast"));
  };

  return (
    <InlineForm
      {...form.status}
      label={t(server.id ? "settings.mcp.editRegionAria" : "settings.mcp.newRegionAria")}
      heading={
        server.id ? t("settings.mcp.editHeading", { name: fields.name }) : t("settings.mcp.newHeading")
      }
      closeLabel={t("settings.mcp.closeFormAria")}
      cancelLabel={t("settings.mcp.cancel")}
      saveLabel={t("settings.mcp.save")}
      savingLabel={t("settings.mcp.saving")}
      canSave={fields.name.trim() !== ""}
      onSave={() => void form.submit(save)}
      onClose={onClose}
    >
      <FieldRow>
        <Field label={t("settings.mcp.serverNameLabel")}>
          <TextField
            spellCheck={false}
            placeholder={t("settings.mcp.serverNamePlaceholder")}
            {...bind("name")}
          />
        </Field>
        <ChoiceField
          label={t("settings.mcp.transportLabel")}
          value={fields.transport}
          options={[
            { value: "stdio", label: t("settings.mcp.transportStdio") },
            { value: "http", label: t("settings.mcp.transportHttp") },
            { value: "sse", label: t("settings.mcp.transportSse") },
          ]}
          onChange={(transport) => change({ transport })}
        />
        <Field label={t("settings.mcp.timeoutLabel")}>
          <TextField
            inputMode="numeric"
            placeholder={t("settings.mcp.timeoutPlaceholder")}
            {...bind("timeoutSec")}
          />
        </Field>
      </FieldRow>
      {fields.transport === "stdio" ? (
        <CommandFields form={form} />
      ) : (
        <Field label={t("settings.mcp.urlLabel")}>
          <TextField
            isCode
            spellCheck={false}
            placeholder={t("settings.mcp.urlPlaceholder")}
            {...bind("url")}
          />
        </Field>
      )}
      <SecretRows form={form} />
    </InlineForm>
  );
}

function CommandFields({ form: { fields, bind } }: { readonly form: Form<ServerFields> }) {
  const { t } = useLocale();
  // Parsed once for both uses below, so the secret warning and the command preview are based on
  // the same arguments.
  const args = argumentsOf(fields);
  // The secret warning is only advice: saving depends on the name alone. The preview needs a
  // command that is not blank, so arguments on their own show none.
  return (
    <>
      <Field label={t("settings.mcp.commandLabel")}>
        <TextField
          isCode
          spellCheck={false}
          placeholder={t("settings.mcp.commandPlaceholder")}
          {...bind("command")}
        />
      </Field>
      <Field label={t("settings.mcp.argsLabel")}>
        <TextArea
          isCode
          rows={3}
          spellCheck={false}
          placeholder={t("settings.mcp.argsPlaceholder")}
          {...bind("argsText")}
        />
      </Field>
      {secretLikeArgIndexes(args).length > 0 && (
        <Notice tone="warning">{t("settings.mcp.argsSecretWarning")}</Notice>
      )}
      {fields.command.trim() !== "" && (
        <FieldGroup label={t("settings.mcp.stdioPreview")}>
          <CodeBlock>{formatCommandLine(fields.command, args)}</CodeBlock>
        </FieldGroup>
      )}
    </>
  );
}
