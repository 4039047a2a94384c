import { createYielder } from "../shared/node/pause.ts";
import type { AgentSetup } from "./agent.ts";
import {
  blocksOf,
  type HistoryBlock,
  type HistoryMessage,
  type ImageBlock,
  type TextBlock,
  textOf,
} from "./history.ts";
import type { ProviderFields } from "./model-answer.ts";
import type { AgentTool } from "./tool.ts";

/**
 * Fields that a provider sent with a tool call and expects back within the same turn. Not stored in the
 * history.
 */
export interface Echo {
  readonly ofMessage: ProviderFields;
  readonly ofCall?: ProviderFields | undefined;
}

/**
 * Writes the bodies of an agent's requests. Messages come last and are written one by one, so that each
 * request begins with the same bytes as the one before: providers read that part from their cache.
 */
export function chatRequestWriter(
  agent: Pick<AgentSetup, "connection" | "tools" | "systemPrompt">,
  echoes: ReadonlyMap<string, Echo> = new Map(),
) {
  const head = requestHead(agent);
  const written = new WeakMap<HistoryMessage, string>();
  return async (messages: readonly HistoryMessage[]): Promise<string> => {
    const parts = agent.systemPrompt ? [writeJson({ role: "system", content: agent.systemPrompt })] : [];
    const pause = createYielder();
    for (const message of messages) {
      let part = written.get(message);
      if (part === undefined) {
        part = chatMessages(message, echoes).map(writeJson).join(",");
        written.set(message, part);
        await pause();
      }
      if (part) parts.push(part);
    }
    return `${head}${parts.join(",")}]}`;
  };
}

/** Gateways reject lone surrogates, which remain where a text was cut in the middle of a character. */
function writeJson(value: unknown): string {
  const text = JSON.stringify(value);
  if (!text.includes("\\ud")) return text;
  return JSON.stringify(value, (_key, part) =>
    typeof part === "string" ? part.replace(/\p{Surrogate}/gu, "\ufffd") : part,
  );
}

function requestHead({ connection, tools }: Pick<AgentSetup, "connection" | "tools">): string {
  const fields = {
    model: connection.modelId,
    stream: true,
    stream_options: { include_usage: true },
    reasoning_effort: connection.reasoningEffort,
    tools: tools.length === 0 ? undefined : tools.filter(isFirstOfName).map(chatTool),
  };
  return `${JSON.stringify(fields).slice(0, -1)},"messages":[`;
}

const isFirstOfName = ({ name }: AgentTool, index: number, tools: readonly AgentTool[]) =>
  tools.findIndex((tool) => tool.name === name) === index;

function chatTool({ name, description, inputSchema }: AgentTool) {
  return { type: "function", function: { name, description, parameters: inputSchema } };
}

/** Depends on the message alone: what follows it later must not change how it was written. */
function chatMessages(message: HistoryMessage, echoes: ReadonlyMap<string, Echo>): object[] {
  if (typeof message.content === "string") return [{ role: message.role, content: message.content }];
  if (message.role === "assistant") return [assistantMessage(message, echoes)];
  const results = blocksOf(message, "tool_result").map((result) => ({
    role: "tool",
    tool_call_id: result.tool_use_id,
    content: typeof result.content === "string" ? result.content : result.content.map(chatPart),
  }));
  const parts = message.content.filter(isTextOrImage).map(chatPart);
  return parts.length === 0 ? results : [...results, { role: "user", content: parts }];
}

function assistantMessage(message: HistoryMessage, echoes: ReadonlyMap<string, Echo>): object {
  const calls = blocksOf(message, "tool_use").map((call) => ({
    ...echoes.get(call.id)?.ofCall,
    id: call.id,
    type: "function",
    function: { name: call.name, arguments: writeJson(call.input) },
  }));
  return {
    ...(calls[0] && echoes.get(calls[0].id)?.ofMessage),
    role: "assistant",
    content: textOf(message) || null,
    tool_calls: calls.length === 0 ? undefined : calls,
  };
}

const isTextOrImage = (block: HistoryBlock): block is TextBlock | ImageBlock =>
  block.type === "text" || block.type === "image";

function chatPart(block: TextBlock | ImageBlock): object {
  if (block.type === "text") return { type: "text", text: block.text };
  return { type: "image_url", image_url: { url: `data:${block.mediaType};base64,${block.data}` } };
}
