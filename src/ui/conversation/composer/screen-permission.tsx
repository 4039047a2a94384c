/*
 * Shows an alert with the way to the screen permission, a button that asks window.orvane to open
 * it, and one that calls onClose.
 */
import { Button, IconButton } from "../../base/controls/button.tsx";
import { CloseIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./screen-permission.module.css";

const marker = "\0";

/** Tells how to let the application see the screen. */
export function ScreenPermission({ onClose }: { onClose(): void }) {
  const { t } = useLocale();
  const path = t("panel.composer.screenPerm.settingsPath");
  // The marker takes the place of the path, so that the translated sentence can be cut there and
  // the path set in bold. "Open {path} now" would give "Open " and " now"; a translation without
  // the path leaves after undefined, and no path is shown.
  const [before, after] = t("panel.composer.screenPerm.body", { path: marker }).split(marker);
  return (
    <div role="alert" className={styles.banner}>
      <div className={styles.texts}>
        <strong>{t("panel.composer.screenPerm.title")}</strong>
        <span>
          {before}
          {after !== undefined && <b>{path}</b>}
          {after}
        </span>
      </div>
      <Button isSmall onClick={() => void window.orvane.computerOpenPermission("screen")}>
        {t("panel.composer.screenPerm.openSettings")}
      </Button>
      <IconButton isSmall label={t("panel.composer.close")} onClick={onClose}>
        <CloseIcon size={12} />
      </IconButton>
    </div>
  );
}
