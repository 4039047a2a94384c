/*
 * Shows a running agent's work in its thread. A runtime event finds its thread by session id, and
 * is dropped if there is no such thread or no current run. The run's growing field keeps the ids
 * of the text and reasoning items still being written, so that later events extend them instead of
 * adding new ones. Tool items go by their call id, which links the end of a call to its start.
 */
import { randomUUID } from "node:crypto";
import type {
  AgentEvent,
  ReasoningEvent,
  RuntimeEvent,
  TextEvent,
  ToolEvent,
  UsageEvent,
} from "../../../agent/events.ts";
import { summarizeToolFailures } from "../../../shared/threads/tool-failures.ts";
import { toolNames } from "../../../shared/threads/tool-names.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import type { Run } from "../run.ts";
import { addUsage, costOfRequest } from "../usage/add-usage.ts";
import { toolOutputText } from "./tool-output-text.ts";

/**
 * Turns an agent's events into items of its thread as they happen. The end of a turn is reported by the
 * turn's promise.
 */
export function followAgents(context: EngineContext): void {
  context.runtime.subscribe((event: RuntimeEvent) => {
    const thread = context.threads.forSession(event.payload.sessionId);
    if (event.type === "agent_event" && thread?.run) show(context, thread, thread.run, event.payload.event);
  });
}

function show(context: EngineContext, thread: LiveThread, run: Run, event: AgentEvent): void {
  switch (event.type) {
    case "content_start":
    case "content_end":
      if (event.contentType === "text") showText(thread, run, event);
      else if (event.contentType === "reasoning") showReasoning(thread, run, event);
      else showToolCall(context, thread, run, event);
      break;
    case "usage":
      countUsage(context, thread, event);
      break;
    case "notice":
      // Failed calls show their own errors.
      if (event.displayRole !== "status" && !summarizeToolFailures(event.message))
        thread.addNotice(event.message);
      break;
    // The turn rejects with the same text, or resolves.
    case "error":
    case "done":
  }
}

/**
 * An event carries the whole text so far, so it replaces the item's text rather than adding to it.
 * If there is no item to change, one is added under a new id, so an end event without earlier
 * pieces still shows its text.
 */
function showText(thread: LiveThread, { growing }: Run, event: TextEvent): void {
  const isEnd = event.type === "content_end";
  const text = isEnd ? event.text : event.accumulated;
  if (!thread.changeItem("assistant", growing.text, { text, streaming: !isEnd })) {
    growing.text = randomUUID();
    thread.add({ kind: "assistant", id: growing.text, text, streaming: !isEnd, at: Date.now() });
  }
  // The next text then gets an item of its own.
  if (isEnd) growing.text = undefined;
}

/**
 * Unlike text, a reasoning event brings only the new piece, which is appended: "ab" followed by
 * "c" gives "abc". The end event adds nothing and only closes the item.
 */
function showReasoning(thread: LiveThread, { growing }: Run, event: ReasoningEvent): void {
  if (event.type === "content_end") {
    growing.reasoning = undefined;
    return;
  }
  const known = thread.find("reasoning", growing.reasoning);
  if (known) {
    thread.changeItem("reasoning", known.id, { text: known.text + event.reasoning });
  } else {
    growing.reasoning = randomUUID();
    thread.add({ kind: "reasoning", id: growing.reasoning, text: event.reasoning });
  }
}

function showToolCall(context: EngineContext, thread: LiveThread, { growing }: Run, event: ToolEvent): void {
  if (event.type === "content_end") {
    endToolCall(context, thread, event);
    return;
  }
  // Text or reasoning after the call must begin a new item below it, not go on in the one above.
  // This comes before the plan check, so a plan update splits the text too.
  growing.text = undefined;
  growing.reasoning = undefined;
  const { toolCallId, toolName, input } = event;
  // This call is shown as the plan itself.
  if (toolName === toolNames.updatePlan) return;
  context.computer.stepBegan(thread, { toolCallId, toolName, input });
  thread.add({ kind: "tool", id: toolCallId, toolName, input, status: "running" });
}

/** A call that has no item in the thread gets none now either. */
export function endToolCall(
  { computer }: Pick<EngineContext, "computer">,
  thread: LiveThread,
  { toolCallId, output, error, durationMs }: Extract<ToolEvent, { type: "content_end" }>,
): void {
  const item = thread.find("tool", toolCallId);
  if (!item) return;
  const hasFailed = error !== undefined;
  // A call that was marked as denied keeps that status when it ends with an error; other calls
  // with an error become "error". Without an error the status is "done".
  thread.changeItem("tool", toolCallId, {
    status: !hasFailed ? "done" : item.status === "denied" ? "denied" : "error",
    output: toolOutputText(output),
    error,
    durationMs,
    thumb: computer.stepEnded(thread, toolCallId, hasFailed),
  });
}

/**
 * Prices a request by the session's latest model, or by the thread's model if there is no session
 * or it names none.
 */
function countUsage({ models, limits }: EngineContext, thread: LiveThread, event: UsageEvent): void {
  const cost = costOfRequest(
    event,
    thread.session?.connection.latestModelId() ?? thread.summary.modelId,
    models(),
  );
  // An event with 0 input tokens still counts as usage, but leaves the last known context size in
  // place.
  thread.change({
    usage: addUsage(thread.state.usage, event, cost),
    ...(event.inputTokens > 0 && { contextTokens: event.inputTokens }),
  });
  // Comes after the change, so that the thread's usage already includes this request.
  limits.enforce(thread);
}
