/*
 * Derives the narrower HostState that panels read from the workbench store. hostStateOf computes
 * it once for the initial value and again on each workbench notification, so changes flow in one
 * direction only and nothing set here reaches the workbench.
 */
import { createStore, type ReadonlyStore } from "../../base/state/store.ts";
import type { HostState } from "../../panels/panel.ts";
import {
  activeRace,
  activeThread,
  editorTab,
  projectEntry,
  remoteLocation,
  workingFolder,
} from "../workbench/derived.ts";
import type { WorkbenchState } from "../workbench/state.ts";

/** The part of a window's state that panels see. */
export function createHostState(workbench: ReadonlyStore<WorkbenchState>): ReadonlyStore<HostState> {
  const store = createStore(hostStateOf(workbench.get()));
  // All fields go in with one set, so a folder and the thread that goes with it change together.
  workbench.subscribe(() => store.set(hostStateOf(workbench.get())));
  return store;
}

const hostStateOf = (state: WorkbenchState): HostState => ({
  folder: workingFolder(state),
  isOnServer: remoteLocation(state) !== undefined,
  activeTabKey: state.activeKey,
  editorTab: editorTab(state),
  project: projectEntry(state),
  selectedProject: state.selectedProject,
  thread: activeThread(state),
  raceGroup: activeRace(state),
  summaries: state.summaries,
  threadStates: state.threadStates,
  approvals: state.approvals,
  settings: state.settings,
  models: state.models,
  account: state.account,
  accountError: state.accountError,
  refreshingAccount: state.refreshingAccount,
});
