/*
 * Holds the quick chat's store and the operations that change it. open subscribes receive to
 * pushed updates and loads settings and models; later pushes replace the thread state, add or
 * remove approvals, and react to focus, hiding and changed settings. submit sends the text to the
 * followed thread or starts a new one, which follow then tracks. The threadId in the store ties
 * this together: thread states and approvals of other threads are dropped.
 */
import type { Orvane } from "../../../bridge/orvane.ts";
import type { UpdateMessage } from "../../../bridge/updates.ts";
import { Emitter } from "../../../shared/emitter.ts";
import { errorMessage } from "../../../shared/errors.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { type ApprovalRequest, mergeApprovals } from "../../../shared/threads/approvals.ts";
import { updatePreferenceStore } from "../../base/state/preferences.ts";
import { createStore } from "../../base/state/store.ts";
import { readStored, writeStored } from "../../base/state/stored-text.ts";
import type { ShownTasks } from "../workbench/shown-tasks.ts";
import { availableModes, initialState, pickQuickChatProject, targetProject } from "./quick-chat-state.ts";

const lastProjectKey = "orvane.quick.lastProject";

export type QuickChatOperations = ReturnType<typeof createQuickChat>;

/** The state of the quick-chat window and everything it can do. Every failure ends on its error line. */
export function createQuickChat(orvane: Orvane, shownTasks: ShownTasks) {
  const store = createStore(initialState);
  const focusRequests = new Emitter();
  // The error of the last model request, kept so that send can give the cause when no model is
  // chosen.
  let modelsError = "";
  let isHidden = false;

  const showError = (error: unknown) => store.set({ error: errorMessage(error) });

  /** Reads settings and models, and keeps the choices that are still valid. */
  const reload = async () => {
    const settings = await orvane.getSettings();
    updatePreferenceStore(settings);
    const paths = settings.projects.map(({ path }) => path);
    const modes = availableModes(settings);
    // The project already chosen goes before the stored one. A mode that is no longer allowed
    // gives way to the first allowed one: if only ask and plan are left, question becomes ask.
    store.set(({ project, mode }) => ({
      settings,
      project: pickQuickChatProject(paths, project, readStored(lastProjectKey)),
      mode: modes.includes(mode) ? mode : modes[0],
    }));
    // Without a key no request is made, so the models become empty and modelId undefined. That
    // disables the send button, while Enter still reaches send, which asks for the connection.
    const list = settings.hasKey ? await orvane.listModels() : undefined;
    modelsError = list?.error ?? "";
    const models = list?.models ?? [];
    // A briefly unreachable gateway must not reset the chosen model.
    if (modelsError && store.get().models.length > 0) return;
    const isListed = (id: string | null | undefined) => models.some((model) => model.id === id);
    // The chosen model stays if it is listed; then come the default model and the first of the
    // list.
    store.set(({ modelId }) => ({
      models,
      modelId: [modelId, settings.defaultModel].find(isListed) ?? models[0]?.id,
    }));
  };

  /** The task that the person sees here is not marked as unread when it ends. */
  const updateShownTask = () => shownTasks.show(isHidden ? undefined : store.get().threadId);

  const addApprovals = (requests: readonly ApprovalRequest[]) =>
    store.set(({ approvals, threadId }) => {
      // Before a task is followed threadId is undefined, so no request matches.
      const own = requests.filter((request) => request.threadId === threadId);
      return { approvals: mergeApprovals(approvals, own) };
    });

  const removeApproval = (id: string) =>
    store.set(({ approvals }) => ({ approvals: approvals.filter(({ approvalId }) => approvalId !== id) }));

  const refreshApprovals = async () => addApprovals(await orvane.listApprovals());

  const receive = (message: UpdateMessage) => {
    // A push for another thread matches none of the branches below and has no effect.
    if (message.type === "thread" && message.state.summary.id === store.get().threadId) {
      store.set({ threadState: message.state });
    } else if (message.type === "approval") {
      addApprovals([message.request]);
    } else if (message.type === "approval-cleared") {
      removeApproval(message.approvalId);
    } else if (message.type === "command" && message.name === "quick-focus") {
      focusRequests.emit();
      store.set({ error: "" });
      // Must be reset before updateShownTask, which would otherwise report that no task is shown.
      isHidden = false;
      updateShownTask();
      // The two fetches are independent: failed approvals go to the console, a failed reload to
      // the error line.
      refreshApprovals().catch(console.error);
      reload().catch(showError);
    } else if (message.type === "command" && message.name === "quick-hidden") {
      isHidden = true;
      updateShownTask();
    } else if (message.type === "command" && ["prefs-changed", "policy-changed"].includes(message.name)) {
      reload().catch(showError);
    }
  };

  const send = async () => {
    // Checks and request use one snapshot, so typing during the request does not change what is
    // sent. clearSent compares the store with this snapshot afterwards.
    const state = store.get();
    const { settings, threadState, mode, modelId, text, images } = state;
    const projectPath = targetProject(state);
    if (!settings?.hasKey) throw new Error(translate("wb.quickChat.saveConnectionFirst"));
    if (projectPath === undefined) {
      const hasProjects = settings.projects.length > 0;
      throw new Error(
        translate(hasProjects ? "wb.quickChat.chooseProject" : "wb.quickChat.selectProjectFirst"),
      );
    }
    if (!modelId) throw new Error(modelsError || translate("wb.common.selectModel"));
    const message = {
      prompt: text.trim(),
      mode,
      ...(images.length > 0 && { images: images.map(({ dataUrl }) => dataUrl) }),
    };
    // What was typed or captured meanwhile stays.
    const clearSent = () =>
      store.set((now) => ({
        text: now.text === text ? "" : now.text,
        images: now.images.filter((image) => !images.includes(image)),
      }));

    // A follow-up stays in its task and names a model only if the chosen one differs from the
    // task's. Effort, budget and project are given only when a task starts.
    if (threadState) {
      const { id: threadId, modelId: taskModel } = threadState.summary;
      const sent = await orvane.sendMessage({
        ...message,
        threadId,
        ...(modelId !== taskModel && { modelId }),
      });
      if (!sent.ok) throw new Error(sent.error);
      return clearSent();
    }
    const { effort, defaultBudgetUsd: budgetUsd } = settings;
    const started = await orvane.startThread({
      ...message,
      projectPath,
      modelId,
      effort,
      budgetUsd,
      useWorktree: false,
    });
    // Throwing before clearSent keeps the text and images for another try.
    if (!started.ok) throw new Error(started.error);
    clearSent();
    // Remembered only once the task has started, as the choice that reload falls back on.
    writeStored(lastProjectKey, projectPath);
    await follow(started.threadId);
  };

  /** Pushes that came before the task's id was known have been missed, so state and approvals are fetched. */
  const follow = async (threadId: string) => {
    // The id goes in before the fetches, because receive and addApprovals filter by it: pushes
    // that arrive during them already count. The old approvals belong to no thread followed from
    // here on.
    store.set({ threadId, approvals: [] });
    updateShownTask();
    const threadState = await orvane.getThread(threadId);
    // A new conversation may have begun during the fetch, and then the late state is dropped.
    if (threadState && store.get().threadId === threadId) store.set({ threadState });
    await refreshApprovals();
  };

  return {
    store,
    onFocusRequest: focusRequests.subscribe,

    open(): Promise<void> {
      orvane.onUpdate(receive);
      return reload().catch(showError);
    },

    async submit(): Promise<void> {
      const { text, sending, threadState } = store.get();
      // Blank text, a send under way or a running task ends the call silently, and the text stays
      // in the box.
      if (!text.trim() || sending || threadState?.running) return;
      store.set({ sending: true, error: "" });
      // The failure is handled here, so sending is reset after it too and the person can try
      // again.
      await send().catch(showError);
      store.set({ sending: false });
    },

    /** Takes the id of the request that the person has seen: the first one may be another by now. */
    async answer(approvalId: string, approved: boolean): Promise<void> {
      // A second click is ignored until the first answer has settled. After a failure the request
      // stays in the list and can be answered again.
      if (store.get().answering) return;
      store.set({ answering: true });
      await orvane
        .respondApproval({ approvalId, approved })
        .then(() => removeApproval(approvalId), showError);
      store.set({ answering: false });
    },

    stop(): void {
      const { threadId } = store.get();
      if (threadId) orvane.stopThread(threadId).catch(showError);
    },

    newConversation(): void {
      // Text, images, mode and project stay. The task itself is not stopped; its pushes merely no
      // longer match the store's threadId.
      store.set({ threadId: undefined, threadState: undefined, approvals: [], error: "" });
      updateShownTask();
      focusRequests.emit();
    },

    async capture(): Promise<void> {
      store.set({ error: "" });
      const answer = await orvane.captureScreenRegion().catch(showError);
      if (!answer) return;
      if (!answer.ok) return showError(answer.error);
      if ("permissionNeeded" in answer) return store.set({ screenPermissionNeeded: true });
      // A successful answer without an image changes nothing further.
      if (!("dataUrl" in answer)) return;
      const name = answer.name || translate("wb.quickChat.defaultCaptureName");
      const image = { id: String(Date.now()), name, dataUrl: answer.dataUrl };
      store.set(({ images }) => ({ images: [...images, image], screenPermissionNeeded: false }));
      focusRequests.emit();
    },

    removeImage(id: string): void {
      store.set(({ images }) => ({ images: images.filter((image) => image.id !== id) }));
      focusRequests.emit();
    },

    openScreenPermission: () => void orvane.computerOpenPermission("screen").catch(showError),
    openInMain: (threadId?: string) => void orvane.openInMainWindow(threadId).catch(showError),
    hide: () => void orvane.toggleQuickWindow().catch(showError),
  };
}
