import { blocksOf, type HistoryBlock, type HistoryMessage } from "../../../agent/history.ts";
import { translate } from "../../../shared/texts/translate.ts";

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
    const isLonger = text.length > digestLineLength;
    return text ? [`[${role}]: ${text.slice(0, digestLineLength)}${isLonger ? "…" : ""}`] : [];
  });
  const text = [translate("core.compaction.overflowHeader"), ...lines.slice(-digestLines)].join("\n");
  return splice(messages, cut, text, translate("core.compaction.overflowAck"));
}

function splice(messages: History, cut: number, text: string, acknowledgement: string): History {
  const kept = messages.slice(cut);
  const needsAnswer = kept[0]?.role !== "assistant";
  return [
    { role: "user", content: text },
    ...(needsAnswer ? [{ role: "assistant", content: acknowledgement } as const] : []),
    ...kept,
  ];
}

/** What was said and done, for a model to read. */
export const toTranscript = (messages: History): string =>
  messages.map(({ role, content }) => `[${role}]: ${contentToText(content)}`).join("\n\n");

export function contentToText(content: HistoryMessage["content"]): string {
  return typeof content === "string" ? content : content.map(blockToText).filter(Boolean).join("\n");
}

function blockToText(block: HistoryBlock): string {
  if (block.type === "text") return block.text;
  if (block.type === "tool_use") return translate("core.compaction.toolUse", { name: block.name });
  if (block.type !== "tool_result" || typeof block.content !== "string" || block.content === "") return "";
  return translate("core.compaction.toolResult", { content: block.content.slice(0, longestToolResult) });
}
