/*
 * Keeps the list of projects in the settings document and offers the operations on it. Reads go
 * straight to document.current, and writes hand new arrays to document.change instead of editing
 * the old ones. Simple edits run through two helpers: add skips a path that is already listed, and
 * update skips one that isn't. A project is identified by its path, which hooks, schedules, MCP
 * servers and rule approvals refer to, so a move has to deal with all of these together.
 */
import { posix } from "node:path";
import { normalizeLintLoop } from "../../../shared/projects/lint-loop.ts";
import { maxProjectInstructions, type ProjectEntry } from "../../../shared/projects/project.ts";
import { remoteProjectPath } from "../../../shared/projects/ssh.ts";
import { folderName, maxCommandLength, readProjectActions, text } from "./project-fields.ts";
import type { SettingsDocument } from "./settings-document.ts";

/** Operations on a project that isn't there do nothing. */
export interface ProjectStore {
  /** Newest first, unless the person has sorted them. */
  projects(): readonly ProjectEntry[];
  getProject(path: string): ProjectEntry | undefined;
  addProject(path: string): Promise<void>;
  /** Returns the path under which it is listed. */
  addRemoteProject(connectionId: string, folder: string): Promise<string>;
  renameProject(path: string, name: string): Promise<void>;
  setProjectPinned(path: string, isPinned: boolean): Promise<void>;
  /** Projects that the list doesn't name follow in their old order. */
  reorderProjects(paths: readonly string[]): Promise<void>;
  /** For a folder that was moved. Returns false when nothing was changed. */
  relinkProject(oldPath: string, newPath: string): Promise<boolean>;
  removeProject(path: string): Promise<void>;
  setProjectInstructions(path: string, instructions: string): Promise<void>;
  setProjectEnvironment(path: string, setupScript: unknown, actions: unknown): Promise<void>;
  setProjectLintLoop(path: string, lintLoop: unknown): Promise<void>;
  /** Whether the person has accepted the rules that the project itself brings. */
  isRuleProjectApproved(path: string): boolean;
  approveRuleProject(path: string): Promise<void>;
}

/** The MCP servers of other projects go with them, as no page would list them and their secrets. */
export const keepOnly = (projects: readonly ProjectEntry[], { current }: SettingsDocument) => ({
  projects,
  mcpServers: current.mcpServers.filter(
    ({ projectPath }) => projectPath === undefined || projects.some(({ path }) => path === projectPath),
  ),
});

/**
 * The store holds no copy of the list. projects() reads the document anew on each call, so a list
 * taken before an await may be outdated after it.
 */
export function createProjectStore(document: SettingsDocument): ProjectStore {
  const projects = () => document.current.projects;
  // Paths are compared exactly as they were given, without any normalizing.
  const getProject = (path: string) => projects().find((project) => project.path === path);

  // Adding a listed path again neither renames the project nor moves it to the front. This keeps
  // each path unique, which getProject relies on, as it returns the first match.
  const add = async (project: ProjectEntry): Promise<void> => {
    if (!getProject(project.path)) await document.change({ projects: [project, ...projects()] });
  };
  /** A field whose value is undefined is removed. */
  const update = async (path: string, fields: Partial<ProjectEntry>): Promise<void> => {
    // Without this check, an unknown path would still cause a write of an unchanged list.
    if (!getProject(path)) return;
    // Fields are spread last, so that a value of undefined also replaces the old one.
    const change = (project: ProjectEntry) => (project.path === path ? { ...project, ...fields } : project);
    await document.change({ projects: projects().map(change) });
  };

  return {
    projects,
    getProject,
    addProject: (path) => add({ path, name: folderName(path) }),
    async addRemoteProject(connectionId, folder) {
      const path = remoteProjectPath(connectionId, folder);
      const connection = document.current.sshConnections.find(({ id }) => id === connectionId);
      // The folder "src" gives "src". For "/" the base name is empty, so the connection's name is
      // used, or the folder itself if the connection isn't known.
      const name = posix.basename(folder) || connection?.name || folder;
      await add({ path, name, remote: { connectionId, path: folder } });
      // Also returned when the project was listed before, so the caller can open it either way.
      return path;
    },
    async renameProject(path, givenName) {
      // A name that is empty after cleaning leaves the old one in place.
      const name = text(givenName, 80);
      if (name !== "") await update(path, { name });
    },
    // False is turned into undefined, so that an unpinned project has no such field.
    setProjectPinned: (path, isPinned) => update(path, { pinned: isPinned || undefined }),
    async reorderProjects(paths) {
      // The set drops repeated paths, and the empty list drops unknown ones: /c, /gone, /c yields
      // just the project at /c.
      const named = [...new Set(paths)].flatMap((path) => getProject(path) ?? []);
      // The filter compares objects, not paths. This works because the named projects come from
      // the same list.
      await document.change({
        projects: [...named, ...projects().filter((project) => !named.includes(project))],
      });
    },
    async relinkProject(oldPath, newPath) {
      const project = getProject(oldPath);
      // A taken target would leave two projects with one path. Moving a project to its own path
      // ends here as well.
      if (!project || getProject(newPath)) return false;
      const { hooks, schedules, mcpServers, approvedRuleProjects } = document.current;
      // A name that still equals the old folder's name follows the folder, while one that the
      // person gave stays.
      const name = project.name === folderName(oldPath) ? folderName(newPath) : project.name;
      // Entries of other projects, and those without a project, are passed on unchanged.
      const follow = <Entry extends { readonly projectPath?: string }>(entries: readonly Entry[]) =>
        entries.map((entry) => (entry.projectPath === oldPath ? { ...entry, projectPath: newPath } : entry));
      // Everything goes into a single change, so that no entry refers to a path that has already
      // left the list.
      await document.change({
        projects: projects().map((entry) => (entry === project ? { ...entry, path: newPath, name } : entry)),
        hooks: follow(hooks),
        schedules: follow(schedules),
        mcpServers: follow(mcpServers),
        // What lies at the new place may have other rules.
        approvedRuleProjects: approvedRuleProjects.filter((path) => path !== oldPath),
      });
      return true;
    },
    // keepOnly receives the list without this project, so its MCP servers no longer find their
    // path and are dropped in the same change.
    removeProject: (path) =>
      document.change(
        keepOnly(
          projects().filter((project) => project.path !== path),
          document,
        ),
      ),
    // Trimming only decides whether there is any text. What is stored keeps its outer spaces, up
    // to the maximum length.
    setProjectInstructions: (path, instructions) =>
      update(path, {
        instructions: instructions.trim() === "" ? undefined : instructions.slice(0, maxProjectInstructions),
      }),
    // Script and actions are replaced together, so a caller that changes one has to pass the other
    // along. An empty result removes the field.
    async setProjectEnvironment(path, setupScript, input) {
      const actions = readProjectActions(input);
      await update(path, {
        setupScript: text(setupScript, maxCommandLength) || undefined,
        actions: actions.length > 0 ? actions : undefined,
      });
    },
    async setProjectLintLoop(path, input) {
      const lintLoop = normalizeLintLoop(input);
      // A loop without commands is removed even if it is enabled, as it would have nothing to run.
      await update(path, { lintLoop: lintLoop?.commands.length ? lintLoop : undefined });
    },
    isRuleProjectApproved: (path) => document.current.approvedRuleProjects.includes(path),
    async approveRuleProject(path) {
      const { approvedRuleProjects } = document.current;
      // Keeps each path in the list once, and saves a write.
      if (approvedRuleProjects.includes(path)) return;
      await document.change({ approvedRuleProjects: [...approvedRuleProjects, path] });
    },
  };
}
