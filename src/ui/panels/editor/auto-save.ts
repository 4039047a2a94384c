/*
 * Writes edited files to disk without a save command, either a fixed time after the last edit or
 * when the person leaves the tab or the window. Edits, preference changes, tab switches and window
 * blur all lead to the same pass over the dirty files. That pass saves them one after another and
 * names the conflicting ones together in a single warning at the end.
 */
import type { Unsubscribe } from "../../../shared/emitter.ts";
import { errorMessage } from "../../../shared/errors.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { getPreferences, onPreferencesChange } from "../../base/state/preferences.ts";
import type { PanelHost } from "../panel.ts";
import type { OpenFiles } from "./open-files.ts";

const delayMs = 1500;

type AutoSaveHost = Pick<PanelHost, "state" | "toast" | "notifyFilesChanged">;

/** Saves edited files as the preference `editorAutoSave` says, until the returned function is called. */
export function startAutoSave(host: AutoSaveHost, files: OpenFiles): Unsubscribe {
  let mode = getPreferences().editorAutoSave;
  let tabKey = host.state.get().activeTabKey;
  let timer: ReturnType<typeof setTimeout> | undefined;
  const restartTimer = () => {
    // Each edit drops the pending save: edits at 0 ms and 1000 ms give one save at 2500 ms.
    // Outside "delay" mode the timer is just cleared.
    clearTimeout(timer);
    if (mode === "delay") timer = setTimeout(() => void saveDirtyFiles(host, files), delayMs);
  };
  const onLeave = () => {
    if (mode === "blur") void saveDirtyFiles(host, files);
  };
  const subscriptions = [
    files.onEdit(restartTimer),
    onPreferencesChange(() => {
      if (mode === getPreferences().editorAutoSave) return;
      mode = getPreferences().editorAutoSave;
      restartTimer();
    }),
    host.state.subscribe(() => {
      // The state also changes for other reasons; only a different key means that a tab was left.
      if (tabKey === host.state.get().activeTabKey) return;
      tabKey = host.state.get().activeTabKey;
      onLeave();
    }),
  ];
  window.addEventListener("blur", onLeave);
  return () => {
    for (const unsubscribe of subscriptions) unsubscribe();
    window.removeEventListener("blur", onLeave);
    clearTimeout(timer);
  };
}

async function saveDirtyFiles({ toast, notifyFilesChanged }: AutoSaveHost, files: OpenFiles): Promise<void> {
  const dirty = files.dirtyFiles();
  const conflicts: string[] = [];
  for (const { root, path } of dirty) {
    try {
      if (!(await files.saveUnlessChanged(root, path))) conflicts.push(path);
    } catch (error) {
      toast("error", translate("wb.app.autoSaveFailed", { error: errorMessage(error) }));
    }
  }
  if (conflicts.length > 0)
    toast("warn", translate("wb.app.diskConflictWarning", { paths: conflicts.join(", ") }));
  if (dirty.length > conflicts.length) notifyFilesChanged();
}
