import type { AgentMode } from "../../../shared/settings/preferences.ts";
import type { PublicProject, PublicSettings } from "../../../shared/settings/public-settings.ts";
import type { RemoteLocation, ThreadState, ThreadSummary } from "../../../shared/threads/thread.ts";
import type { WorkbenchState } from "./state.ts";
import { type EditorTab, isEditorTab, isSessionTab, type SessionTab, type WorkbenchTab } from "./tabs.ts";

/*
 * Selectors. Each returns a part of the state or a primitive, so that components can use it with `useStore`.
 */

export const activeTab = ({ tabs, activeKey }: WorkbenchState): WorkbenchTab | undefined =>
  tabs.find(({ key }) => key === activeKey);

export function sessionTab({ tabs, sessionKey }: WorkbenchState): SessionTab | undefined {
  const tab = tabs.find(({ key }) => key === sessionKey);
  return isSessionTab(tab) ? tab : undefined;
}

export function editorTab(state: WorkbenchState): EditorTab | undefined {
  const tab = activeTab(state);
  return isEditorTab(tab) ? tab : undefined;
}

export const isSessionVisible = (state: WorkbenchState): boolean => isSessionTab(activeTab(state));

export function activeThreadId(state: WorkbenchState): string | undefined {
  const tab = sessionTab(state);
  return tab?.kind === "thread" ? tab.threadId : undefined;
}

export function activeRace(state: WorkbenchState): string | undefined {
  const tab = sessionTab(state);
  return tab?.kind === "race" ? tab.group : undefined;
}

export const activeThread = (state: WorkbenchState): ThreadState | undefined =>
  state.threadStates.get(activeThreadId(state) ?? "");

/** A running task keeps the mode that it runs in, whatever was chosen in another tab since. */
export function shownMode(state: WorkbenchState): AgentMode {
  const thread = activeThread(state);
  return (thread?.running && thread.summary.lastMode) || state.mode;
}

/**
 * The mode for a message that was not just written. What was last chosen for another task doesn't count, unless
 * the former mode is no longer allowed.
 */
export function modeToGoOnIn(
  state: WorkbenchState,
  threadId: string,
  former: AgentMode | undefined,
): AgentMode {
  const { modeOverrides, settings } = state;
  const isAllowed = (mode: AgentMode | undefined) => mode && (!settings || isModeAllowed(mode, settings));
  return [modeOverrides.get(threadId), former].find(isAllowed) ?? state.mode;
}

export function isModeAllowed(mode: AgentMode, { managed, fullAccessLocked }: PublicSettings): boolean {
  return (managed.allowedModes?.includes(mode) ?? true) && !(mode === "full" && fullAccessLocked);
}

export const isConnected = ({ settings, listError }: WorkbenchState): boolean =>
  settings?.hasKey === true && listError === "";

/** Undefined while an editor or a comparison is in front of it. */
export const shownThreadId = (state: WorkbenchState): string | undefined => {
  const tab = activeTab(state);
  return tab?.kind === "thread" ? tab.threadId : undefined;
};

/** Joined into a string, so that a task that only streams renders nothing that asks who is running. */
export const runningIds = ({ threadStates }: WorkbenchState): string =>
  [...threadStates.values()].flatMap(({ running, summary }) => (running ? summary.id : [])).join(" ");

export const raceMembers = (state: WorkbenchState, group: string): readonly ThreadSummary[] =>
  state.summaries.filter(({ raceGroup }) => raceGroup === group);

export const findProject = (state: WorkbenchState, path: string | undefined): PublicProject | undefined =>
  state.settings?.projects.find((project) => project.path === path);

export const environmentOf = (project: PublicProject | undefined): string =>
  project?.remote?.connectionId ?? "local";

export const hasLiveWorktree = ({ worktree }: ThreadSummary): boolean =>
  worktree !== undefined && !worktree.removed;

/** The project of the shown task, or the one chosen for the next. */
export const projectEntry = (state: WorkbenchState): PublicProject | undefined =>
  findProject(state, activeThread(state)?.summary.projectPath ?? state.selectedProject);

/** The location on a server that the window works on, if it does. */
export function remoteLocation(state: WorkbenchState): RemoteLocation | undefined {
  const thread = activeThread(state);
  if (thread) return thread.summary.remote;
  return hasEnvironmentMismatch(state) ? undefined : findProject(state, state.selectedProject)?.remote;
}

/** The chosen project is not in the chosen environment. */
export function hasEnvironmentMismatch(state: WorkbenchState): boolean {
  const project = findProject(state, state.selectedProject);
  if (activeThread(state) || state.noFolder || !project) return false;
  return environmentOf(project) !== state.environment;
}

/** The folder on this computer that files, search, terminal and review show. */
export function workingFolder(state: WorkbenchState): string | undefined {
  const summary = activeThread(state)?.summary;
  if (summary) {
    if (summary.remote) return undefined;
    return summary.worktree?.removed ? summary.projectPath : summary.cwd;
  }
  if (state.noFolder || remoteLocation(state) || hasEnvironmentMismatch(state)) return undefined;
  return state.selectedProject;
}
