import type { Model } from "../../../shared/account/models.ts";
import { defaultPreferences } from "../../../shared/settings/preferences.ts";
import type { PublicSettings } from "../../../shared/settings/public-settings.ts";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { updatePolicyStore } from "../../base/state/policy.ts";
import { updatePreferenceStore } from "../../base/state/preferences.ts";
import type { WorkbenchContext } from "./context.ts";
import { findProject, isModeAllowed } from "./derived.ts";
import { noFolderValue, type ProjectChoice, shownProject } from "./project-choice.ts";
import type { Pushes } from "./pushes.ts";
import type { TabOperations } from "./tab-operations.ts";

const keychainWaitMs = 1500;
const pingWaitMs = 800;

export type Startup = ReturnType<typeof createStartup>;

/** Loads what a window shows first, and keeps its choices in step with the settings. */
export function createStartup(
  { store, orvane, toast }: WorkbenchContext,
  tabs: TabOperations,
  choice: ProjectChoice,
  pushes: Pushes,
) {
  const applySettings = (settings: PublicSettings) => {
    const before = store.get().settings;
    updatePreferenceStore(settings);
    updatePolicyStore(settings.managed);
    store.set((state) => ({
      settings,
      // A mode that the organisation or the person has locked meanwhile can't stay chosen.
      ...(isModeAllowed(state.mode, settings) ? undefined : { mode: settings.mode }),
      ...(!state.budgetTouched && { budget: settings.defaultBudgetUsd }),
    }));
    if (before) choice.replaceRemoved();
    // An organisation's defaults arrive only after signing in, and can change at any time.
    if (before && before.managed.revision !== settings.managed.revision) followPolicy(before, settings);
  };

  const followPolicy = (before: PublicSettings, settings: PublicSettings) => {
    const { locked, defaults } = settings.managed;
    // A restriction that is lifted must not put the window into a freer mode unnoticed.
    const setsMode = "mode" in locked || "mode" in defaults;
    followDefaults(setsMode ? before : { ...before, mode: settings.mode }, settings);
  };

  /** A default that has changed also holds for the next new task. */
  const followDefaults = (before: PublicSettings, settings: PublicSettings) => {
    const { mode, models } = store.get();
    if (settings.mode !== before.mode) store.set({ mode: settings.mode });
    if (settings.fullAccessLocked && !before.fullAccessLocked && mode === "full") {
      store.set({ mode: defaultPreferences.mode });
      void orvane.setPreferences({ mode: defaultPreferences.mode });
    }
    if (settings.effort !== before.effort) store.set({ effort: settings.effort });
    if (settings.defaultBudgetUsd !== before.defaultBudgetUsd) {
      store.set({ budgetTouched: true, budget: settings.defaultBudgetUsd });
    }
    if (settings.defaultWorktree !== before.defaultWorktree) {
      store.set({ worktree: settings.defaultWorktree });
    }
    if (settings.defaultModel !== before.defaultModel) {
      const isListed = models.some(({ id }) => id === settings.defaultModel);
      if (isListed || !settings.defaultModel) chooseModel(models, settings.defaultModel);
    }
  };

  const loadModels = async (): Promise<readonly Model[]> => {
    const stopWaiting = watchKeychain(orvane.ping, (keychainWait) => store.set({ keychainWait }));
    try {
      const { ok, models, error } = await orvane.listModels();
      store.set({ models, listError: ok ? "" : (error ?? "") });
      // The first listing may have failed, or the chosen model may have been switched off since.
      if (ok) chooseModel(models, store.get().modelId, store.get().settings?.defaultModel);
      return models;
    } finally {
      stopWaiting();
    }
  };

  const refreshAccount = async () => {
    store.set({ refreshingAccount: true });
    const answer = await orvane.getAccount();
    store.set({ refreshingAccount: false, accountError: answer.ok ? "" : answer.error });
    if (answer.ok) store.set({ account: answer.account });
  };

  const chooseModel = (models: readonly Model[], ...wanted: readonly (string | null | undefined)[]) => {
    const listed = wanted.find((id) => models.some((model) => model.id === id));
    store.set({ modelId: listed ?? models[0]?.id });
  };

  /** Keeps the chosen model if it is still listed. */
  const reloadModels = async () => {
    const models = await loadModels();
    const { modelId, settings } = store.get();
    chooseModel(models, modelId, settings?.defaultModel);
  };

  /** After another address or key, and after signing out, in this window or another. */
  const changeConnection = async (settings: PublicSettings) => {
    applySettings(settings);
    if (!settings.hasKey) {
      store.set({ account: undefined, settingsOpen: true });
      await loadModels();
      return;
    }
    const before = store.get().account;
    await reloadModels();
    await refreshAccount();
    // The previous account's figures must not stay on screen if the new one can't be read.
    if (store.get().account === before) store.set({ account: undefined });
  };

  const showFailedShortcuts = async () => {
    const status = await orvane.shortcutStatus();
    if (status.global) toast("warn", translate("wb.app.globalShortcutFailed"));
    if (status.quick) toast("warn", translate("wb.app.quickShortcutFailed"));
  };

  return {
    applySettings,
    loadModels,
    reloadModels,
    refreshAccount,
    changeConnection,

    async reloadSettings() {
      const settings = await orvane.getSettings();
      const before = store.get().settings;
      // The person may have signed in or out, or switched profiles, in another window.
      if (before && !isSameConnection(before, settings)) await changeConnection(settings);
      else applySettings(settings);
    },

    /** The task that the window was opened for is shown once its list is there and old tabs are back. */
    async start(threadId: string | null) {
      const settings = await orvane.getSettings();
      applySettings(settings);
      const project = settings.projects[0]?.path;
      store.set({
        mode: settings.mode,
        effort: settings.effort,
        budget: settings.defaultBudgetUsd,
        worktree: settings.defaultWorktree,
      });
      choice.select(project);
      if (!project) store.set({ noFolder: true });
      void showFailedShortcuts();

      pushes.mergeSummaries(await orvane.listThreads());
      tabs.restoreTabs();
      if (threadId && store.get().summaries.some(({ id }) => id === threadId)) tabs.openThread(threadId);
      const shown = shownProject(store.get());
      if (shown === noFolderValue || findProject(store.get(), shown)) choice.choose(shown ?? "");

      if (!settings.hasKey) return store.set({ settingsOpen: true });
      chooseModel(await loadModels(), settings.defaultModel);
      await refreshAccount();
    },

    /** After the person has saved something in the settings dialog. */
    changePreferences(settings: PublicSettings) {
      const before = store.get().settings;
      applySettings(settings);
      if (before) followDefaults(before, settings);
    },
  };
}

const isSameConnection = (one: PublicSettings, other: PublicSettings): boolean =>
  one.hasKey === other.hasKey &&
  one.gatewayUrl === other.gatewayUrl &&
  one.activeProfileId === other.activeProfileId;

/**
 * On a Mac the first use of a stored key makes the system prompt the person, which blocks the main process.
 * If a call is overdue and a ping gets no response either, the window says so.
 */
function watchKeychain(ping: () => Promise<unknown>, onChange: (isWaiting: boolean) => void): () => void {
  if (detectPlatform() !== "darwin") return () => {};
  let isOver = false;
  const timer = setTimeout(async () => {
    const isBlocked = await Promise.race([
      ping().then(() => false),
      new Promise<boolean>((resolve) => setTimeout(resolve, pingWaitMs, true)),
    ]);
    if (isBlocked && !isOver) onChange(true);
  }, keychainWaitMs);
  return () => {
    isOver = true;
    clearTimeout(timer);
    onChange(false);
  };
}
