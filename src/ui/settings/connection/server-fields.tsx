/*
 * Two controlled inputs edit one shared draft, held in `connection.store`: each reads its own
 * field from the store and sends changes back through `connection.edit`. Nothing is saved from
 * here. The inputs join their form by id through the `form` attribute, so they need not be
 * rendered inside the form element.
 */
import { useState } from "react";
import { Button } from "../../base/controls/button.tsx";
import { TextField } from "../../base/controls/text-field.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { useSettings } from "../settings-context.ts";
import styles from "./connection.module.css";

/** Enter in one of the fields does what the button of `ConnectionActions` does. */
export const connectionFormId = "connection-form";

export function GatewayField() {
  const { t } = useLocale();
  const { connection } = useSettings();
  const gatewayUrl = useStore(connection.store, (state) => state.gatewayUrl);
  return (
    <TextField
      form={connectionFormId}
      aria-label={t("settings.connection.gateway.title")}
      dir="ltr"
      placeholder={t("settings.connection.gateway.placeholder")}
      spellCheck={false}
      value={gatewayUrl}
      onChange={(event) => connection.edit({ gatewayUrl: event.currentTarget.value })}
    />
  );
}

export function KeyField() {
  const { t } = useLocale();
  const { connection } = useSettings();
  const apiKey = useStore(connection.store, (state) => state.apiKey);
  // Kept in the component and not in the draft, so the key is masked again whenever the field is
  // mounted anew. The toggle changes the input's type and leaves the draft alone; it is disabled
  // while the key is empty.
  const [isShown, setIsShown] = useState(false);
  return (
    <div className={styles.key}>
      <TextField
        form={connectionFormId}
        type={isShown ? "text" : "password"}
        aria-label={t("settings.connection.apiKey.title")}
        placeholder={t("settings.connection.apiKey.placeholderSaved")}
        autoComplete="off"
        spellCheck={false}
        value={apiKey}
        onChange={(event) => connection.edit({ apiKey: event.currentTarget.value })}
      />
      <Button aria-pressed={isShown} disabled={apiKey === ""} onClick={() => setIsShown(!isShown)}>
        {t(isShown ? "settings.connection.apiKey.hide" : "settings.connection.apiKey.show")}
      </Button>
    </div>
  );
}
