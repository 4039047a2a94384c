/*
 * Edits the secrets of a server form as rows of name and value. The rows live in the form's fields
 * and not here, so each action hands a new list to the form's change function. A stored secret
 * arrives with an empty value and a fixed name; leaving its value empty keeps it, and typing one
 * replaces it.
 */
import { Button } from "../../base/controls/button.tsx";
import { PlusIcon } from "../../base/controls/icons.tsx";
import { TextField } from "../../base/controls/text-field.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { keepFocusNearby } from "../keep-focus-nearby.ts";
import { RemoveButton } from "../lists/card-list.tsx";
import { FieldGroup } from "../lists/inline-form.tsx";
import { ButtonRow } from "../lists/list-page.tsx";
import type { Form } from "../lists/use-form.ts";
import styles from "./mcp.module.css";
import type { SecretRow, ServerFields } from "./server-fields.ts";

/** Environment variables of a command, or headers for an address. */
export function SecretRows({ form: { fields, change } }: { readonly form: Form<ServerFields> }) {
  const { t } = useLocale();
  const { secretRows, removedSecretKeys } = fields;
  const isStdio = fields.transport === "stdio";
  // The random id serves as the React key. The name can't, as it starts empty and changes while it
  // is typed, which would remount the field and lose the focus.
  const add = () =>
    change({ secretRows: [...secretRows, { id: crypto.randomUUID(), key: "", value: "", isSaved: false }] });
  // Rows are matched by object identity, so the row must come from the current list. One from an
  // older list matches nothing, and the edit is lost.
  const edit = (row: SecretRow, patch: Partial<SecretRow>) =>
    change({ secretRows: secretRows.map((other) => (other === row ? { ...row, ...patch } : other)) });
  // A stored secret must be recorded by name, because its absence from the rows alone means "leave
  // it as it is". An unsaved row has nothing stored behind it and simply disappears. Adding the
  // same name again with a value overrides the recorded removal when the form is saved.
  const remove = (row: SecretRow) =>
    change({
      secretRows: secretRows.filter((other) => other !== row),
      removedSecretKeys: row.isSaved ? [...removedSecretKeys, row.key] : removedSecretKeys,
    });

  return (
    <FieldGroup label={t(isStdio ? "settings.mcp.secretsEnvLabel" : "settings.mcp.secretsHeaderLabel")}>
      {secretRows.map((row) => (
        <div key={row.id} className={styles.secretRow}>
          <TextField
            isCode
            autoFocus={!row.isSaved}
            readOnly={row.isSaved}
            spellCheck={false}
            aria-label={t("settings.mcp.secretKeyAria")}
            placeholder={t(
              isStdio ? "settings.mcp.secretKeyPlaceholderEnv" : "settings.mcp.secretKeyPlaceholderHeader",
            )}
            value={row.key}
            onChange={(event) => edit(row, { key: event.currentTarget.value })}
          />
          <TextField
            type="password"
            autoComplete="off"
            aria-label={t("settings.mcp.secretValueAria")}
            placeholder={t(
              row.isSaved
                ? "settings.mcp.secretValueSavedPlaceholder"
                : "settings.mcp.secretValuePlaceholder",
            )}
            value={row.value}
            onChange={(event) => edit(row, { value: event.currentTarget.value })}
          />
          <RemoveButton
            label={t("settings.mcp.removeRowAria")}
            onClick={() => keepFocusNearby(() => remove(row))}
          />
        </div>
      ))}
      <ButtonRow>
        <Button isSmall icon={<PlusIcon size={13} />} onClick={add}>
          {t("settings.mcp.addSecret")}
        </Button>
      </ButtonRow>
    </FieldGroup>
  );
}
