import { z } from "zod";
import { brokenOff, ModelRequestError, saysTooLong } from "./model-request-error.ts";

export interface RequestedCall {
  name: string;
  /** JSON text, as the model wrote it. */
  arguments: string;
}

export interface TokenCounts {
  /** Includes what the provider read from its cache. */
  readonly inputTokens: number;
  readonly outputTokens: number;
  readonly cacheReadTokens: number;
}

/** Hears of each piece in the turn of the event loop in which it arrived. */
export interface AnswerListener {
  onText(piece: string): void;
  onReasoning(piece: string): void;
}

/** One answer of a model, put together from the events of its stream. */
export class ModelAnswer {
  readonly toolCalls: RequestedCall[] = [];
  /** Such as "stop", "tool_calls" or "length". From then on only the usage may follow. */
  finishReason?: string;
  usage?: TokenCounts;
  /** The model that answered, as the gateway names it. */
  modelId?: string;
  isClosed = false;
  private readonly callsByIndex = new Map<number, RequestedCall>();

  private readonly listener: AnswerListener;

  constructor(listener: AnswerListener) {
    this.listener = listener;
  }

  read(data: string, eventName?: string): void {
    if (data.trim() === "[DONE]") {
      this.isClosed = true;
      return;
    }
    const chunk = chunkSchema.safeParse(parseJson(data)).data;
    if (!chunk) throw new ModelRequestError(`Not an answer of a model: ${data}`);
    if (chunk.error || eventName === "error") throw new ModelRequestError(data, saysTooLong(data));
    this.modelId ??= chunk.model ?? undefined;
    if (chunk.usage) this.usage = tokenCounts(chunk.usage);
    const choice = chunk.choices?.[0];
    if (!choice) return;
    if (choice.finish_reason === "error") throw new ModelRequestError(data);
    // Gateways that can't stream answer with a whole message.
    const delta = choice.delta ?? choice.message;
    const reasoning = delta?.reasoning_content || delta?.reasoning;
    if (reasoning) this.listener.onReasoning(reasoning);
    const text = delta?.content || delta?.refusal;
    if (text) this.listener.onText(text);
    for (const piece of delta?.tool_calls ?? []) this.addToCall(piece);
    this.finishReason ||= choice.finish_reason || undefined;
  }

  /** To be called when the stream has ended. */
  requireComplete(): void {
    if (!this.isClosed && !this.finishReason) throw new ModelRequestError(brokenOff);
  }

  private addToCall({ index, id, function: piece }: ToolCallPiece): void {
    // Without an index, an id begins the next call.
    const position = index ?? (id ? this.toolCalls.length : this.toolCalls.length - 1);
    let call = this.callsByIndex.get(position);
    if (!call) {
      call = { name: "", arguments: "" };
      this.callsByIndex.set(position, call);
      this.toolCalls.push(call);
    }
    // Some gateways repeat the whole name with each piece.
    if (piece?.name && piece.name !== call.name) call.name += piece.name;
    call.arguments += piece?.arguments ?? "";
  }
}

const deltaSchema = z.object({
  content: z.string().nullish(),
  refusal: z.string().nullish(),
  reasoning_content: z.string().nullish(),
  reasoning: z.string().nullish(),
  tool_calls: z
    .array(
      z.object({
        index: z.number().nullish(),
        id: z.string().nullish(),
        function: z.object({ name: z.string().nullish(), arguments: z.string().nullish() }).nullish(),
      }),
    )
    .nullish(),
});

type ToolCallPiece = NonNullable<z.infer<typeof deltaSchema>["tool_calls"]>[number];

const usageSchema = z.object({
  prompt_tokens: z.number(),
  completion_tokens: z.number(),
  prompt_tokens_details: z.object({ cached_tokens: z.number().nullish() }).nullish(),
});

const chunkSchema = z.object({
  error: z.unknown().optional(),
  model: z.string().nullish(),
  usage: usageSchema.nullish().catch(undefined),
  choices: z
    .array(
      z.object({
        delta: deltaSchema.nullish(),
        message: deltaSchema.nullish(),
        finish_reason: z.string().nullish(),
      }),
    )
    .nullish(),
});

function tokenCounts(usage: z.infer<typeof usageSchema>): TokenCounts {
  return {
    inputTokens: usage.prompt_tokens,
    outputTokens: usage.completion_tokens,
    cacheReadTokens: usage.prompt_tokens_details?.cached_tokens ?? 0,
  };
}

function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
