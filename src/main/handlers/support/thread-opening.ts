import type { Handlers } from "../../../bridge/operations.ts";
import { cutOutputs, longOutputs } from "../../../shared/threads/long-outputs.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import type { Engine } from "../../engine/engine.ts";

/** A window that closes leaves its thread behind. */
const mostWaiting = 3;

/** Sends a thread in two steps: the conversation first, and then its long outputs in portions. */
export function threadOpening({
  getThread,
}: Pick<Engine, "getThread">): Pick<Handlers<"threads">, "openThread" | "getLongOutputs"> {
  /** Those whose outputs are being fetched, oldest first, so that each file is read only once. */
  const waiting = new Map<string, ThreadState>();
  return {
    async openThread(threadId) {
      const thread = await getThread(threadId);
      if (!thread) return null;
      const opened = cutOutputs(thread);
      if (opened.isCut) waiting.set(threadId, thread);
      const [oldest = ""] = waiting.keys();
      if (waiting.size > mostWaiting) waiting.delete(oldest);
      return opened;
    },
    async getLongOutputs({ threadId, from }) {
      const thread = waiting.get(threadId) ?? (await getThread(threadId));
      const portion = thread ? longOutputs(thread, from) : { outputs: [] };
      if (portion.next === undefined) waiting.delete(threadId);
      return portion;
    },
  };
}
