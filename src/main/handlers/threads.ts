/*
 * Connects the thread operations of the pages with the engine. Requests that start or continue
 * work are first checked and completed by the task helpers, so the engine receives trimmed prompts
 * and limited attachments. Most others go straight through, with small checks for empty input. The
 * one state kept here is whether the threads were listed before.
 */
import type { Handlers } from "../../bridge/operations.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import type { Engine } from "../engine/engine.ts";
import type { AttachmentRules } from "./support/attachable-paths.ts";
import { assertUnlocked, readParts, readTask } from "./support/task-request.ts";
import { threadOpening } from "./support/thread-opening.ts";

export interface ThreadServices {
  readonly engine: Engine;
  readonly settings: SettingsStore;
  readonly attachmentRules: AttachmentRules;
  /** Called when the first page lists its tasks; deferred start-up work may begin then. */
  onFirstList(): void;
}

export function threadHandlers({
  engine,
  settings,
  attachmentRules,
  onFirstList,
}: ThreadServices): Handlers<"threads"> {
  let wasListed = false;
  return {
    listThreads() {
      // The flag is set after the call, so if onFirstList throws, the next listing tries again.
      if (!wasListed) onFirstList();
      wasListed = true;
      return engine.listThreads();
    },
    getThread: async (threadId) => (await engine.getThread(threadId)) ?? null,
    ...threadOpening(engine),

    async startThread({ modelId, useWorktree, ...given }) {
      const task = await readTask(given, settings, attachmentRules);
      // A worktree is a copy of a local repository, so the wish for one is dropped without an
      // error for tasks without a folder and for remote projects.
      const hasOwnCopy = useWorktree && !task.noFolder && !task.remote;
      return {
        threadId: await engine.startThread({ ...task, modelId, ...(hasOwnCopy && { useWorktree }) }),
      };
    },

    async startRace({ modelIds, ...given }) {
      // Checked before readTask, which would otherwise request a scratch folder for a race that
      // can't start.
      if (given.noFolder) throw new Error(translate("core.engine.errors.raceNeedsRepo"));
      const task = await readTask(given, settings, attachmentRules);
      if (task.remote) throw new Error(translate("core.ssh.errors.raceRemote"));
      return engine.startRace({ ...task, modelIds });
    },

    async sendMessage(message) {
      assertUnlocked(message.mode, settings);
      // The order of the spreads matters: the parts from readParts come last and replace the
      // unchecked images, files and paths of the message. An empty model id becomes undefined, so
      // it isn't taken for the name of a model.
      await engine.sendMessage({
        ...message,
        modelId: message.modelId || undefined,
        prompt: message.prompt.trim(),
        ...(await readParts(message, settings, attachmentRules)),
      });
      return {};
    },

    async updateThreadPlan({ threadId, steps }) {
      await engine.updateThreadPlan(threadId, steps);
      return {};
    },
    async stopThread(threadId) {
      await engine.stopThread(threadId);
      return true;
    },
    stopSubagent: ({ threadId, subagentId }) => engine.stopSubagent(threadId, subagentId),

    async updateThreads({ threadIds, patch }) {
      // A patch whose fields are all undefined counts as empty, just like one without fields.
      // False and null are real values and pass.
      const isEmpty = Object.values(patch).every((value) => value === undefined);
      if (threadIds.length === 0 || isEmpty) throw new Error(translate("core.main.errors.invalidRequest"));
      await engine.updateThreads(threadIds, patch);
      return {};
    },
    async deleteThreads(threadIds) {
      if (threadIds.length === 0) throw new Error(translate("core.main.errors.noThreadsSelectedToDelete"));
      return { deleted: await engine.deleteThreads(threadIds) };
    },
    pinMessage: ({ threadId, itemId, pinned }) => engine.pinMessage(threadId, itemId, pinned),

    async setThreadMode({ threadId, mode }) {
      // A locked mode gives 0 here instead of the error that sendMessage throws.
      if (mode === "full" && settings.prefs().fullAccessLocked) return 0;
      return engine.setThreadMode(threadId, mode);
    },
  };
}
