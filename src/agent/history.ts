/** A message of a session, in a provider-neutral form. */
export interface HistoryMessage {
  readonly role: "user" | "assistant";
  readonly content: string | readonly HistoryBlock[];
}

export type HistoryBlock = TextBlock | ImageBlock | ToolUseBlock | ToolResultBlock;

export interface TextBlock {
  readonly type: "text";
  readonly text: string;
}

export interface ImageBlock {
  readonly type: "image";
  /** Base64. */
  readonly data: string;
  readonly mediaType: string;
}

/** Appears in assistant messages. */
interface ToolUseBlock {
  readonly type: "tool_use";
  readonly id: string;
  readonly name: string;
  readonly input: unknown;
}

/** Appears in user messages, after the call it belongs to. */
export interface ToolResultBlock {
  readonly type: "tool_result";
  readonly tool_use_id: string;
  /** A list only when the tool answered with images. */
  readonly content: string | readonly (TextBlock | ImageBlock)[];
  readonly is_error?: true;
}

export function userMessage(text: string, images: readonly string[] = []): HistoryMessage {
  if (images.length === 0) return { role: "user", content: text };
  const blocks = images.map(imageBlock);
  return { role: "user", content: text.trim() ? [{ type: "text", text }, ...blocks] : blocks };
}

function imageBlock(address: string): ImageBlock {
  const match = /^data:([^;,]+);base64,/.exec(address);
  if (!match?.[1]) throw new Error("An image must be a base64 data address.");
  return { type: "image", mediaType: match[1], data: address.slice(match[0].length) };
}

/**
 * A provider refuses a conversation in which a tool call has no result right after it, or a result has
 * no call. Calls that were cut off get the given text as their result, results without a call are dropped.
 */
export function repairToolCalls(
  messages: readonly HistoryMessage[],
  interrupted: string,
): readonly HistoryMessage[] {
  const mended: HistoryMessage[] = [];
  let open = new Set<string>();
  const closeOpenCalls = () => {
    for (const id of open) mended.push(toolResult(id, interrupted, true));
    open = new Set();
  };
  for (const message of messages) {
    const results = blocksOf(message, "tool_result");
    const answered = results.filter((result) => open.delete(result.tool_use_id));
    if (answered.length === 0) closeOpenCalls();
    if (answered.length === results.length) mended.push(message);
    else {
      const orphans = new Set<HistoryBlock>(results.filter((result) => !answered.includes(result)));
      const rest = (message.content as readonly HistoryBlock[]).filter((block) => !orphans.has(block));
      if (rest.length > 0) mended.push({ ...message, content: rest });
    }
    if (message.role === "assistant") open = new Set(blocksOf(message, "tool_use").map((call) => call.id));
  }
  closeOpenCalls();
  return mended;
}

/** The result that the model reads for an interrupted call. */
export function interruptedCall(reason = "the program ended"): string {
  return `This call was interrupted: ${reason}. It may have been carried out in part.`;
}

export function toolResult(
  id: string,
  content: ToolResultBlock["content"],
  isError: boolean,
): HistoryMessage {
  const block: ToolResultBlock = { type: "tool_result", tool_use_id: id, content };
  return { role: "user", content: [isError ? { ...block, is_error: true } : block] };
}

export function textOf(message: HistoryMessage): string {
  if (typeof message.content === "string") return message.content;
  return blocksOf(message, "text")
    .map((block) => block.text)
    .join("\n\n");
}

export function blocksOf<Type extends HistoryBlock["type"]>(message: HistoryMessage, type: Type) {
  if (typeof message.content === "string") return [];
  return message.content.filter(
    (block): block is Extract<HistoryBlock, { type: Type }> => block.type === type,
  );
}
