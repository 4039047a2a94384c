/*
 * Keeps the choice of where a new task works: the environment, and a project in it or no folder.
 * `select` is the centre: it stores the project, takes over its environment and starts loading its
 * Git information, and the other operations go through it to settle on another project.
 * `projectOptions` and `shownProject` only read the state, one to build the list and the other to
 * find the value that fits the active tab.
 */
import type { PublicProject } from "../../../shared/settings/public-settings.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { DropdownOption } from "../../base/controls/dropdown.tsx";
import type { WorkbenchContext } from "./context.ts";
import { activeTab, environmentOf, findProject, raceMembers } from "./derived.ts";
import type { WorkbenchState } from "./state.ts";
import { isEditorTab } from "./tabs.ts";

/** Stands for "No folder" among the projects of a list. */
export const noFolderValue = "::tavrino-no-folder::";

export type ProjectChoice = ReturnType<typeof createProjectChoice>;

/** Where the next new task works. */
export function createProjectChoice({ store, orvane }: WorkbenchContext) {
  /** A worktree can be offered only if the project is a repository. */
  const loadGitInfo = async () => {
    const { selectedProject } = store.get();
    const project = findProject(store.get(), selectedProject);
    // Cleared at once, so that the previous project's answer doesn't stand for this one during the
    // call. It stays cleared for a missing or remote project.
    store.set({ gitInfo: undefined });
    if (!project || project.missing || project.remote) return;
    const gitInfo = await orvane.projectGitInfo(project.path);
    // Drops a late answer if another project has been selected since.
    if (store.get().selectedProject !== selectedProject) return;
    // Can only switch the worktree off; a repository with commits leaves the choice as it was.
    store.set({ gitInfo, ...(!(gitInfo.isGitRepo && gitInfo.hasCommits) && { worktree: false }) });
  };

  const select = (path: string | undefined) => {
    const project = findProject(store.get(), path);
    // An unknown path is stored as well, but the environment then stays the same.
    store.set({
      selectedProject: path,
      noFolder: false,
      ...(project && { environment: environmentOf(project) }),
    });
    void loadGitInfo();
  };

  return {
    select,
    loadGitInfo,

    chooseEnvironment(environment: string) {
      // "No folder" is offered only in the local environment, so choosing another one ends it.
      store.set({ environment, ...(environment !== "local" && { noFolder: false }) });
      const { settings, selectedProject } = store.get();
      const isFitting = (project: PublicProject) => environmentOf(project) === environment;
      const selected = findProject(store.get(), selectedProject);
      if (selected && isFitting(selected)) return;
      const next = settings?.projects.find((project) => isFitting(project) && !project.missing);
      if (next) select(next.path);
    },

    /** A server or project that was removed, perhaps in another window, can't stay chosen. */
    replaceRemoved() {
      const { settings, environment, selectedProject, noFolder } = store.get();
      if (!settings) return;
      const isKnown = environment === "local" || settings.sshConnections.some(({ id }) => id === environment);
      if (!isKnown) store.set({ environment: "local" });
      if (noFolder || findProject(store.get(), selectedProject)) return;
      const usable = settings.projects.filter(({ missing }) => !missing);
      const next = usable.find((project) => environmentOf(project) === environment) ?? usable[0];
      // The order is a usable project of the same environment, then any usable one, and a missing
      // one only if there is nothing else.
      const path = (next ?? settings.projects[0])?.path;
      // Without any projects both can be undefined, and then there is nothing to select anew.
      if (path !== selectedProject) select(path);
    },

    /** A value of `projectOptions`. */
    choose(value: string) {
      if (value === noFolderValue) store.set({ noFolder: true });
      else select(value);
    },
  };
}

/** The value of `projectOptions` that fits what the window shows. */
export function shownProject(state: WorkbenchState): string | undefined {
  const tab = activeTab(state);
  if (isEditorTab(tab)) {
    // The root may be a task's worktree, which isn't a listed project; the task's own project
    // counts then.
    return state.summaries.find(({ worktree }) => worktree?.path === tab.root)?.projectPath ?? tab.root;
  }
  const summary =
    tab?.kind === "race"
      ? raceMembers(state, tab.group)[0]
      : state.summaries.find(({ id }) => tab?.kind === "thread" && id === tab.threadId);
  return summary?.noFolder ? noFolderValue : summary?.projectPath;
}

/** The projects of the chosen environment: pinned ones first, then those worked on last. */
export function projectOptions({
  settings,
  summaries,
  environment,
}: Pick<WorkbenchState, "settings" | "summaries" | "environment">): readonly DropdownOption[] {
  const lastWork = new Map<string, number>();
  for (const { projectPath, updatedAt } of summaries) {
    // Keeps the latest time of each project: tasks at 100 and 300 give 300. Projects without tasks
    // count as 0 below.
    lastWork.set(projectPath, Math.max(updatedAt, lastWork.get(projectPath) ?? 0));
  }
  // The difference between the pins is 1, -1 or 0, and only 0 lets the times decide. Projects
  // whose folder is missing stay listed but disabled.
  const projects = (settings?.projects ?? [])
    .filter((project) => environmentOf(project) === environment)
    .toSorted(
      (a, b) =>
        Number(b.pinned ?? false) - Number(a.pinned ?? false) ||
        (lastWork.get(b.path) ?? 0) - (lastWork.get(a.path) ?? 0),
    )
    .map(({ path, name, missing }) => ({
      value: path,
      label: name,
      hint: missing ? translate("wb.app.projectFolderMissingHint", { path }) : path,
      ...(missing && { disabled: true }),
    }));
  if (environment !== "local") return projects;
  return [
    ...projects,
    { value: noFolderValue, label: translate("wb.app.noFolder"), hint: translate("wb.app.noFolderHint") },
  ];
}
