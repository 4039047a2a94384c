/*
 * A button that folds the advanced connection rows in and out. The open state lives in the
 * connection store, so it outlasts this component and is kept when the form is reset.
 */
import { DisclosureChevron } from "../../base/controls/disclosure-chevron.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { useSettings } from "../settings-context.ts";
import styles from "./connection.module.css";

export function AdvancedToggle() {
  const { t } = useLocale();
  const { connection } = useSettings();
  // `toggleAdvanced` flips this value. It takes no argument and does not use `this`, so it can be
  // passed as the click handler directly.
  const isOpen = useStore(connection.store, (state) => state.isAdvancedOpen);
  return (
    <button
      type="button"
      aria-expanded={isOpen}
      className={styles.advanced}
      onClick={connection.toggleAdvanced}
    >
      <DisclosureChevron size={14} />
      <span>
        <strong>{t("settings.connection.advanced.title")}</strong>
        <small>{t("settings.connection.advanced.desc")}</small>
      </span>
    </button>
  );
}
