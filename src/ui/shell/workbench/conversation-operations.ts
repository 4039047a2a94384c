/*
 * Carries out what a person asks of a conversation: starting tasks, sending, queueing, taking back
 * and branching, and choosing a mode, model, effort or budget. Operations read the store, await a
 * call on `orvane`, and report through the store, a toast or a change of tab. Text that returns to
 * a composer travels as `draftRequest`, addressed to a thread id or "home". Choices for one task
 * wait in the override maps under its id until `sendToThread` passes them on and clears them. The
 * shown tab may change during an await, so what belongs to a request is mostly read before it.
 */
import { Emitter } from "../../../shared/emitter.ts";
import type { AgentMode, EffortLevel } from "../../../shared/settings/preferences.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { hasLostFolder } from "../../../shared/threads/has-lost-folder.ts";
import type { PlanStep } from "../../../shared/threads/plan-steps.ts";
import type { QueuedMessage } from "../../../shared/threads/queue.ts";
import type {
  Delivery,
  MessageParts,
  ReturnedAttachments,
  ThreadChoices,
} from "../../../shared/threads/requests.ts";
import { getPreferences } from "../../base/state/preferences.ts";
import type { WorkbenchContext } from "./context.ts";
import {
  activeRace,
  activeThread,
  activeThreadId,
  environmentOf,
  findProject,
  modeToGoOnIn,
  sessionTab,
  shownMode,
} from "./derived.ts";
import type { FileOperations } from "./file-operations.ts";
import type { TabOperations } from "./tab-operations.ts";

const takeBackMs = 60_000;
/**
 * In string units: a selection of 7000 is quoted without its last 1000.
 */
const longestSelection = 6000;

export type ConversationOperations = ReturnType<typeof createConversationOperations>;

/**
 * The emitters belong to one call, so whoever listens needs the same returned object as whoever
 * sends.
 */
export function createConversationOperations(
  { store, orvane, toast }: WorkbenchContext,
  tabs: TabOperations,
  files: FileOperations,
) {
  const sent = new Emitter();
  const captureRequests = new Emitter();

  /** Errors of starting and sending appear at the composer while it is shown; all others in a toast. */
  const refuse = (sendError: string, sessionKey = store.get().sessionKey): false => {
    // A comparison's tab has no composer.
    if (store.get().sessionKey === sessionKey && !activeRace(store.get())) store.set({ sendError });
    else toast("error", sendError);
    // The literal type lets callers end with `return refuse(...)` wherever they promise a boolean.
    return false;
  };

  // There is one `draftRequest` in the store, so a new request replaces the one before it,
  // including one from `returnMessage`.
  const request = (text: string, target: string, isAddition?: true): void => {
    store.set({ draftRequest: { text, target, ...(isAddition && { isAddition }) } });
  };

  const returnMessage = (target: string, text: string, attachments: ReturnedAttachments): void => {
    store.set({ draftRequest: { text, target, attachments } });
  };

  /** For the whole window, and for messages to the shown task that are not typed. */
  const chooseMode = (mode: AgentMode) => {
    const threadId = activeThreadId(store.get());
    // The map is copied, not changed in place, so a state that was read earlier keeps its
    // contents.
    store.set(({ modeOverrides }) => ({
      mode,
      ...(threadId && { modeOverrides: new Map(modeOverrides).set(threadId, mode) }),
    }));
    // Not awaited: the window already works in the new mode while the preference is being stored.
    void orvane.setPreferences({ mode });
  };

  const changeMode = async (mode: AgentMode, isConfirmed = false) => {
    // Checked before the confirmation, so that a confirmed call can't get past the lock either.
    if (mode === "full" && getPreferences().fullAccessLocked) {
      return toast("warn", translate("wb.app.fullAccessLockedToast"));
    }
    // The unconfirmed call changes nothing but the dialog. The mode is set by a second call with
    // `isConfirmed`.
    if (mode === "full" && !isConfirmed) return store.set({ fullAccessDialog: true });
    chooseMode(mode);
    const thread = activeThread(store.get());
    if (!thread?.running) return;
    // The store alone doesn't reach a run that is under way, so the running thread is told as
    // well. The count that comes back is what the toast reports, and zero needs no toast.
    const count = await orvane.setThreadMode({ threadId: thread.summary.id, mode });
    if (count === 0) return;
    // With a count of 2, "plan" reports two requests as denied, and "full" reports two as
    // approved.
    const isDenied = mode === "plan" || mode === "question";
    toast(
      "ok",
      translate(isDenied ? "wb.app.pendingDeniedForMode" : "wb.app.pendingApprovedForMode", { count }),
    );
  };

  // Resolves to true once the task or comparison has started, and to false after a refusal that
  // has already been shown. A background start leaves the open tab alone and says so in a toast.
  const startTask = async (
    prompt: string,
    parts: MessageParts = {},
    isBackground = false,
  ): Promise<boolean> => {
    // One snapshot serves the whole start, so choices that change during the await don't mix into
    // this task.
    const state = store.get();
    const { sessionKey, modelId, mode, effort, budget, raceModels, selectedProject, noFolder } = state;
    // One chosen model makes no comparison: the list is then ignored and `modelId` counts.
    const isRace = raceModels.length >= 2;
    store.set({ sendError: "" });
    const task = { prompt, mode, effort, budgetUsd: budget, ...parts };

    // These checks come before any request, so a refusal here leaves nothing half started. Without
    // a folder there is no project to check, but a comparison is refused.
    if (!noFolder) {
      const project = findProject(state, selectedProject);
      if (!selectedProject || !project) return refuse(translate("wb.app.addProjectFromSidebarFirst"));
      if (environmentOf(project) !== state.environment) {
        return refuse(translate("wb.app.chooseFolderForEnvironment"));
      }
      if (project.missing) {
        return refuse(translate("wb.app.projectFolderMissingError", { path: project.path }));
      }
    } else if (isRace) {
      return refuse(translate("wb.app.raceNeedsFolder"));
    }

    if (isRace) {
      const answer = await orvane.startRace({ ...task, projectPath: selectedProject, modelIds: raceModels });
      // The key from before the await decides where the error goes. If another session tab is
      // current by now, it becomes a toast instead of appearing at a composer it has nothing to do
      // with.
      if (!answer.ok) return refuse(answer.error, sessionKey);
      // Cleared after success only, so that a refused comparison keeps its models for another try.
      store.set({ raceModels: [] });
      if (isBackground) toast("ok", translate("wb.app.raceStartedInBackground"));
      else tabs.openStartedRace(answer.group);
      return true;
    }

    // Asked this late because a comparison brings its own models and starts without `modelId`.
    if (!modelId) return refuse(translate("wb.common.selectModel"));
    // Having no folder overrules the worktree choice: `useWorktree` is false then, even if
    // `state.worktree` is true.
    const place = noFolder
      ? { projectPath: "", noFolder: true, useWorktree: false }
      : { projectPath: selectedProject, useWorktree: state.worktree };
    const answer = await orvane.startThread({ ...task, ...place, modelId });
    if (!answer.ok) return refuse(answer.error, sessionKey);
    if (isBackground) toast("ok", translate("wb.app.taskStartedInBackground"));
    else tabs.openStartedThread(answer.threadId);
    return true;
  };

  /** The run after which a message was to go out may have ended before the message came. */
  const startQueue = async (threadId: string): Promise<void> => {
    // Asks for the thread anew instead of trusting the store, which may not show the end of the
    // run yet. A paused queue stays paused, and a running thread is left to itself.
    const thread = await orvane.getThread(threadId);
    if (thread && !thread.running && !thread.queuePaused) await orvane.queueResume({ threadId });
  };

  // The default mode is worked out at the call: a running task keeps the mode of its run, an idle
  // one gets the window's. Callers whose message was not just written pass a mode themselves.
  const sendToThread = async (
    prompt: string,
    parts: MessageParts = {},
    delivery: Delivery = "send",
    mode = shownMode(store.get()),
  ): Promise<boolean> => {
    const state = store.get();
    const summary = activeThread(state)?.summary;
    if (!summary) return false;
    store.set({ sendError: "" });
    // Held for the whole call, so the overrides cleared at the end belong to the task that got the
    // message, even if another is shown by then.
    const { id } = summary;
    // Model and effort go along only when they differ from the task's own. A missing effort counts
    // as "auto": choosing "auto" then sends no field, choosing another level does.
    const modelId = state.modelOverrides.get(id);
    const effort = state.effortOverrides.get(id);
    const answer = await orvane.sendMessage({
      threadId: id,
      prompt,
      mode,
      delivery,
      ...(modelId && modelId !== summary.modelId && { modelId }),
      ...(effort && effort !== (summary.effort ?? "auto") && { effort }),
      // No field keeps the task's budget, null removes it.
      ...(state.budgetOverrides.has(id) && { budgetUsd: state.budgetOverrides.get(id) ?? null }),
      ...parts,
    });
    // Returns before the overrides are cleared, so the choices survive a failed attempt.
    if (!answer.ok) return refuse(answer.error, state.sessionKey);
    if (delivery === "queue") {
      toast("ok", translate("wb.app.messageQueued"));
      void startQueue(id);
    }
    // A queued message stands above the composer, wherever the person reads.
    if (delivery !== "queue") sent.emit();
    if (delivery === "steer") toast("ok", translate("wb.app.messageSteered"));
    // Works on the maps as they are now, not on `state` from before the await, or choices made
    // meanwhile for other tasks would be lost.
    store.set(({ modeOverrides, modelOverrides, effortOverrides, budgetOverrides }) => ({
      modeOverrides: without(modeOverrides, id),
      modelOverrides: without(modelOverrides, id),
      effortOverrides: without(effortOverrides, id),
      budgetOverrides: without(budgetOverrides, id),
    }));
    return true;
  };

  // Without a shown task the id is empty and there is no last mode, which normally leaves the
  // window's mode.
  const modeOfShownTask = (): AgentMode => {
    const state = store.get();
    const { id = "", lastMode } = activeThread(state)?.summary ?? {};
    return modeToGoOnIn(state, id, lastMode);
  };

  /** What is chosen in the task's composer, for a message that was queued before. */
  const choicesFor = (threadId: string, message: QueuedMessage | undefined): ThreadChoices => {
    // A queued message whose model has left the list gets the task's model. With models a and b
    // listed, a message for c in a task on a yields a, while a message for b yields undefined. An
    // empty list proves nothing, so no model counts as unlisted then. An override comes before all
    // of this.
    const state = store.get();
    const isUnlisted = state.models.length > 0 && !state.models.some(({ id }) => id === message?.modelId);
    const taskModel = state.threadStates.get(threadId)?.summary.modelId;
    return {
      mode: modeToGoOnIn(state, threadId, message?.mode),
      modelId: state.modelOverrides.get(threadId) ?? (message?.modelId && isUnlisted ? taskModel : undefined),
      effort: state.effortOverrides.get(threadId),
      budgetUsd: state.budgetOverrides.get(threadId),
    };
  };

  // Hands the same answer back, so that callers can wrap a call and test `ok` in one expression. A
  // failure without an `error` field shows no toast, and a rejected call passes through to the
  // caller.
  const toastFailure = <Answer extends { readonly ok: boolean }>(answer: Answer): Answer => {
    if (!answer.ok && "error" in answer) toast("error", String(answer.error));
    return answer;
  };

  // Without `withinMs` the field is left out altogether, and the request names no time limit.
  const takeBack = async (itemId: string, withinMs?: number): Promise<boolean> => {
    const threadId = activeThreadId(store.get());
    return threadId ? rewind({ threadId, itemId, ...(withinMs !== undefined && { withinMs }) }) : false;
  };

  /** Asks first when that would revert what the person has changed since. */
  const rewind = async (wanted: Parameters<typeof orvane.rewindLastMessage>[0]): Promise<boolean> => {
    const { threadId, itemId } = wanted;
    const answer = toastFailure(await orvane.rewindLastMessage(wanted));
    if (!answer.ok) return false;
    // An answer with conflicts has `ok` set too, so it needs its own test. False here means that
    // the question is open, not that the request failed.
    if ("conflicts" in answer) {
      store.set({ dialog: { kind: "take-back", threadId, itemId, conflicts: answer.conflicts } });
      return false;
    }
    // The text goes back before the files are reloaded, so it doesn't wait for the disk.
    returnMessage(threadId, answer.text, answer.attachments);
    if (answer.filesKept) toast("warn", translate("wb.app.messageTakenBackFilesKept"));
    else toast("ok", translate("wb.app.messageTakenBack"));
    await files.reloadFiles();
    return true;
  };

  const branch = async (itemId: string) => {
    const threadId = activeThreadId(store.get());
    if (!threadId) return;
    const answer = toastFailure(await orvane.branchThread({ threadId, itemId }));
    if (!answer.ok) return;
    tabs.openBranchedThread(answer.threadId);
    // Addressed to the new thread, so the draft of the task it was branched from stays as it is.
    returnMessage(answer.threadId, answer.prompt, answer.attachments);
    toast("ok", translate("wb.app.threadBranched"));
  };

  /** Sends the prompt to the shown task if it is idle, or else starts a new task. */
  const askToFix = async (prompt: string, file: string | undefined) => {
    const parts = file ? { files: [file] } : {};
    tabs.showSessionTab();
    // Read after the session tab is shown. A running task gets no prompt, only the warning:
    // nothing is queued for later.
    const thread = activeThread(store.get());
    if (!thread) await startTask(prompt, parts);
    else if (thread.running) toast("warn", translate("wb.app.agentBusyWait"));
    else await sendToThread(prompt, parts);
  };

  return {
    changeMode,
    startTask,
    sendToThread,
    askToFix,
    branch,
    takeBack,
    // The thread id comes from the caller, as the "take-back" dialog stores it, so the answer
    // reaches the right task even if another is shown by then.
    takeBackAnyway: (threadId: string, itemId: string) => rewind({ threadId, itemId, force: true }),

    /** Fires when the shown task has taken a message of the person. */
    onSent: sent.subscribe,

    onCaptureRequest: captureRequests.subscribe,
    /** Shows the session tab and lets its composer capture a region of the screen. */
    captureRegion() {
      tabs.showSessionTab();
      // Leaves the tab a frame to appear, since its composer is what has to hear the request.
      requestAnimationFrame(() => captureRequests.emit());
    },

    /** Within a minute of sending. */
    unsend: (itemId: string) => takeBack(itemId, takeBackMs),

    /** The newest message is taken back if it can be, any other goes on in a task of its own. */
    async editMessage(itemId: string): Promise<boolean> {
      const thread = activeThread(store.get());
      // With user messages u1 and u2, editing u2 takes it back, while editing u1 branches. A task
      // that has lost its folder branches in both cases.
      const newest = thread?.items.findLast(({ kind }) => kind === "user");
      if (thread && newest?.id === itemId && !hasLostFolder(thread.summary)) return takeBack(itemId);
      await branch(itemId);
      return true;
    },

    // The mode is passed because the default would give an idle task the window's mode, which may
    // have been chosen for another task.
    continueTask: () =>
      sendToThread(translate("wb.app.continueFromWhereLeftOff"), {}, "send", modeOfShownTask()),

    async continueWithFallback(): Promise<boolean> {
      const threadId = activeThreadId(store.get());
      const { fallbackModel } = getPreferences();
      if (!threadId || !fallbackModel) return false;
      store.set({ sendError: "" });
      // The fallback model takes the place of any chosen one for this message. The override maps
      // are neither sent nor cleared.
      const answer = await orvane.sendMessage({
        threadId,
        prompt: translate("wb.app.continueFromWhereLeftOff"),
        mode: modeOfShownTask(),
        modelId: fallbackModel,
      });
      return answer.ok || refuse(answer.error);
    },

    async stop() {
      const threadId = activeThreadId(store.get());
      if (threadId) await orvane.stopThread(threadId);
    },

    respondApproval: (approvalId: string, approved: boolean) =>
      orvane.respondApproval({ approvalId, approved }),

    async allowMcpTool(approvalId: string, scope: "tool" | "server") {
      store.set({ settings: await orvane.allowMcpTool({ approvalId, scope }) });
      const key = scope === "server" ? "wb.app.mcpServerAlwaysAllowed" : "wb.app.mcpToolAlwaysAllowed";
      toast("ok", translate(key));
    },

    async restoreTo(itemId: string): Promise<boolean> {
      const threadId = activeThreadId(store.get());
      if (!threadId) return false;
      const answer = toastFailure(await orvane.restoreCheckpoint({ threadId, itemId }));
      if (!answer.ok) return false;
      returnMessage(threadId, answer.prompt, answer.attachments);
      toast("ok", translate("wb.app.checkpointRestored"));
      await files.reloadFiles();
      return true;
    },

    async pinMessage(itemId: string, pinned: boolean) {
      const threadId = activeThreadId(store.get());
      if (threadId) await orvane.pinMessage({ threadId, itemId, pinned });
    },

    /** Conflicts go back to the caller, who may ask for force. */
    async undoRun(itemId: string, redo: boolean, force = false) {
      const threadId = activeThreadId(store.get());
      if (!threadId) return { ok: false as const, error: translate("wb.app.noTaskSelected") };
      const answer = await orvane.undoRun({ threadId, itemId, redo, force });
      // Conflicts can come with `ok`, and then there is neither a toast nor a reload. An empty
      // list of conflicts counts as done.
      if (answer.ok && !("conflicts" in answer && answer.conflicts.length > 0)) {
        toast("ok", translate(redo ? "wb.app.changesReapplied" : "wb.app.changesReverted"));
        await files.reloadFiles();
      }
      return answer;
    },

    openFile: files.openFile,

    async openTarget(target: string): Promise<boolean> {
      return toastFailure(await orvane.openTarget(target)).ok;
    },

    /** Returns whether the steps were stored. */
    async updatePlan(threadId: string, steps: readonly PlanStep[]): Promise<boolean> {
      return toastFailure(await orvane.updateThreadPlan({ threadId, steps })).ok;
    },

    /** Carries the plan out in a mode that may change files. */
    async executePlan(threadId: string, prompt: string, mode: AgentMode) {
      // Later messages are to go on in this mode too. If the window already has it, the preference
      // isn't stored again.
      if (mode !== store.get().mode) chooseMode(mode);
      toastFailure(await orvane.sendMessage({ threadId, prompt, mode }));
    },

    stopSubagent: (threadId: string, subagentId: string) => orvane.stopSubagent({ threadId, subagentId }),

    /** For the task whose queue is shown: a task that was opened meanwhile must not get its messages. */
    queueOf: (threadId: string) => ({
      move: async (queueId: string, delta: number) =>
        void toastFailure(await orvane.queueMove({ threadId, queueId, delta })),
      async clear(): Promise<readonly QueuedMessage[]> {
        const answer = toastFailure(await orvane.queueClear({ threadId }));
        // The removed messages are what `restore` takes, so a caller can undo the clearing. After
        // a failure there are none to put back.
        return answer.ok ? answer.removed : [];
      },
      restore: async (messages: readonly QueuedMessage[], index: number, paused: boolean) =>
        void toastFailure(await orvane.queueRestore({ threadId, messages, index, paused })),
      async resume() {
        // The first message in the queue supplies the mode and model to go on with. An empty queue
        // leaves the overrides and the window's mode.
        const [next] = store.get().threadStates.get(threadId)?.queue ?? [];
        toastFailure(await orvane.queueResume({ threadId, ...choicesFor(threadId, next) }));
      },
      edit: async (queueId: string, isBeingEdited: boolean) =>
        void toastFailure(await orvane.queueHold({ threadId, queueId, isBeingEdited })),
      update: async (queueId: string, prompt: string) =>
        toastFailure(await orvane.queueUpdate({ threadId, queueId, prompt })).ok,
      remove: async (queueId: string) => void toastFailure(await orvane.queueRemove({ threadId, queueId })),
      async sendNow(queueId: string) {
        // If the message has left the queue meanwhile, it is undefined here and the choices do
        // without its mode and model.
        const message = store
          .get()
          .threadStates.get(threadId)
          ?.queue?.find(({ id }) => id === queueId);
        toastFailure(await orvane.queueSendNow({ threadId, queueId, ...choicesFor(threadId, message) }));
      },
    }),

    async compact() {
      const thread = activeThread(store.get());
      // One flag serves the whole window, so compacting one task holds off the others. It is set
      // before the await, which makes a second call return here.
      if (!thread || thread.running || store.get().compacting) return;
      store.set({ compacting: true });
      try {
        if (toastFailure(await orvane.compactThread(thread.summary.id)).ok) {
          toast("ok", translate("wb.app.contextCompacted"));
        }
      } finally {
        // Also runs when the call rejects; otherwise the flag would stay set and block every later
        // attempt.
        store.set({ compacting: false });
      }
    },

    askAboutSelection(path: string, text: string, startLine: number, endLine: number) {
      const state = store.get();
      const lines =
        startLine === endLine
          ? translate("wb.app.singleLineRef", { line: startLine })
          : translate("wb.app.lineRangeRef", { start: startLine, end: endLine });
      const quote = text.slice(0, longestSelection);
      // A new task and a comparison have no thread to address, so their quote goes to the "home"
      // composer.
      const target = sessionTab(state)?.kind === "thread" ? activeThreadId(state) : undefined;
      request(`@${path} (${lines}):\n\`\`\`\n${quote}\n\`\`\`\n`, target ?? "home", true);
      // A comparison's tab has no composer to receive the quote, so a new task is opened for it.
      if (activeRace(state)) tabs.newTask();
      else tabs.showSessionTab();
    },

    chooseHomeModel(modelId: string) {
      store.set({ modelId });
      void orvane.setPreferences({ defaultModel: modelId });
    },
    chooseHomeEffort(effort: EffortLevel) {
      store.set({ effort });
      void orvane.setPreferences({ effort });
    },
    // Unlike model and effort, the budget isn't stored as a preference.
    chooseHomeBudget: (budget: number | null) => store.set({ budget, budgetTouched: true }),
    chooseModel: (id: string, modelId: string) =>
      store.set(({ modelOverrides }) => ({ modelOverrides: new Map(modelOverrides).set(id, modelId) })),
    chooseEffort: (id: string, effort: EffortLevel) =>
      store.set(({ effortOverrides }) => ({ effortOverrides: new Map(effortOverrides).set(id, effort) })),
    // Null is stored as an entry of its own. `sendToThread` asks `has`, and so tells a removed
    // budget from one that was never chosen.
    chooseBudget: (id: string, budget: number | null) =>
      store.set(({ budgetOverrides }) => ({ budgetOverrides: new Map(budgetOverrides).set(id, budget) })),
  };
}

/**
 * Returns the same map when the key is absent, so an unchanged map keeps its identity in the
 * store.
 */
function without<Value>(map: ReadonlyMap<string, Value>, key: string): ReadonlyMap<string, Value> {
  if (!map.has(key)) return map;
  const copy = new Map(map);
  copy.delete(key);
  return copy;
}
