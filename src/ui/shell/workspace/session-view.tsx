import { useLocale } from "../../base/locale.tsx";
import { Spinner } from "../../base/spinner.tsx";
import { activeThread, activeThreadId, sessionTab } from "../workbench/derived.ts";
import { useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./composer-column.module.css";
import { HomeScreen } from "./home-screen.tsx";
import { TaskColumn } from "./task-column.tsx";

/** The task of the window's session tab, or the place where a new one is written. */
export function SessionView() {
  const { t } = useLocale();
  const tab = useWorkbenchState(sessionTab);
  const threadId = useWorkbenchState(activeThreadId);
  const isLoaded = useWorkbenchState((state) => activeThread(state) !== undefined);

  if (tab?.kind === "home") return <HomeScreen key={tab.key} tabKey={tab.key} />;
  if (!threadId) return null;
  if (isLoaded) return <TaskColumn key={threadId} threadId={threadId} />;
  return (
    <p role="status" className={styles.loading}>
      <Spinner />
      {t("wb.app.loadingTask")}
    </p>
  );
}
