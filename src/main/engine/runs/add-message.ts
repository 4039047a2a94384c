import { randomUUID } from "node:crypto";
import type { EffortLevel } from "../../../shared/settings/preferences.ts";
import { isLocalAgent, localAgentCatalog, localAgentOf } from "../../../shared/system/local-agent-catalog.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { MessageParts, SendMessageRequest } from "../../../shared/threads/requests.ts";
import { markRunStart } from "../../../shared/threads/run-statistics.ts";
import type { NoticeItem, UserItem } from "../../../shared/threads/thread-items.ts";
import type { IngestedAttachments } from "../engine-parts.ts";
import type { LiveThread } from "../live-thread.ts";
import { withoutMessage } from "../queue/queued-messages.ts";
import type { Run } from "../run.ts";

/** A message on its way to the agent. */
export interface Message extends MessageParts {
  readonly prompt: string;
  readonly attachments?: IngestedAttachments;
  /** The person has chosen another model or another effort for it. */
  readonly isForOtherAgent?: boolean;
}

export function userItem({ prompt, images, files, attachments }: Message): UserItem {
  return {
    kind: "user",
    id: randomUUID(),
    text: prompt,
    images: images?.length || undefined,
    files: files?.length ? files : undefined,
    attachments: attachments?.metas.length ? attachments.metas : undefined,
  };
}

/**
 * Adds the message to the thread, marks the thread as running and removes the message from the queue, all in
 * one step. Returns the message for the agent.
 */
export function addMessage(
  thread: LiveThread,
  run: Run,
  message: Message & Pick<SendMessageRequest, "mode" | "modelId" | "effort">,
  queueId?: string,
): Message {
  const { state, summary } = thread;
  const { mode, modelId = summary.modelId, effort = summary.effort } = message;
  const now = Date.now();
  const notices = changeNotices(thread, modelId, effort);
  const item = { ...userItem(message), at: now };
  run.itemId = item.id;
  const content = message.prompt + (message.attachments?.text ?? "");
  run.undelivered = { role: "user", content, itemId: item.id, images: message.images };
  thread.mode = mode;
  thread.change({
    items: [...state.items, ...notices, item],
    queue: withoutMessage(state.queue ?? [], queueId),
    running: true,
    startedAt: now,
    finishedAt: undefined,
    ending: undefined,
    budgetHit: false,
    subagents: state.subagents?.map((agent) => ({ ...agent, currentSession: false })),
    summary: { lastMode: mode, modelId, effort, stats: markRunStart(state, now) },
  });
  return { ...message, isForOtherAgent: notices.length > 0 };
}

function changeNotices({ summary }: LiveThread, modelId: string, effort: EffortLevel = "auto"): NoticeItem[] {
  // A local agent takes no effort, and has its own notice when the conversation passes to it.
  if (isLocalAgent(modelId)) return [];
  const texts: string[] = [];
  if (effort !== (summary.effort ?? "auto")) {
    const label = translate(`panel.composer.effort.${effort}.label`);
    texts.push(translate("core.engine.notices.effortChanged", { effort: label }));
  }
  if (modelId !== summary.modelId) {
    const agent = localAgentOf(summary.modelId);
    const from = agent ? localAgentCatalog[agent].name : summary.modelId;
    texts.push(translate("core.engine.notices.modelChanged", { from, to: modelId }));
  }
  return texts.map((text) => ({ kind: "notice", id: randomUUID(), text, tone: "info" }));
}
