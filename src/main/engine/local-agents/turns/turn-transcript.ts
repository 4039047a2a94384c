import { randomUUID } from "node:crypto";
import type {
  PlanEntry,
  SessionUpdate,
  ToolCallStatus,
  ToolCallUpdate,
  ToolKind,
} from "@agentclientprotocol/sdk";
import { firstPart } from "../../../../agent/tools/cut-text.ts";
import { isRecord } from "../../../../shared/is-record.ts";
import type { ToolStatus } from "../../../../shared/threads/thread-items.ts";
import type { LiveThread } from "../../live-thread.ts";
import type { LoggedCall } from "../../runs/work-log.ts";
import {
  type AgentCall,
  limitOutput,
  pathsOf,
  permissionCheckCall,
  resultText,
  withUpdate,
} from "./agent-call.ts";

const toolStatuses: Readonly<Record<ToolCallStatus, ToolStatus>> = {
  pending: "running",
  in_progress: "running",
  completed: "done",
  failed: "error",
};

const harmlessKinds: readonly ToolKind[] = ["read", "search", "think", "fetch", "switch_mode"];

/** Gemini CLI confirms a change of mode as if it were a piece of its answer. */
const modeEcho = /^\[MODE_UPDATE\] \S+$/;

/** Gemini CLI writes its plan into a file of its own, outside the project. */
const planFile = /[\\/]\.gemini[\\/]tmp[\\/].+[\\/]plans[\\/][^\\/]+\.md$/;

/** Writes what a local agent says and does in one turn into its thread. */
export class TurnTranscript {
  private readonly thread: LiveThread;
  private readonly calls = new Map<string, AgentCall>();
  /** Codex sends the output of a command in pieces. */
  private readonly commandOutputs = new Map<string, string>();
  /** The latest text of the agent's plan file, until it is shown. */
  private writtenPlan = "";
  private growing: { readonly kind: "assistant" | "reasoning"; readonly id: string } | undefined;

  constructor(thread: LiveThread) {
    this.thread = thread;
  }

  /** The calls that have not ended, each with the status of its item. */
  openCalls(): readonly (AgentCall & { readonly status: ToolStatus })[] {
    return [...this.calls.values()].flatMap((call) => {
      const status = this.thread.find("tool", call.itemId)?.status;
      return status === "running" || status === "awaiting" ? { ...call, status } : [];
    });
  }

  /** The calls that may have changed files, in the terms of the built-in tools where possible. */
  changingCalls(): readonly LoggedCall[] {
    return [...this.calls.values()]
      .filter(({ kind }) => kind === undefined || !harmlessKinds.includes(kind))
      .map((call) => {
        const { toolName, input } = permissionCheckCall(call, this.thread.summary.cwd) ?? {
          toolName: "other",
          input: call.rawInput,
        };
        return { toolName, input, from: 0, to: 0 };
      });
  }

  apply(update: SessionUpdate): void {
    switch (update.sessionUpdate) {
      case "agent_message_chunk":
      case "agent_thought_chunk": {
        const text = update.content.type === "text" ? update.content.text : "";
        const kind = update.sessionUpdate === "agent_message_chunk" ? "assistant" : "reasoning";
        if (!text || modeEcho.test(text)) break;
        if (kind === "assistant") this.showWrittenPlan();
        this.append(kind, text);
        break;
      }
      case "tool_call":
        // The plan comes with the next update, and is to be read before the question whether to leave plan mode.
        if (update.kind === "switch_mode" && update.status === "pending")
          this.calls.set(update.toolCallId, withUpdate(this.newCall(update.toolCallId), update));
        else this.showCall(update);
        break;
      case "tool_call_update":
        // Of a call that began in an earlier turn, there is nothing to show without a name.
        if (this.calls.has(update.toolCallId) || update.title || update.kind) this.showCall(update);
        break;
      case "plan":
        this.showPlan(update.entries);
    }
  }

  /** Adds or changes the call's item, and returns all that is known of the call. */
  showCall(update: ToolCallUpdate): AgentCall {
    this.endGrowing();
    const call = withUpdate(this.calls.get(update.toolCallId) ?? this.newCall(update.toolCallId), update);
    this.calls.set(update.toolCallId, call);
    if (!pathsOf(call).some((path) => planFile.test(path))) this.showWrittenPlan();
    else if (update.status === "completed") this.writtenPlan = call.diffs.at(-1)?.newText ?? this.writtenPlan;
    const item = this.thread.find("tool", call.itemId);
    const proposed = proposedPlan(call);
    if (proposed && !item) this.addAnswer(proposed);
    const status = nextStatus(item?.status ?? "running", update.status && toolStatuses[update.status]);
    const text = this.commandOutput(update) ?? resultText(update);
    const fields = {
      toolName: call.title ?? call.kind ?? "tool",
      input: call.rawInput ?? (call.locations.length > 0 ? call.locations.map((path) => ({ path })) : {}),
      status,
      ...(text && (status === "error" ? { error: text } : { output: text })),
    };
    if (item) this.thread.changeItem("tool", item.id, fields);
    else this.thread.add({ kind: "tool", id: call.itemId, ...fields });
    return call;
  }

  /** An agent often corrects its plan a few times, so that only the last text of a series is shown. */
  showWrittenPlan(): void {
    if (this.writtenPlan.trim()) this.addAnswer(this.writtenPlan.trim());
    this.writtenPlan = "";
  }

  /** An agent may use the same id in each turn, but the items of a thread need their own. */
  private newCall(id: string): AgentCall {
    const isTaken = this.thread.state.items.some((item) => item.id === id);
    return { itemId: isTaken ? `${id}-${randomUUID()}` : id, locations: [], diffs: [] };
  }

  private commandOutput({ toolCallId, _meta }: ToolCallUpdate): string | undefined {
    const delta = _meta?.terminal_output_delta;
    if (isRecord(delta) && typeof delta.data === "string") {
      this.commandOutputs.set(
        toolCallId,
        limitOutput((this.commandOutputs.get(toolCallId) ?? "") + delta.data),
      );
    }
    return this.commandOutputs.get(toolCallId);
  }

  private addAnswer(text: string): void {
    this.endGrowing();
    this.append("assistant", text);
    this.endGrowing();
  }

  private append(kind: "assistant" | "reasoning", text: string): void {
    const item = this.growing?.kind === kind ? this.thread.find(kind, this.growing.id) : undefined;
    if (item) {
      this.thread.changeItem(kind, item.id, { text: item.text + text });
      return;
    }
    this.endGrowing();
    const id = randomUUID();
    this.growing = { kind, id };
    this.thread.add(
      kind === "assistant" ? { kind, id, text, streaming: true, at: Date.now() } : { kind, id, text },
    );
  }

  private endGrowing(): void {
    if (this.growing?.kind === "assistant")
      this.thread.changeItem("assistant", this.growing.id, { streaming: false });
    this.growing = undefined;
  }

  private showPlan(entries: readonly PlanEntry[]): void {
    const plan = entries
      .filter(({ content }) => content.trim() !== "")
      .map(({ content, status }) => ({
        title: firstPart(content, 300),
        status: status === "completed" ? ("done" as const) : status,
      }));
    this.thread.change({ plan });
  }
}

/** An agent that asks to leave plan mode says its plan nowhere else. */
function proposedPlan({ kind, rawInput }: AgentCall): string | undefined {
  const { plan } = kind === "switch_mode" && isRecord(rawInput) ? rawInput : {};
  return typeof plan === "string" ? plan.trim() : undefined;
}

/** Agents report a refused call as failed, and one that waits for the person as in progress. */
function nextStatus(current: ToolStatus, reported: ToolStatus | null | undefined): ToolStatus {
  if (!reported || (current === "denied" && reported !== "done")) return current;
  return current === "awaiting" && reported === "running" ? current : reported;
}
