/*
 * Edits a draft of one SSH connection and saves it through the main process. All fields are kept
 * as text in a single state object, and `bind` ties each input to its entry. On success the
 * returned settings are taken over and the stored connection goes to the parent; on failure the
 * draft stays and the error is shown.
 */
import { type ChangeEvent, useState } from "react";
import type { SshConnection, SshConnectionField } from "../../../shared/projects/ssh.ts";
import { TextField } from "../../base/controls/text-field.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { Field, FieldRow, InlineForm } from "../lists/inline-form.tsx";
import { ActionButton } from "../rows/action-button.tsx";
import { useSettings } from "../settings-context.ts";

export interface SshFormProps {
  /** Undefined for a new connection. */
  readonly connection: SshConnection | undefined;
  /**
   * Receives the connection as it was stored, not the draft.
   */
  onSaved(connection: SshConnection): void;
  onClose(): void;
}

export function SshForm({ connection, onSaved, onClose }: SshFormProps) {
  const { t } = useLocale();
  const { take } = useSettings();
  // Read from `connection` on mount only, so another connection needs a new `key` on the form. The
  // port is text here, because an empty field has no number.
  const [draft, setDraft] = useState({
    name: connection?.name ?? "",
    host: connection?.host ?? "",
    user: connection?.user ?? "",
    port: String(connection?.port ?? ""),
    identityFile: connection?.identityFile ?? "",
  });
  const [isSaving, setIsSaving] = useState(false);
  const [error, setError] = useState<string>();
  // Works on the latest draft, so a key file picked late does not undo what was typed while the
  // picker was open.
  const change = (field: SshConnectionField, text: string) =>
    setDraft((before) => ({ ...before, [field]: text }));
  // `clean` filters each input before it is stored. The port field drops everything but digits, so
  // "22a" becomes "22".
  const bind = (field: SshConnectionField, clean = (text: string) => text) => ({
    value: draft[field],
    spellCheck: false,
    onChange: (event: ChangeEvent<HTMLInputElement>) => change(field, clean(event.currentTarget.value)),
  });

  const save = async () => {
    const { name, host, user, port, identityFile } = draft;
    setIsSaving(true);
    setError(undefined);
    // An id is sent only when editing. Empty optional fields are left out instead of being sent as
    // empty text, so a port of "2222" goes as the number 2222 and an empty one not at all.
    const result = await window.orvane.sshSave({
      ...(connection && { id: connection.id }),
      name,
      host,
      ...(user && { user }),
      ...(port && { port: Number(port) }),
      ...(identityFile && { identityFile }),
    });
    setIsSaving(false);
    // Returns before `take` and `onSaved`, so a refused save changes no settings and leaves the
    // form open.
    if (!result.ok) return setError(result.error);
    take(result.settings);
    onSaved(result.connection);
  };

  const pickKey = async () => {
    const path = await window.orvane.sshPickKey();
    // Without a chosen path the field keeps its text.
    if (path) change("identityFile", path);
  };

  // `canSave` needs a name and a host that hold more than spaces; the other fields may stay empty.
  return (
    <InlineForm
      heading={t(`settings.ssh.${connection ? "editHeading" : "newHeading"}`)}
      closeLabel={t("settings.ssh.closeForm")}
      cancelLabel={t("settings.ssh.cancel")}
      saveLabel={t("settings.ssh.save")}
      savingLabel={t("settings.ssh.saving")}
      isSaving={isSaving}
      canSave={draft.name.trim() !== "" && draft.host.trim() !== ""}
      error={error}
      onSave={save}
      onClose={onClose}
    >
      <FieldRow>
        <Field label={t("settings.ssh.nameLabel")}>
          <TextField {...bind("name")} maxLength={60} placeholder={t("settings.ssh.namePlaceholder")} />
        </Field>
        <Field label={t("settings.ssh.hostLabel")}>
          <TextField {...bind("host")} placeholder={t("settings.ssh.hostPlaceholder")} />
        </Field>
      </FieldRow>
      <FieldRow>
        <Field label={t("settings.ssh.userLabel")}>
          <TextField {...bind("user")} placeholder={t("settings.ssh.userPlaceholder")} />
        </Field>
        <Field label={t("settings.ssh.portLabel")}>
          <TextField
            {...bind("port", (text) => text.replaceAll(/\D/g, ""))}
            inputMode="numeric"
            placeholder="22"
          />
        </Field>
      </FieldRow>
      <Field
        label={t("settings.ssh.keyLabel")}
        hint={t("settings.ssh.keyHint")}
        action={
          <ActionButton isSmall={false} action={pickKey}>
            {t("settings.ssh.pickKey")}
          </ActionButton>
        }
      >
        <TextField {...bind("identityFile")} isCode placeholder={t("settings.ssh.keyPlaceholder")} />
      </Field>
    </InlineForm>
  );
}
