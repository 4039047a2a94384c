import type { CompactionRequest } from "../../../agent/agent.ts";
import {
  blocksOf,
  type HistoryBlock,
  type HistoryMessage,
  type ToolResultBlock,
} from "../../../agent/history.ts";
import { firstPart, shorten } from "../../../agent/tools/cut-text.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { charactersPerToken } from "./estimate-tokens.ts";
import { longestTranscript, mostDigested } from "./shorten-transcript.ts";

/** This many of the last messages are kept verbatim. */
const keptMessages = 4;
const digestLines = 24;
const digestLineLength = 280;
const longestToolResult = 600;

type History = readonly HistoryMessage[];

/** The first message that stays. A tool result never loses its call. */
export function findCut(messages: History): number {
  let cut = Math.max(0, messages.length - keptMessages);
  while (cut > 0 && blocksOf(messages[cut] as HistoryMessage, "tool_result").length > 0) cut--;
  return cut;
}

/** The summary takes the place of everything before the cut. */
export function applySummary(messages: History, summary: string): History {
  const cut = findCut(messages);
  if (cut === 0) return messages;
  const text = `${translate("core.compaction.summaryHeader")}\n${summary.trim()}`;
  return splice(messages, cut, text, translate("core.compaction.summaryAck"));
}

/** The fallback without a model: keeps the beginning of each older message. */
export function digestOlder(messages: History): History {
  const cut = findCut(messages);
  if (cut === 0 || messages.length <= keptMessages + 2) return messages;
  const lines = messages.slice(0, cut).flatMap(({ role, content }) => {
    const text = contentToText(content).trim();
    return text ? [`[${role}]: ${shorten(text, digestLineLength)}`] : [];
  });
  const text = [translate("core.compaction.overflowHeader"), ...lines.slice(-digestLines)].join("\n");
  return splice(messages, cut, text, translate("core.compaction.overflowAck"));
}

/**
 * The same for a history that the gateway has refused as too long. The latest tool results alone may have
 * outgrown the model, such as after many reads at once, so they are shortened as well.
 */
export function digestRefused(messages: History, { request }: CompactionRequest["budget"]): History {
  const tokens = Math.min(request.triggerTokens, request.inputTokens) / 2;
  return cutResults(digestOlder(messages), tokens * charactersPerToken);
}

/** Shortens the longest tool results until all together have this many characters. */
function cutResults(messages: History, room: number): History {
  const lengths = messages
    .flatMap((message) => blocksOf(message, "tool_result"))
    .map(({ content }) => (typeof content === "string" ? content.length : 0))
    .sort((one, other) => one - other);
  let left = room;
  let limit = Number.POSITIVE_INFINITY;
  for (const [index, length] of lengths.entries()) {
    const share = Math.floor(left / (lengths.length - index));
    if (length > share) {
      limit = share;
      break;
    }
    left -= length;
  }
  if (limit === Number.POSITIVE_INFINITY) return messages;
  const isLong = (block: HistoryBlock): block is ToolResultBlock & { readonly content: string } =>
    block.type === "tool_result" && typeof block.content === "string" && block.content.length > limit;
  return messages.map((message) => {
    if (typeof message.content === "string" || !message.content.some(isLong)) return message;
    const content = message.content.map((block) =>
      isLong(block) ? { ...block, content: `${firstPart(block.content, limit)}\n\n${cutNote}` } : block,
    );
    return { ...message, content };
  });
}

const cutNote = "[The rest was left out: the conversation had become too long. Ask for smaller parts.]";

function splice(messages: History, cut: number, text: string, acknowledgement: string): History {
  const kept = messages.slice(cut);
  const needsAnswer = kept[0]?.role !== "assistant";
  return [
    { role: "user", content: text },
    ...(needsAnswer ? [{ role: "assistant", content: acknowledgement } as const] : []),
    ...kept,
  ];
}

/**
 * What was said and done, for a model to read. Of a long conversation it is only as much of the end as
 * `shortenTranscript` looks at.
 */
export function toTranscript(messages: History): string {
  const parts: string[] = [];
  let length = 0;
  let older = 0;
  for (let index = messages.length - 1; index >= 0; index--) {
    const { role, content } = messages[index] as HistoryMessage;
    if (length > longestTranscript && ++older > mostDigested) break;
    const part = `[${role}]: ${contentToText(content)}`;
    parts.push(part);
    length += part.length;
  }
  return parts.reverse().join("\n\n");
}

export function contentToText(content: HistoryMessage["content"]): string {
  return typeof content === "string" ? content : content.map(blockToText).filter(Boolean).join("\n");
}

function blockToText(block: HistoryBlock): string {
  if (block.type === "text") return block.text;
  if (block.type === "tool_use") return translate("core.compaction.toolUse", { name: block.name });
  if (block.type !== "tool_result" || typeof block.content !== "string" || block.content === "") return "";
  return translate("core.compaction.toolResult", { content: firstPart(block.content, longestToolResult) });
}
