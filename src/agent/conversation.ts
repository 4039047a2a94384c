import { createYielder } from "../shared/node/pause.ts";
import { type HistoryBlock, type HistoryMessage, interruptedCall, repairToolCalls } from "./history.ts";
import type { LogEntry } from "./history-log.ts";

const charactersPerToken = 3.8;
const tokensPerImage = 1_500;

/** The history of one agent, with its size for the model. */
export class Conversation {
  private current: HistoryMessage[] = [];
  private size = 0;
  private readonly persist: (...changes: LogEntry[]) => Promise<void>;

  /** Every change is passed to `persist`, which resolves once it is stored. */
  constructor(persist: (...changes: LogEntry[]) => Promise<void> = async () => {}) {
    this.persist = persist;
  }

  get messages(): readonly HistoryMessage[] {
    return this.current;
  }

  /** In tokens: as the gateway counted them, and estimated for what came later. */
  get estimatedSize(): number {
    return this.size;
  }

  /** Replaces what is in memory alone, and keeps the known size. */
  hold(messages: readonly HistoryMessage[]): void {
    this.current = [...messages];
  }

  append(...messages: readonly HistoryMessage[]): Promise<void> {
    this.current.push(...messages);
    for (const message of messages) this.size += estimateTokens(message.content);
    return this.persist(...messages.map((message) => ({ kind: "message", message }) as const));
  }

  /** Appends an earlier conversation in batches, so as not to block the event loop. */
  async appendAll(messages: readonly HistoryMessage[]): Promise<void> {
    const pause = createYielder();
    for (let start = 0; start < messages.length; start += 50) {
      await pause();
      await this.append(...messages.slice(start, start + 50));
    }
  }

  replace(messages: readonly HistoryMessage[]): Promise<void> {
    this.current = [...repairToolCalls(messages, interruptedCall())];
    this.recordSize(0, 0);
    return this.persist({ kind: "compacted", messages: this.current });
  }

  /** Calls that were cut off get a result: without one the gateway refuses the next request. */
  closeToolCalls(reason: string): Promise<void> {
    const mended = repairToolCalls(this.current, interruptedCall(reason));
    return this.append(...mended.slice(this.current.length));
  }

  /** Records the gateway's token count for a request that held the given number of messages. */
  recordSize(tokens: number, messageCount: number): void {
    const later = this.current.slice(messageCount);
    this.size = later.reduce((sum, message) => sum + estimateTokens(message.content), tokens);
  }
}

function estimateTokens(content: HistoryMessage["content"]): number {
  if (typeof content === "string") return Math.ceil(content.length / charactersPerToken);
  return content.reduce((sum, block) => sum + estimateBlock(block), 0);
}

function estimateBlock(block: HistoryBlock): number {
  switch (block.type) {
    case "text":
      return estimateTokens(block.text);
    case "image":
      return tokensPerImage;
    case "tool_use":
      return estimateTokens(JSON.stringify(block.input));
    case "tool_result":
      return estimateTokens(block.content);
  }
}
