/*
 * Builds one window's store and its groups of operations, connects them with each other, the
 * panels and the commands, and returns them as one object. `open` brings it to life: it subscribes
 * to the bridge, the store and the page, starts the loading, and returns the function that undoes
 * the subscriptions. From then on bridge messages go to the pushes and the panels. Each change of
 * the store goes through `followState`, which compares it with the state before and calls back for
 * what must be loaded, announced or cleared.
 */
import type { Orvane } from "../../../bridge/orvane.ts";
import { formatAccelerator } from "../../../shared/settings/accelerators.ts";
import { effectiveShortcut, type ShortcutCommandId } from "../../../shared/settings/shortcuts.ts";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { closeDialogs } from "../../base/controls/overlays.ts";
import { createStore } from "../../base/state/store.ts";
import { OpenFiles } from "../../panels/editor/open-files.ts";
import type { PanelHost } from "../../panels/panel.ts";
import { detailTabsOf } from "../panels/detail-tabs.ts";
import { createHostState } from "../panels/host-state.ts";
import { createPanels } from "../panels/panel-table.ts";
import { checkUpdates } from "./check-updates.ts";
import { generalRunners, tabRunners, taskRunners, viewRunners } from "./command-runners.ts";
import {
  buildCommands,
  type CommandEntry,
  type CommandRunners,
  createCommandRun,
  makeWay,
  runNamedCommand,
  type WindowCommands,
  withExtraCommands,
} from "./commands.ts";
import type { WorkbenchContext } from "./context.ts";
import { createConversationOperations } from "./conversation-operations.ts";
import {
  activeRace,
  activeThread,
  activeThreadId,
  findProject,
  isConnected,
  shownThreadId,
} from "./derived.ts";
import { createFileOperations } from "./file-operations.ts";
import { forgetCorrections } from "./forget-corrections.ts";
import { createLayoutOperations } from "./layout-operations.ts";
import { createProjectActions } from "./project-actions.ts";
import { createProjectChoice } from "./project-choice.ts";
import { createPushes } from "./pushes.ts";
import { createStartup } from "./startup.ts";
import { initialState, type WorkbenchState } from "./state.ts";
import { createTabOperations } from "./tab-operations.ts";
import { createThreadActions } from "./thread-actions.ts";
import { createThreadCommands } from "./thread-commands.ts";

const toastMs = { ok: 2200, warn: 5000, error: 5000 };

export type Workbench = ReturnType<typeof createWorkbench>;

/**
 * Everything that a main or task window knows and can do, outside React. Components select parts of
 * the state and call these operations; each operation reads what is true when it runs.
 */
export function createWorkbench(orvane: Orvane, parts: Pick<WorkbenchContext, "drafts" | "shownTasks">) {
  const store = createStore(initialState());
  const toast: WorkbenchContext["toast"] = (tone, text) => {
    store.set({ toast: { tone, text } });
    setTimeout(() => {
      // Timers of earlier toasts keep running, so each clears the toast only while its own text is
      // there. When an ok toast is replaced after 1,000 ms by an error, the first timer fires at
      // 2,200 ms, finds another text and leaves it.
      if (store.get().toast?.text === text) store.set({ toast: undefined });
    }, toastMs[tone]);
  };
  // The editor code is imported when this function is called, not together with this module, so a
  // window can be built without it.
  const openFiles = new OpenFiles(
    orvane,
    async () => (await import("../../panels/editor/monaco.ts")).createModel,
  );
  const context: WorkbenchContext = { store, orvane, toast, openFiles, ...parts };

  const tabs = createTabOperations(context);
  const files = createFileOperations(context, tabs);
  const choice = createProjectChoice(context);
  const layout = createLayoutOperations(store, files.notifyChanged);
  const conversation = createConversationOperations(context, tabs, files);
  const threads = createThreadActions(context, tabs);
  const threadCommands = createThreadCommands(context, tabs, threads);
  const projects = createProjectActions(context, tabs, choice);
  // These callbacks name `startup`, `commandRun` and `windowCommands`, which are declared further
  // down. That works because the names are read when a callback runs; calling one while the
  // workbench is still being built would throw.
  const pushes = createPushes(context, tabs, {
    onRunsEnded: () => {
      void files.reloadFiles();
      void startup.refreshAccount();
    },
    onCommand: (name) => runNamedCommand(name, commandRun, windowCommands),
  });
  const startup = createStartup(context, tabs, choice, pushes);

  const openSettings = (settingsSection = "account") => store.set({ settingsOpen: true, settingsSection });

  const host: PanelHost = {
    orvane,
    state: createHostState(store),
    toast,
    onFilesChanged: files.onChanged,
    reloadFiles: files.reloadFiles,
    notifyFilesChanged: files.notifyChanged,
    saveActiveFile: files.saveActiveFile,
    openEditor: tabs.openEditor,
    openFile: (path, line) => files.openFile(path, line),
    openDiff: (path) => files.openFile(path, undefined, "diff"),
    openThread: tabs.openThread,
    openTarget: conversation.openTarget,
    openSettings,
    showDetailTab: layout.showPanelTab,
    showSideView: layout.showSideView,
    // The window takes over the settings that the bridge answers with, not the change that was
    // asked for.
    setPreferences: async (change) => startup.applySettings(await orvane.setPreferences(change)),
    askAboutSelection: conversation.askAboutSelection,
    refreshAccount: startup.refreshAccount,
    respondApproval: conversation.respondApproval,
    askToFix: conversation.askToFix,
  };
  const panels = createPanels(host, openFiles);
  const detailTabs = detailTabsOf(panels);

  // Later sources win when two of them name the same command, so a panel's runner would replace
  // one from the groups above it.
  const runners: CommandRunners = Object.assign(
    generalRunners(context, openSettings),
    taskRunners(context, conversation, threadCommands),
    tabRunners(context, tabs, detailTabs),
    viewRunners(context, layout, startup),
    ...panels.map(({ commands }) => commands),
  );
  // Built anew for each call from the given state, and the panels are asked for their extra
  // commands each time, so the list must not be kept for later.
  const listCommands = (state: WorkbenchState): readonly CommandEntry[] =>
    withExtraCommands(
      buildCommands(state, runners, state.settings?.shortcuts ?? {}),
      panels.flatMap((panel) => panel.listExtraCommands?.() ?? []),
    );
  const commandRun = createCommandRun(store, listCommands);

  const goToTab = (number: number) => () => {
    // `makeWay` is asked when the command runs, not when it is built, and a refusal leaves the
    // tabs as they are.
    if (makeWay()) tabs.activateNumber(number);
  };
  const setFullScreen = (isFullScreen: boolean) => () => store.set({ isFullScreen });
  const windowCommands: WindowCommands = {
    openThread(threadId) {
      closeDialogs();
      tabs.openThread(threadId);
    },
    "goto-tab-1": goToTab(1),
    "goto-tab-2": goToTab(2),
    "goto-tab-3": goToTab(3),
    "goto-tab-4": goToTab(4),
    "goto-tab-5": goToTab(5),
    "goto-tab-6": goToTab(6),
    "goto-tab-7": goToTab(7),
    "goto-tab-8": goToTab(8),
    "window-fullscreen-on": setFullScreen(true),
    "window-fullscreen-off": setFullScreen(false),
    "prefs-changed": () => void startup.reloadSettings(),
    "models-changed": () => void startup.loadModels(),
    "policy-changed": () => void startup.reloadSettings().then(startup.reloadModels),
    "sign-out": () => {
      if (!makeWay()) return;
      // Without a key, or before the settings are loaded, the account section opens instead of the
      // question whether to sign out.
      if (!store.get().settings?.hasKey) openSettings();
      else store.set({ signOutQuestion: true });
    },
    "check-updates": () => void checkUpdates(context),
    "show-shortcuts": () => {
      if (makeWay()) openSettings("shortcuts");
    },
    "shortcut-failed": () => toast("warn", translate("wb.app.globalShortcutFailed")),
    "quick-shortcut-failed": () => toast("warn", translate("wb.app.quickShortcutFailed")),
  };

  return {
    store,
    orvane,
    openFiles,
    toast,
    tabs,
    files,
    choice,
    layout,
    conversation,
    threads,
    projects,
    startup,
    panels,
    detailTabs,
    openSettings,
    listCommands,
    runCommand: commandRun.runOnce,

    /** The keys of a command, as the person reads them; empty when it has none. */
    shortcutLabel: (id: ShortcutCommandId) =>
      formatAccelerator(effectiveShortcut(id, store.get().settings?.shortcuts ?? {}), detectPlatform()),

    /** Subscribes the window to everything it follows, and loads what it shows first. */
    open(threadId: string | null): () => void {
      const onFocus = () => {
        void files.reloadFiles();
        // Another window may have changed them.
        void startup.reloadSettings();
      };
      // The follower takes its first reading here, before anything is subscribed or loaded.
      // Whatever the start brings to the front then counts as a change and gets loaded; a later
      // first reading could miss it.
      const follow = followState(store.get(), {
        shownTabChanged: () => void pushes.loadShown(),
        shownTaskChanged: parts.shownTasks.show,
        choicesChanged: () => store.set({ sendError: "" }),
        pullRequestChanged: () => void threadCommands.refreshPullRequest(),
      });
      const ends = [
        orvane.onUpdate((message) => {
          pushes.receive(message);
          for (const panel of panels) panel.receive?.(message);
        }),
        store.subscribe(() => follow(store.get())),
        forgetCorrections(context),
        ...panels.flatMap((panel) => panel.start?.() ?? []),
      ];
      window.addEventListener("focus", onFocus);
      // Listening in the capture phase lets commands see a key before the focused element does.
      // The removal below has to pass the same flag, or the listener would stay.
      window.addEventListener("keydown", commandRun.onKeyDown, true);
      void pushes.loadPending();
      void startup.start(threadId);
      return () => {
        for (const end of ends) end();
        window.removeEventListener("focus", onFocus);
        window.removeEventListener("keydown", commandRun.onKeyDown, true);
      };
    },
  };
}

/**
 * What the follower reports. The store has already changed when these are called, and a single
 * change can set off several of them.
 */
interface Followed {
  shownTabChanged(): void;
  shownTaskChanged(threadId: string | undefined): void;
  pullRequestChanged(): void;
  /** The next message would be sent with something else than the last one, or what was in its way is gone. */
  choicesChanged(): void;
}

/** Tells when something changed that has to be loaded. */
function followState(initial: WorkbenchState, followed: Followed): (state: WorkbenchState) => void {
  // Puts what is watched into plain values, so that a new state object with the same content
  // counts as unchanged. The number of summaries is part of `shown` because a tab can be in front
  // before its task is listed: going from 0 to 2 tasks asks for loading again under the same tab.
  const read = (state: WorkbenchState) => ({
    shown: `${activeThreadId(state)} ${activeRace(state)} ${state.summaries.length}`,
    shownTask: shownThreadId(state),
    pullRequest: `${activeThreadId(state)} ${activeThread(state)?.summary.pr?.url}`,
  });
  let before = read(initial);
  let choices = messageChoices(initial);
  let obstacles = messageObstacles(initial);
  return (state) => {
    const now = read(state);
    const last = before;
    // Kept before any callback runs, because a callback may write to the store and lead back into
    // this function. The inner call then compares with the new values and doesn't report the same
    // change twice.
    before = now;
    if (now.shown !== last.shown) followed.shownTabChanged();
    if (now.shownTask !== last.shownTask) followed.shownTaskChanged(now.shownTask);
    if (now.pullRequest !== last.pullRequest) followed.pullRequestChanged();
    const [lastChoices, lastObstacles] = [choices, obstacles];
    choices = messageChoices(state);
    obstacles = messageObstacles(state);
    // Only an obstacle that goes away counts. From [false, false] to [true, false] a folder has
    // gone missing and the reason stays; from [true, false] to [false, false] it is back and the
    // reason is cleared.
    const isCleared = obstacles.some((isThere, index) => !isThere && lastObstacles[index]);
    if (isCleared || choices.some((choice, index) => choice !== lastChoices[index]))
      followed.choicesChanged();
  };
}

/**
 * Compared entry by entry with `!==`. A list or an override object therefore counts as changed
 * when it is replaced, even by an equal one, and goes unnoticed when it is altered in place. The
 * order must be the same on each call, since old and new are paired by position.
 */
const messageChoices = (state: WorkbenchState): readonly unknown[] => [
  state.selectedProject,
  state.noFolder,
  state.environment,
  state.modelId,
  state.raceModels,
  state.mode,
  state.effort,
  state.budget,
  state.modelOverrides,
  state.effortOverrides,
  state.budgetOverrides,
];

/** The window often learns of them only after a message was refused, which must not hide the reason. */
const messageObstacles = (state: WorkbenchState): readonly boolean[] => [
  findProject(state, state.selectedProject)?.missing === true,
  !isConnected(state),
];
