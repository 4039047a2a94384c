import { Notice } from "../../base/controls/notice.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { hasConnectionChanges } from "../connection-form.ts";
import type { SectionEntries } from "../find-entries.ts";
import { useSetting, useSettings } from "../settings-context.ts";
import styles from "../settings-dialog.module.css";
import { ConnectionActions } from "./connection-actions.tsx";

/**
 * Shown after the last row when an address or key was typed but the buttons that save it are not on screen.
 */
export function UnsavedConnection({ sections }: { readonly sections: readonly SectionEntries[] }) {
  const { t } = useLocale();
  const { store } = useSettings().connection;
  const gatewayUrl = useSetting("gatewayUrl");
  const isUnsaved = useStore(store, (state) => hasConnectionChanges(state, { gatewayUrl }));
  const hasOutcome = useStore(store, ({ message }) => message !== "");
  const ids = sections.find(({ section }) => section === "connection")?.entries.map(({ id }) => id) ?? [];

  if (ids.length === 0) {
    return isUnsaved && <Notice tone="warning">{t("settings.connection.unsavedBanner")}</Notice>;
  }
  // A search may find a field without the buttons.
  const lacksButtons = (ids.includes("gateway") || ids.includes("key")) && !ids.includes("connect-actions");
  if (!lacksButtons || !(isUnsaved || hasOutcome)) return null;
  return (
    <div className={styles.entry}>
      <ConnectionActions />
    </div>
  );
}
