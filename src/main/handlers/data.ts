/*
 * Reports how much space the stored data takes, clears screen captures, and moves settings, tasks
 * and text between the app and files that the person picks. Paths come from the settings store or
 * from a dialog, and the work on the files is mostly left to the support functions. A dismissed
 * dialog is no error: the answer then has an empty path.
 */
import { readdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Handlers } from "../../bridge/operations.ts";
import type { Desktop } from "../../desktop/desktop.ts";
import type { DataFolder } from "../../shared/system/data-usage.ts";
import { translate } from "../../shared/texts/translate.ts";
import { fileSize, folderSize } from "../core/folder-size.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import type { Engine } from "../engine/engine.ts";
import { exportThreads } from "./support/export-threads.ts";
import type { FileDialogs } from "./support/file-dialogs.ts";
import { type ImportRules, readSettings, writeSettings } from "./support/transfer-settings.ts";

export interface DataServices {
  readonly settings: SettingsStore;
  readonly engine: Pick<Engine, "getThread" | "autoArchive" | "approvals">;
  readonly desktop: Pick<Desktop, "revealPath" | "trash">;
  readonly dialogs: FileDialogs;
  readonly importRules: ImportRules;
}

/**
 * Shared by both settings dialogs, though the import takes only the filters.
 */
const settingsFile = {
  defaultPath: "tavrino-settings.json",
  filters: [{ name: "JSON", extensions: ["json"] }],
};

export const dataHandlers = ({
  settings,
  engine,
  desktop,
  dialogs,
  importRules,
}: DataServices): Handlers<"data"> => ({
  async dataUsage() {
    const paths = {
      threads: await settings.threadsFolder(),
      snapshots: await settings.snapshotsDir(),
      worktrees: await settings.worktreesDir(),
      scratch: await settings.scratchDir(),
      engine: await settings.engineDir(),
      screens: await settings.screensDir(),
      audit: engine.approvals.log.file.path,
    };
    const folders = await Promise.all(
      Object.entries(paths).map(async ([name, path]): Promise<DataFolder> => {
        // Object.entries widens the names to string. The cast holds as long as the names in paths
        // are the keys of DataFolder.
        const key = name as DataFolder["key"];
        // The audit log is one file, while the other entries are folders whose content is added
        // up.
        const bytes = key === "audit" ? await fileSize(path) : await folderSize(path);
        return { key, label: translate(`core.main.dataFolders.${key}`), path, bytes };
      }),
    );
    return { folders, totalBytes: folders.reduce((total, { bytes }) => total + bytes, 0) };
  },

  async dataReveal() {
    await desktop.revealPath(await settings.threadsFolder());
    return true as const;
  },

  // Moves the content of the screens folder to the trash and leaves the folder itself in place.
  async cleanScreens() {
    const folder = await settings.screensDir();
    const removed = { count: 0, bytes: 0 };
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      const path = join(folder, entry.name);
      // Measured before the move, because nothing is left at this path afterwards.
      const bytes = entry.isDirectory() ? await folderSize(path) : await fileSize(path);
      await desktop.trash(path);
      // Counts top-level entries: a folder with ten files adds 1 here, but the size of all ten to
      // bytes.
      removed.count++;
      removed.bytes += bytes;
    }
    return removed;
  },

  archiveOldNow: async () => ({ archived: await engine.autoArchive(settings.prefs().autoArchiveDays) }),

  async exportSettings() {
    const title = translate("core.main.dialogs.exportSettingsTitle");
    const path = await dialogs.pickSavePath({ ...settingsFile, title });
    if (path) await writeSettings(path, settings);
    return { path: path ?? "" };
  },

  async importSettings() {
    const { filters } = settingsFile;
    const title = translate("core.main.dialogs.importSettingsTitle");
    const path = await dialogs.pickPath({ kind: "file", title, filters });
    // Without a path the counts are zero, so the answer has the same shape as after an import. The
    // settings are read afterwards and include what was imported.
    const imported = path
      ? await readSettings(path, settings, importRules)
      : { applied: 0, projects: 0, profiles: 0, path: "" };
    return { ...imported, settings: await settings.publicSettings() };
  },

  // Ids without a task are dropped, not reported. If none is left, the export rejects.
  async exportThreads(threadIds) {
    const threads = await Promise.all(threadIds.map((id) => engine.getThread(id)));
    // This is the imported function and not the method around it, as a method's name isn't in
    // scope in its own body.
    return exportThreads(
      threads.filter((thread) => thread !== undefined),
      dialogs,
    );
  },

  async saveTextFile({ content, defaultName, extension, label }) {
    // The extension reaches the dialog's filter, so it is checked before the dialog opens. "md"
    // passes, while ".md", "MD" and "tar.gz" are refused.
    if (!/^[a-z0-9]{1,8}$/.test(extension)) throw new Error(translate("core.main.errors.invalidRequest"));
    const path = await dialogs.pickSavePath({
      title: translate("menu.save"),
      defaultPath: defaultName,
      filters: [{ name: label ?? extension.toUpperCase(), extensions: [extension] }],
    });
    if (path) await writeFile(path, content);
    return { path: path ?? "" };
  },
});
