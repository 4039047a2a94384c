/*
 * Adds, changes, relinks and removes projects, and looks into their folders for Git, instructions
 * and checks. Handlers that change a project write to the settings store and answer with the
 * public settings read afterwards. Those that only look into a folder first make sure that it is
 * on this computer and responds, and otherwise give an empty answer. Removing and relinking also
 * involve the engine, whose tasks have to be dealt with before the stored project changes.
 */
import { dirname } from "node:path";
import type { Handlers } from "../../bridge/operations.ts";
import { askFolder } from "../../shared/node/ask-folder.ts";
import type { ProjectGitInfo } from "../../shared/projects/git-status.ts";
import { moveProjectKeys } from "../../shared/settings/move-project-keys.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import type { Engine } from "../engine/engine.ts";
import type { McpServerManager } from "../engine/mcp/mcp-server-manager.ts";
import { requireFolder } from "../workspace/files/file-errors.ts";
import { findInstructions } from "../workspace/files/find-instructions.ts";
import { suggestChecks } from "../workspace/files/suggest-checks.ts";
import { ensureRepository } from "../workspace/git/first-commit.ts";
import { hasCommits, isWorkTree } from "../workspace/git/run-git.ts";
import type { Confirm } from "./support/confirm.ts";
import { forgetMcpPermissions } from "./support/forget-mcp-permissions.ts";
import { type ProjectPicker, pickProjectFolder } from "./support/pick-project-folder.ts";
import { saveEnvironment, saveLintLoop } from "./support/project-commands.ts";

export interface ProjectServices extends ProjectPicker {
  readonly settings: SettingsStore;
  /**
   * Only the members used here are asked for, so a small object can take the engine's place in
   * tests.
   */
  readonly engine: Pick<Engine, "relinkProjectThreads" | "runningThreads" | "stopThread">;
  readonly mcp: Pick<McpServerManager, "dropObsoleteServers">;
  readonly confirm: Confirm;
}

export function projectHandlers(services: ProjectServices): Handlers<"projects"> {
  const { settings, engine, mcp } = services;
  /** A project on a server has no folder here. */
  const isLocal = (path: string) => {
    const project = settings.getProject(path);
    return project !== undefined && !project.remote;
  };
  // For a project on a server the first condition already fails, and its path is never looked up
  // on this computer.
  const canRead = async (path: string) => isLocal(path) && (await askFolder(path)) !== "silent";
  const gitInfo = async (folder: string): Promise<ProjectGitInfo> => {
    const isGitRepo = await isWorkTree(folder);
    // Commits are looked for only inside a work tree; elsewhere the answer is false without
    // running the second check.
    return { isGitRepo, hasCommits: isGitRepo && (await hasCommits(folder)) };
  };

  return {
    async addProject() {
      const title = translate("core.main.dialogs.pickProjectFolderTitle");
      const picked = await pickProjectFolder(services, { title });
      if (!picked) return null;
      const { folder, existing } = picked;
      // A folder that is already listed isn't added again. The answer names the existing project
      // and suggests no instructions.
      if (existing) return { settings: await settings.publicSettings(), existing };
      await settings.addProject(folder);
      const suggestedInstructions = await findInstructions(folder);
      return {
        settings: await settings.publicSettings(),
        ...(suggestedInstructions && { suggestedInstructions }),
      };
    },

    async renameProject(path, name) {
      await settings.renameProject(path, name);
      return settings.publicSettings();
    },
    async pinProject(path, isPinned) {
      await settings.setProjectPinned(path, isPinned);
      return settings.publicSettings();
    },
    async reorderProjects(paths) {
      await settings.reorderProjects(paths);
      return settings.publicSettings();
    },
    async removeProject(path) {
      // The sidebar no longer lists them, so nobody could answer or stop them there.
      const running = engine.runningThreads().filter(({ projectPath }) => projectPath === path);
      // The tasks are stopped while the project is still in the settings; if a stop fails, the
      // project stays in the list.
      await Promise.all(running.map(({ id }) => engine.stopThread(id)));
      await settings.removeProject(path);
      // Both this and the next step go by the settings, so they have to follow the removal: first
      // permissions without a server are forgotten, then the processes of servers that are gone
      // are ended.
      await forgetMcpPermissions(settings);
      await mcp.dropObsoleteServers();
      return settings.publicSettings();
    },

    async relinkProject(path) {
      const project = settings.getProject(path);
      if (!project) throw new Error(translate("core.main.errors.notAddedProject"));
      if (project.remote) throw new Error(translate("core.ssh.errors.relinkRemote"));
      const title = translate("core.main.dialogs.relinkProjectFolderTitle");
      // The project's own path is passed along so that choosing its present folder doesn't count
      // as a clash with a listed project. That case is handled below as no change.
      const picked = await pickProjectFolder(services, { title, defaultPath: dirname(path) }, path);
      if (!picked) return { settings: null };
      const { folder, existing } = picked;
      if (existing) throw new Error(translate("core.main.errors.projectFolderAlreadyListed"));
      if (folder === path) return { settings: await settings.publicSettings() };
      // The engine moves the threads first and can refuse. Nothing has been stored by then, so a
      // refusal leaves the project and its preferences as they were.
      if (!(await engine.relinkProjectThreads(path, folder))) {
        throw new Error(translate("core.main.errors.projectTasksRunning"));
      }
      // Some preferences have the path in their keys, such as "project:/old::docs::search".
      // Without moving them too, permissions and disabled skills or rules would stay behind under
      // the old path.
      await Promise.all([
        settings.relinkProject(path, folder),
        settings.setPreferences(moveProjectKeys(settings.ownPrefs(), path, folder)),
      ]);
      return { settings: await settings.publicSettings(), path: folder };
    },

    projectGitInfo: async (path) =>
      (await canRead(path)) ? gitInfo(path) : { isGitRepo: false, hasCommits: false },
    async initProjectGit(path) {
      if (!isLocal(path)) {
        // A path that isn't local is either a project on a server or no project at all, and each
        // gets its own message.
        const isRemote = settings.getProject(path) !== undefined;
        throw new Error(
          translate(isRemote ? "core.ssh.errors.localOnly" : "core.main.errors.notAddedProject"),
        );
      }
      // A project can outlive its folder, so this is checked before Git is asked to set up a
      // repository there.
      await requireFolder(path);
      await ensureRepository(path);
      return gitInfo(path);
    },

    async setProjectInstructions(path, instructions) {
      await settings.setProjectInstructions(path, instructions);
      return settings.publicSettings();
    },
    // Null stands for both cases: the folder can't be read here, or it holds no instructions.
    detectProjectInstructions: async (path, fileName) =>
      ((await canRead(path)) && (await findInstructions(path, fileName))) || null,

    async saveProjectEnvironment(environment) {
      // Checking the commands and asking the person happen in here. A refusal throws, so no
      // settings are returned.
      await saveEnvironment(services, environment);
      return { settings: await settings.publicSettings() };
    },
    detectProjectLintCommands: async (path) => ((await canRead(path)) ? suggestChecks(path) : []),
    async saveProjectLintLoop({ path, lintLoop }) {
      // As with the environment, new commands need a yes before they are kept, while an empty list
      // removes the loop without a question.
      await saveLintLoop(services, path, lintLoop);
      return { settings: await settings.publicSettings() };
    },
  };
}
