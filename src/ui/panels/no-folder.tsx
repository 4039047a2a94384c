import { useLocale } from "../base/state/locale.tsx";
import { useStore } from "../base/state/store.ts";
import styles from "./no-folder.module.css";
import type { PanelHost } from "./panel.ts";

/** Says why a view has no folder to work on: the project is on a server, or else `text`. */
export function NoFolder({ host, text }: { readonly host: PanelHost; readonly text: string }) {
  const { t } = useLocale();
  const isOnServer = useStore(host.state, (state) => state.isOnServer);
  return <p className={styles.note}>{isOnServer ? t("wb.files.onServer") : text}</p>;
}
