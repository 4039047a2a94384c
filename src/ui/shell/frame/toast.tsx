/*
 * Shows the store's current toast, or nothing while there is none; an error has the role of an
 * alert, which screen readers announce at once, and other tones that of a status, which waits its
 * turn.
 */
import { joinClasses } from "../../base/join-classes.ts";
import { useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./toast.module.css";

export function ToastBox() {
  const toast = useWorkbenchState((state) => state.toast);
  if (!toast) return null;
  return (
    <div
      role={toast.tone === "error" ? "alert" : "status"}
      className={joinClasses(styles.toast, styles[toast.tone])}
    >
      {toast.text}
    </div>
  );
}
