/*
 * Draws whichever dialog the store's `dialog` field describes, together with the window's
 * settings. The field is a union told apart by `kind`: one switch picks the component and spreads
 * the rest of the object into its props. The dialogs act through the workbench's services and read
 * the store once for names and counts. Setting the field to undefined takes the open dialog away,
 * and since there is one field, two of these dialogs are never shown together.
 */
import { ConfirmDialog } from "../../base/controls/confirm-dialog.tsx";
import { PromptDialog } from "../../base/controls/prompt-dialog.tsx";
import { RemoteFolderDialog } from "../../base/controls/remote-folder-dialog.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { findProject, hasLiveWorktree } from "../workbench/derived.ts";
import type { WorkbenchDialog } from "../workbench/state.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./dialogs.module.css";
import { WindowSettings } from "./window-settings.tsx";

/**
 * Picks the union member with the given kind, so the props of each dialog follow the state's own
 * type and a field renamed there no longer compiles here.
 */
type DialogOf<Kind extends WorkbenchDialog["kind"]> = Extract<WorkbenchDialog, { kind: Kind }>;

export function WorkbenchDialogs() {
  return (
    <>
      <TaskOrProjectDialog />
      <WindowSettings />
    </>
  );
}

/** The one that is open. */
function TaskOrProjectDialog() {
  const dialog = useWorkbenchState((state) => state.dialog);
  switch (dialog?.kind) {
    case "rename-thread":
      return <RenameThread {...dialog} />;
    case "rename-project":
      return <RenameProject {...dialog} />;
    case "delete-threads":
      return <DeleteThreads {...dialog} />;
    case "take-back":
      return <TakeBack {...dialog} />;
    case "remove-project":
      return <RemoveProject {...dialog} />;
    case "remote-folder":
      return <RemoteFolder {...dialog} />;
    case "git-init":
      return <GitInit {...dialog} />;
    // Covers undefined, when no dialog is open, and also a kind without a case above: a new kind
    // shows nothing until it gets one, and the compiler does not point it out.
    default:
      return null;
  }
}

function useDialog() {
  const workbench = useWorkbench();
  // `close` comes last so that it wins over a member of the same name in either spread. It clears
  // the field whatever kind it holds.
  return { ...useLocale(), ...workbench, close: () => workbench.store.set({ dialog: undefined }) };
}

/**
 * Several ids are renamed together to the one title typed; their number only decides the heading.
 */
function RenameThread({ ids, initial }: DialogOf<"rename-thread">) {
  const { t, threads, close } = useDialog();
  return (
    <PromptDialog
      title={t(ids.length > 1 ? "wb.app.renameRaceTitle" : "wb.app.renameTaskTitle")}
      label={t("wb.app.titleLabel")}
      initial={initial}
      onCancel={close}
      onSubmit={(title) => {
        // Closes at once and lets the update run on, so the dialog does not wait for its result.
        // The ids are held by this closure and outlive the dialog.
        close();
        void threads.update(ids, { title });
      }}
    />
  );
}

/**
 * Only cancelling closes from here: the submit handler starts the renaming and leaves the `dialog`
 * field alone, unlike the one for threads.
 */
function RenameProject({ path, initial }: DialogOf<"rename-project">) {
  const { t, projects, close } = useDialog();
  return (
    <PromptDialog
      title={t("wb.app.renameProjectTitle")}
      label={t("wb.app.projectDisplayNameLabel")}
      initial={initial}
      maxLength={80}
      onCancel={close}
      onSubmit={(name) => void projects.rename(path, name)}
    />
  );
}

function DeleteThreads({ ids }: DialogOf<"delete-threads">) {
  const { t, store, threads, close } = useDialog();
  // A snapshot, not a subscription: a task that ends while the dialog is open does not by itself
  // refresh the counts below.
  const { summaries, threadStates } = store.get();
  const count = ids.length;
  const deleted = summaries.filter(({ id }) => ids.includes(id));
  // Counted over the ids, where one without an entry in `threadStates` is taken as not running: of
  // three ids, one running, one idle and one without an entry, the note says 1. Worktrees are
  // counted over the summaries found instead.
  const running = ids.filter((id) => threadStates.get(id)?.running).length;
  const worktrees = deleted.filter(hasLiveWorktree).length;
  return (
    <ConfirmDialog
      danger
      title={t("wb.app.deleteTasksTitle", { count })}
      confirmLabel={t("wb.app.moveToTrash")}
      body={
        <>
          <p>
            {count > 1
              ? t("wb.app.deleteManyTasksBody", { count })
              : t("wb.app.deleteSingleTaskBody", { title: deleted[0]?.title ?? "" })}
          </p>
          {running > 0 && (
            <p className={styles.note}>{t("wb.app.deleteRunningTasksNote", { count: running })}</p>
          )}
          {worktrees > 0 && (
            <p className={styles.note}>{t("wb.app.deleteWorktreesNote", { count: worktrees })}</p>
          )}
          <p className={styles.note}>{t("wb.app.deleteArchiveTip")}</p>
        </>
      }
      onCancel={close}
      onConfirm={async () => {
        // The dialog stays until the deletion has settled. If it rejects, `close` is not reached.
        await threads.deleteThreads(ids);
        close();
      }}
    />
  );
}

function RemoveProject({ path }: DialogOf<"remove-project">) {
  const { t, store, projects, close } = useDialog();
  const state = store.get();
  // The path stands in for the name when the state has no such project.
  const name = findProject(state, path)?.name ?? path;
  // Goes through the threads of all projects and keeps those whose `projectPath` equals this path
  // exactly, so both must be written the same way.
  const running = [...state.threadStates.values()].filter(
    (thread) => thread.running && thread.summary.projectPath === path,
  ).length;
  return (
    <ConfirmDialog
      danger
      title={t("wb.app.removeProjectTitle")}
      confirmLabel={t("wb.app.removeFromList")}
      body={
        <>
          <p>{t("wb.app.removeProjectBody", { name })}</p>
          {running > 0 && (
            <p className={styles.note}>{t("wb.app.deleteRunningTasksNote", { count: running })}</p>
          )}
          <p className={styles.note}>{t("wb.app.removeProjectSafeNote")}</p>
        </>
      }
      onCancel={close}
      onConfirm={async () => {
        await projects.remove(path);
        close();
      }}
    />
  );
}

/**
 * How many conflicting files are named; the rest are only counted.
 */
const namedConflicts = 8;

function TakeBack({ threadId, itemId, conflicts }: DialogOf<"take-back">) {
  const { t, conversation, close } = useDialog();
  // With 11 conflicts, 8 are named and 3 counted. With 8 or fewer this is zero or negative, and
  // the addition is left out.
  const further = conflicts.length - namedConflicts;
  return (
    <ConfirmDialog
      danger
      title={t("wb.app.takeBackConflictTitle")}
      confirmLabel={t("wb.app.takeBackAnyway")}
      body={
        <>
          <p>
            {t("panel.thread.conflictHeading")} {conflicts.slice(0, namedConflicts).join(", ")}
            {further > 0 && t("panel.thread.conflictMoreFiles", { count: further })}
          </p>
          <p className={styles.note}>{t("wb.app.takeBackConflictNote")}</p>
        </>
      }
      onCancel={close}
      onConfirm={async () => {
        await conversation.takeBackAnyway(threadId, itemId);
        close();
      }}
    />
  );
}

function RemoteFolder({ connectionId }: DialogOf<"remote-folder">) {
  const { t, store, projects, close } = useDialog();
  // Undefined while the settings are not there or no longer hold this connection. The dialog opens
  // all the same, without a name in its title, and submitting still uses the id it was given.
  const connection = store.get().settings?.sshConnections.find(({ id }) => id === connectionId);
  // `onSubmit` hands the result of `addRemote` back to the dialog instead of discarding it, and
  // does not close from here.
  return (
    <RemoteFolderDialog
      title={t("wb.app.remoteFolder.title", { name: connection?.name ?? "" })}
      label={t("wb.app.remoteFolder.label")}
      hint={t("wb.app.remoteFolder.hint")}
      placeholder={t("wb.app.remoteFolder.placeholder")}
      confirmLabel={t("wb.app.remoteFolder.confirm")}
      pendingLabel={t("wb.app.remoteFolder.checking")}
      onSubmit={(path) => projects.addRemote(connectionId, path)}
      onCancel={close}
    />
  );
}

function GitInit({ path, isGitRepo }: DialogOf<"git-init">) {
  const { t, store, projects, close } = useDialog();
  const name = findProject(store.get(), path)?.name ?? path;
  // `isGitRepo` changes only the text: confirming calls `initGit` with the path in both cases and
  // passes its result on to the dialog.
  return (
    <ConfirmDialog
      title={t("wb.app.gitInit.title")}
      confirmLabel={t("wb.app.gitInit.confirm")}
      body={
        <>
          <p>{t(isGitRepo ? "wb.app.gitInit.commitOnlyBody" : "wb.app.gitInit.body", { name })}</p>
          <p className={styles.note}>{t("wb.app.gitInit.safeNote")}</p>
        </>
      }
      onCancel={close}
      onConfirm={() => projects.initGit(path)}
    />
  );
}
