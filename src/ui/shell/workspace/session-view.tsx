/*
 * Draws whatever the window's session tab holds: the home screen, a race, or a task's conversation
 * with its column. One composer ref goes down to the home screen or the task column, so dropped
 * files and capture requests reach the message box that is mounted at that moment. A session that
 * isn't visible only gets the hidden attribute and stays mounted. While a thread's id is known but
 * its data isn't, a loading notice stands in.
 */
import { Fragment, type Ref, useEffect, useRef } from "react";
import { ErrorBoundary } from "../../base/controls/error-boundary.tsx";
import { UploadIcon } from "../../base/controls/icons.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { usePreference } from "../../base/state/preferences.ts";
import type { ComposerHandle } from "../../conversation/composer/composer.tsx";
import { useFileDrop } from "../../conversation/composer/use-file-drop.ts";
import { activeThread, activeThreadId, isSessionVisible, sessionTab } from "../workbench/derived.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import { HomeScreen } from "./home-screen.tsx";
import { RaceScreen } from "./race-screen.tsx";
import styles from "./session-view.module.css";
import { TaskColumn } from "./task-column.tsx";
import { TaskConversation } from "./task-conversation.tsx";

/**
 * The task of the window's session tab, or the place where a new one is written. It stays in the page
 * below an open editor, with its scroll position and what has been typed.
 */
export function SessionView() {
  const { conversation } = useWorkbench();
  const isVisible = useWorkbenchState(isSessionVisible);
  const composer = useRef<ComposerHandle>(null);
  // A missing tab counts as having a composer too, because undefined isn't "race". Files dropped
  // then meet an empty ref, and the optional call does nothing.
  const hasComposer = useWorkbenchState((state) => sessionTab(state)?.kind !== "race");
  const tabKey = useWorkbenchState((state) => sessionTab(state)?.key);
  const drop = useFileDrop((files) => composer.current?.addFiles(files));

  // The ref is read when a request comes in, so a change of composer needs no new subscription.
  // What the subscription returns becomes the effect's clean-up.
  useEffect(
    () => conversation.onCaptureRequest(() => void composer.current?.captureRegion()),
    [conversation],
  );

  return (
    <div className={styles.session} hidden={!isVisible} {...(hasComposer && drop.handlers)}>
      <ErrorBoundary resetKey={tabKey}>
        <Session composer={composer} />
      </ErrorBoundary>
      {hasComposer && drop.isOver && <DropOverlay />}
    </div>
  );
}

function Session({ composer }: { readonly composer: Ref<ComposerHandle> }) {
  const { t } = useLocale();
  const tab = useWorkbenchState(sessionTab);
  const threadId = useWorkbenchState(activeThreadId);
  const isLoaded = useWorkbenchState((state) => activeThread(state) !== undefined);

  if (tab?.kind === "home") return <HomeScreen key={tab.key} tabKey={tab.key} composer={composer} />;
  if (tab?.kind === "race") return <RaceScreen key={tab.group} group={tab.group} />;
  if (!threadId) return null;
  if (isLoaded) {
    // The key remounts both parts for another thread, so nothing held in their state passes from
    // one task to the next.
    return (
      <Fragment key={threadId}>
        <TaskConversation threadId={threadId} />
        <TaskColumn threadId={threadId} composer={composer} />
      </Fragment>
    );
  }
  return (
    <p role="status" className={styles.loading}>
      <Spinner />
      {t("wb.app.loadingTask")}
    </p>
  );
}

function DropOverlay() {
  const { t } = useLocale();
  const max = usePreference("maxAttachments");
  return (
    <div className={styles.drop} aria-hidden="true">
      <UploadIcon size={26} />
      <strong>{t("wb.app.dropFilesTitle")}</strong>
      <span>{t("wb.app.dropFilesSubtitle", { max })}</span>
    </div>
  );
}
