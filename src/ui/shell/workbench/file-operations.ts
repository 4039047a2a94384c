/*
 * Opens and saves files for the workbench and tells listeners when the disk may have changed.
 * Paths are resolved against the working folder of the shown task or chosen project, and the open
 * tab decides what is saved.
 */
import { Emitter } from "../../../shared/emitter.ts";
import { errorMessage } from "../../../shared/errors.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { WorkbenchContext } from "./context.ts";
import { editorTab, remoteLocation, workingFolder } from "./derived.ts";
import type { TabOperations } from "./tab-operations.ts";

export type FileOperations = ReturnType<typeof createFileOperations>;

/** Keeps what is open in step with the disk. */
export function createFileOperations(context: WorkbenchContext, tabs: TabOperations) {
  const { store, openFiles, toast } = context;
  const changes = new Emitter();

  return {
    /** Fires when files may have changed on disk. */
    onChanged: changes.subscribe,
    notifyChanged: () => void changes.emit(),

    /** After anything that may have changed files: a run, an undo, another program. */
    async reloadFiles() {
      const conflicts = await openFiles.reload();
      if (conflicts.length > 0) {
        toast("warn", translate("wb.app.diskConflictWarning", { paths: conflicts.join(", ") }));
      }
      // Comes after the reload, so listeners find the open files already updated, and also when
      // there were conflicts.
      changes.emit();
    },

    openFile(path: string, line?: number, kind: "file" | "diff" = "file") {
      // Without a local folder nothing opens. A location on a server gets a warning instead.
      const root = workingFolder(store.get());
      if (remoteLocation(store.get())) toast("warn", translate("wb.files.onServer"));
      else if (root)
        tabs.openEditor({ kind, root, path, jump: line === undefined ? undefined : { line, column: 1 } });
    },

    async saveActiveFile() {
      const tab = editorTab(store.get());
      if (!tab) return;
      try {
        // False means that nothing is announced: no toast and no change event.
        if (!(await openFiles.save(tab.root, tab.path))) return;
        toast("ok", translate("wb.app.fileSaved", { path: tab.path }));
        changes.emit();
      } catch (error) {
        toast("error", translate("wb.editor.saveFailed", { error: errorMessage(error) }));
      }
    },
  };
}
