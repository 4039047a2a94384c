import { translate } from "../../../shared/texts/translate.ts";
import type { StartThreadRequest } from "../../../shared/threads/requests.ts";
import type { EngineContext } from "../engine-context.ts";
import type { NewWorktree } from "../engine-parts.ts";
import type { LiveThread } from "../live-thread.ts";
import { Run } from "../run.ts";
import { createThread, type Placement, titleFromPrompt } from "../threads/create-thread.ts";
import { addMessage, type Message } from "./add-message.ts";
import { assertAgentCanWork } from "./assert-agent-can-work.ts";
import { assertFolderExists } from "./assert-folder-exists.ts";
import { giveToAgent } from "./give-to-agent.ts";

/** Returns the new thread's id when the agent has started, or has failed to; the thread then says why. */
export async function startThread(context: EngineContext, request: StartThreadRequest): Promise<string> {
  const { limits, threads, worktrees } = context;
  const { modelId, mode } = request;
  assertAgentCanWork(modelId, request);
  await assertFolderExists(request.projectPath, request);
  await limits.assertMayWork({ mode, modelIds: [modelId] });
  const worktree = request.useWorktree
    ? await worktrees.make(request.projectPath, titleFromPrompt(request.prompt))
    : undefined;
  const { thread, run, message } = await createWithMessage(context, request, worktree);
  void threads.pushList();
  await giveToAgent(context, thread, run, message);
  return thread.id;
}

/** A thread that has its first message, but no agent yet. */
export async function createWithMessage(
  context: EngineContext,
  request: StartThreadRequest,
  worktree?: NewWorktree,
  placement: Placement = {},
): Promise<{ thread: LiveThread; run: Run; message: Message }> {
  const { threads, attachments, worktrees } = context;
  const place = { ...placement, cwd: worktree?.cwd, worktree: worktree?.worktree };
  const thread = createThread(threads, request, place);
  const run = new Run();
  thread.run = run;
  try {
    const read = await attachments.ingest(thread, request.paths ?? []);
    // Such as by a spending limit, which stops all threads.
    if (run.isOver) throw new Error(translate("core.engine.stoppedNote"));
    if (worktree?.notice) thread.addNotice(worktree.notice.text, worktree.notice.tone);
    return { thread, run, message: addMessage(thread, run, { ...request, attachments: read }) };
  } catch (error) {
    // Otherwise its worktree would be left unused.
    await Promise.allSettled([worktrees.remove(thread)]);
    threads.remove(thread);
    throw error;
  }
}
