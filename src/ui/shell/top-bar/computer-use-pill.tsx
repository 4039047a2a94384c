/*
 * Shows a warning pill as long as some thread is listed as using the computer, with a link button
 * that asks orvane to stop it.
 */
import { Button } from "../../base/controls/button.tsx";
import { EyeIcon } from "../../base/controls/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./top-bar.module.css";

/** An agent looks at the screen, or has the mouse. */
export function ComputerUsePill() {
  const { t } = useLocale();
  const { orvane } = useWorkbench();
  // Selects a boolean and not the list, so a second thread joining the first does not change the
  // selected value.
  const isInUse = useWorkbenchState((state) => state.computerUseThreads.length > 0);
  if (!isInUse) return null;
  return (
    <span
      role="status"
      className={joinClasses(styles.pill, styles.warning, styles.computerUse)}
      title={t("wb.computerUse.pillTitle")}
    >
      <EyeIcon size={13} />
      <span>{t("wb.computerUse.active")}</span>
      <Button look="link" onClick={() => void orvane.stopComputerUse()}>
        {t("wb.computerUse.stop")}
      </Button>
    </span>
  );
}
