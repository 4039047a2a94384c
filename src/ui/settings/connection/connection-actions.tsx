/*
 * Renders the buttons that test and save a connection, with their outcomes beneath. Typed values
 * and progress come from the connection store, the saved settings from the edits state, and
 * comparing the two decides the labels and which buttons are enabled. The form holds no inputs
 * itself and takes its id from `server-fields.tsx`.
 */
import type { ConnectionTest } from "../../../shared/account/connection.ts";
import { formatMoney } from "../../../shared/account/money.ts";
import { Button } from "../../base/controls/button.tsx";
import { CheckIcon } from "../../base/controls/icons.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { hasConnectionChanges } from "../connection-form.ts";
import { useEdits, useSettings } from "../settings-context.ts";
import styles from "./connection.module.css";
import { ConnectionMessage } from "./connection-message.tsx";
import { connectionFormId } from "./server-fields.tsx";

/** Buttons that test the typed address and key, and apply them. */
export function ConnectionActions() {
  const { t } = useLocale();
  const { connection } = useSettings();
  const settings = useEdits((state) => state.settings);
  const state = useStore(connection.store, (state) => state);
  const { saving, test } = state;
  const isSaving = saving === "saving";
  // A typed key counts as a change even if the address is the saved one. The save button also
  // stays enabled after an error without changes, so a failed attempt can be repeated.
  const hasChanges = hasConnectionChanges(state, settings);
  // Editing does not reset `saving`, which remains "saved" while the user types on. Without the
  // second condition the button would claim that new input was already saved.
  const isSaved = saving === "saved" && !hasChanges;

  const submitLabel = () => {
    if (isSaving) return t("settings.connection.actions.verifying");
    return t(`settings.connection.actions.${isSaved ? "saved" : "verifyAndSave"}`);
  };
  // The balance wins over the account error. With no account and an `accountError` of "timeout",
  // `extra` becomes " · timeout"; with an empty error it is an empty string, and the text ends
  // after the latency and model figures.
  const describeTest = ({ models, latencyMs, account, accountError }: ConnectionTest) => {
    const balance = account && formatMoney(account.balanceUsd, settings, "wallet");
    const extra = balance
      ? t("settings.connection.actions.testBalanceSuffix", { balance })
      : accountError && ` · ${accountError}`;
    return t("settings.connection.actions.testOk", { models, latencyMs, extra: extra ?? "" });
  };

  return (
    <div className={styles.connect}>
      <form
        id={connectionFormId}
        onSubmit={(event) => {
          // Keeps the browser from submitting the form itself, which would load a page and lose
          // the state of the window.
          event.preventDefault();
          void connection.verifyAndSave();
        }}
      >
        <Button
          isBusy={test.kind === "testing"}
          disabled={test.kind === "testing" || isSaving}
          onClick={() => void connection.test()}
        >
          {t(`settings.connection.actions.${test.kind === "testing" ? "testing" : "test"}`)}
        </Button>
        <Button
          type="submit"
          look="primary"
          isBusy={isSaving}
          icon={isSaved && <CheckIcon size={13} />}
          disabled={isSaving || !(hasChanges || saving === "error")}
        >
          {submitLabel()}
        </Button>
        {hasChanges && !isSaving && <span>{t("settings.connection.actions.unsavedInline")}</span>}
      </form>
      {test.kind === "ok" && <Notice tone="ok">{describeTest(test.report)}</Notice>}
      {test.kind === "error" && <Notice tone="error">{test.error}</Notice>}
      <ConnectionMessage />
    </div>
  );
}
