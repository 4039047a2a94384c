/*
 * Carries out what can be done to a project, from the entries of its menu to adding, removing and
 * setting up Git or instructions. Most actions call `orvane`, put the settings it returns into the
 * store, and only then select a project, close tabs or show a toast, because those steps look the
 * project up in the store. Relinking and removing close the editor tabs under the old folder, so
 * `run` refuses both while one of them has unsaved changes.
 */
import type { InstructionFileName } from "../../../shared/projects/project.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { copyToClipboard } from "../../base/copy-to-clipboard.ts";
import { lastSegment } from "../../base/format/folder-label.ts";
import type { WorkbenchContext } from "./context.ts";
import { findProject } from "./derived.ts";
import type { ProjectChoice } from "./project-choice.ts";
import type { TabOperations } from "./tab-operations.ts";
import { isEditorTab, raceTabKey, threadTabKey } from "./tabs.ts";

export type ProjectMenuAction =
  "new-task" | "rename" | "relink" | "pin" | "unpin" | "reveal" | "copy-path" | "remove";

export function createProjectActions(
  { store, orvane, openFiles, toast }: WorkbenchContext,
  tabs: TabOperations,
  choice: ProjectChoice,
) {
  // Finds tabs rooted in the folder itself or in one below it. The added slash keeps `/work/app`
  // from matching `/work/app-old`.
  const editorTabsUnder = (path: string) =>
    store
      .get()
      .tabs.filter(isEditorTab)
      .filter(({ root }) => root === path || root.startsWith(`${path}/`));
  const hasUnsavedFiles = (path: string) =>
    editorTabsUnder(path).some((tab) => openFiles.isDirty(tab.root, tab.path));

  const relink = async (path: string) => {
    const answer = await orvane.relinkProject(path);
    if (!answer.ok) return toast("error", answer.error);
    // An answer without settings or a path changes nothing, and no message appears.
    if (!answer.settings || !answer.path) return;
    // Must come before `select` and `findProject`, which look for the new path in these settings.
    store.set({ settings: answer.settings });
    // Compared with the old path: the selection follows the project to its new folder, while
    // another selected project stays.
    if (store.get().selectedProject === path) choice.select(answer.path);
    // These tabs still have the old folder as their root.
    tabs.closeTabs(new Set(editorTabsUnder(path).map(({ key }) => key)));
    const name = findProject(store.get(), answer.path)?.name ?? answer.path;
    toast("ok", translate("wb.app.projectRelinkedToast", { name }));
  };

  return {
    async run(action: ProjectMenuAction, path: string): Promise<void> {
      const project = findProject(store.get(), path);
      if (!project) return;
      switch (action) {
        case "new-task":
          choice.select(path);
          return tabs.newTask();
        case "rename":
          return store.set({ dialog: { kind: "rename-project", path, initial: project.name } });
        case "relink":
          if (hasUnsavedFiles(path)) {
            return toast("warn", translate("wb.app.unsavedFilesBeforeRelinkProject"));
          }
          return relink(path);
        case "pin":
        case "unpin":
          return store.set({ settings: await orvane.pinProject(path, action === "pin") });
        case "reveal": {
          const answer = await orvane.revealPath(path);
          return answer.ok ? undefined : toast("error", answer.error);
        }
        case "copy-path":
          // For a remote project, the path within `remote` is copied instead of the one by which
          // the list knows the project.
          return (await copyToClipboard(project.remote?.path ?? path))
            ? toast("ok", translate("wb.app.folderPathCopied"))
            : toast("error", translate("wb.common.copyFailed"));
        case "remove":
          if (hasUnsavedFiles(path)) {
            return toast("warn", translate("wb.app.unsavedFilesBeforeRemoveProject"));
          }
          // Only opens the dialog; the removal itself is done by `remove`.
          return store.set({ dialog: { kind: "remove-project", path } });
      }
    },

    async add() {
      const added = await orvane.addProject();
      if (!added) return;
      store.set({ settings: added.settings });
      // A folder that was listed already is selected where it stands. Otherwise the first project
      // is taken for the new one, which relies on new projects being put at the front.
      choice.select(added.existing ?? added.settings.projects[0]?.path);
      if (added.existing) toast("ok", translate("wb.app.projectAlreadyListed"));
      if (added.suggestedInstructions) store.set({ suggestedInstructions: added.suggestedInstructions });
    },

    /** Returns what is wrong with the folder, if anything. */
    async addRemote(connectionId: string, path: string): Promise<string | undefined> {
      const answer = await orvane.addRemoteProject({ connectionId, path });
      // On an error the dialog stays as it is, and the caller gets the text to show.
      if (!answer.ok) return answer.error;
      store.set({ settings: answer.settings, dialog: undefined });
      choice.select(answer.path);
      const name = findProject(store.get(), answer.path)?.name ?? path;
      toast("ok", translate("wb.app.remoteFolder.added", { name }));
      return undefined;
    },

    async rename(path: string, name: string) {
      store.set({ dialog: undefined });
      store.set({ settings: await orvane.renameProject(path, name) });
    },

    reorder: async (paths: readonly string[]) => store.set({ settings: await orvane.reorderProjects(paths) }),

    /** Its tasks stay on the disk; only what shows them closes. */
    async remove(path: string) {
      // Read before the call, so that tasks which a push drops from the list in the meantime still
      // get their tabs closed.
      const { summaries } = store.get();
      const settings = await orvane.removeProject(path);
      store.set({ settings });
      // Needs the new settings in the store, since it checks the selected project against them.
      choice.replaceRemoved();
      const threads = summaries.filter(({ projectPath }) => projectPath === path);
      // Closes the tabs of the project's tasks, of the comparisons they belong to and of its
      // files. Tasks of one comparison yield the same key, which the set holds once.
      tabs.closeTabs(
        new Set([
          ...threads.map(({ id }) => threadTabKey(id)),
          ...threads.flatMap(({ raceGroup }) => (raceGroup ? raceTabKey(raceGroup) : [])),
          ...editorTabsUnder(path).map(({ key }) => key),
        ]),
      );
      toast("ok", translate("wb.app.projectRemovedToast"));
    },

    async initGit(path: string) {
      const answer = await orvane.initProjectGit(path);
      store.set({ dialog: undefined });
      if (!answer.ok) return toast("error", answer.error);
      const { isGitRepo, hasCommits } = answer;
      // Another project may have been selected during the call, and its Git information must not
      // be overwritten.
      if (store.get().selectedProject === path) {
        // The worktree is switched on only for a repository with commits, the same condition under
        // which `loadGitInfo` lets it stay on.
        store.set({ gitInfo: { isGitRepo, hasCommits }, ...(isGitRepo && hasCommits && { worktree: true }) });
      }
      const name = findProject(store.get(), path)?.name ?? lastSegment(path);
      toast("ok", translate("wb.app.gitInit.done", { name }));
    },

    async saveSuggestedInstructions() {
      const { suggestedInstructions } = store.get();
      if (!suggestedInstructions) return;
      const { projectPath, content, sourceFile } = suggestedInstructions;
      // Cleared before the call, so that a second call meanwhile finds nothing to save.
      store.set({ suggestedInstructions: undefined });
      store.set({ settings: await orvane.setProjectInstructions(projectPath, content) });
      toast("ok", translate("wb.app.suggestedInstructionsSaved", { file: sourceFile }));
    },

    async suggestOtherInstructions(fileName: InstructionFileName) {
      const { suggestedInstructions } = store.get();
      if (!suggestedInstructions) return;
      const found = await orvane.detectProjectInstructions(suggestedInstructions.projectPath, fileName);
      // If nothing is found, the present suggestion stays.
      if (found) store.set({ suggestedInstructions: found });
    },
  };
}
