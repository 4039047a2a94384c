import { z } from "zod";
import { isRecord } from "../shared/is-record.ts";
import { interruptedAnswerText, isContextOverflow, ModelRequestError } from "./model-request-error.ts";

export interface RequestedCall {
  name: string;
  /** JSON text, as the model wrote it. */
  arguments: string;
  /** What else the provider sent with the call, such as a signature. It wants that back. */
  providerFields?: ProviderFields;
}

export type ProviderFields = Readonly<Record<string, unknown>>;

export interface TokenCounts {
  /** Includes what the provider read from its cache. */
  readonly inputTokens: number;
  readonly outputTokens: number;
  readonly cacheReadTokens: number;
}

/** Receives each piece synchronously, as it arrives. */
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
  /** The reasoning in the provider's own fields. Some refuse the next request unless it comes back. */
  readonly providerFields: {
    reasoning?: string;
    reasoning_content?: string;
    reasoning_details?: ReasoningDetail[];
  } = {};
  private readonly callsByIndex = new Map<number, RequestedCall>();
  private readonly callsById = new Map<string, RequestedCall>();

  private readonly listener: AnswerListener;

  constructor(listener: AnswerListener) {
    this.listener = listener;
  }

  read(data: string, eventName?: string): void {
    if (data.trim() === "[DONE]") {
      this.isClosed = true;
      return;
    }
    if (data.trim() === "" || eventName === "ping") return;
    const chunk = chunkSchema.safeParse(parseJson(data)).data;
    if (!chunk) throw new ModelRequestError(`Not an answer of a model: ${data}`);
    if (chunk.error || chunk.object === "error" || eventName === "error")
      throw new ModelRequestError(data, isContextOverflow(data));
    this.modelId ??= chunk.model ?? undefined;
    if (chunk.usage) this.usage = tokenCounts(chunk.usage);
    const choice = chunk.choices?.[0];
    if (!choice) return;
    if (choice.finish_reason === "error") throw new ModelRequestError(data);
    // Gateways that can't stream answer with a whole message.
    const delta = choice.delta ?? choice.message;
    if (delta) this.readDelta(delta);
    this.finishReason ||= choice.finish_reason || undefined;
  }

  /** To be called when the stream has ended. */
  requireComplete(): void {
    if (!this.isClosed && !this.finishReason) throw new ModelRequestError(interruptedAnswerText);
  }

  private readDelta(delta: Delta): void {
    const reasoning = delta.reasoning_content || delta.reasoning;
    if (reasoning) this.listener.onReasoning(reasoning);
    const { content } = delta;
    const text =
      (Array.isArray(content) ? content.map((part) => part.text ?? "").join("") : content) || delta.refusal;
    if (text) this.listener.onText(text);
    for (const piece of delta.tool_calls ?? []) this.addToCall(piece);

    const fields = this.providerFields;
    for (const name of ["reasoning", "reasoning_content"] as const) {
      if (typeof delta[name] === "string") fields[name] = (fields[name] ?? "") + delta[name];
    }
    for (const detail of delta.reasoning_details ?? []) {
      fields.reasoning_details = withDetail(fields.reasoning_details ?? [], detail);
    }
  }

  private addToCall(piece: ToolCallPiece): void {
    const { index, id, type: _, function: called, ...providerFields } = piece;
    const given = called?.arguments ?? "";
    const text = typeof given === "string" ? given : JSON.stringify(given);
    const known = this.findCall(piece);
    const isNext = known && beginsNext(known, called?.name, text);
    const call = !known || isNext ? this.beginCall() : known;
    // Further calls of one tool may come without its name.
    if (isNext && !called?.name) call.name = known.name;
    if (typeof index === "number") this.callsByIndex.set(index, call);
    if (id) this.callsById.set(id, call);
    // Some gateways repeat the whole name with each piece.
    if (called?.name && called.name !== call.name) call.name += called.name;
    // Some send an empty object ahead of the real arguments.
    call.arguments = call.arguments === "{}" && text.trim() ? text : call.arguments + text;
    if (Object.keys(providerFields).length > 0)
      call.providerFields = { ...call.providerFields, ...providerFields };
  }

  /** A new id with a name begins a call. Any other piece continues one: by its index, its id, or the latest. */
  private findCall({ index, id, function: called }: ToolCallPiece): RequestedCall | undefined {
    const known = id ? this.callsById.get(id) : undefined;
    if (id && !known && called?.name) return undefined;
    if (typeof index !== "number") return known ?? this.toolCalls.at(-1);
    // Some gateways give all calls one id, others all calls one index.
    const atIndex = this.callsByIndex.get(index);
    if (!atIndex) return called?.name ? undefined : known;
    const isIdShared =
      known && [...this.callsByIndex].some(([other, call]) => other !== index && call === known);
    return known && !isIdShared ? known : atIndex;
  }

  private beginCall(): RequestedCall {
    const call = { name: "", arguments: "" };
    this.toolCalls.push(call);
    return call;
  }
}

/** Some gateways tell calls apart by neither index nor id. Nothing but another call follows complete arguments. */
function beginsNext(call: RequestedCall, name: string | null | undefined, text: string): boolean {
  const isOtherTool = Boolean(name) && name !== call.name;
  const isOtherObject = call.arguments !== "{}" && text.trimStart().startsWith("{");
  return (isOtherTool || isOtherObject) && isObject(call.arguments);
}

const isObject = (text: string): boolean => text.trimEnd().endsWith("}") && isRecord(parseJson(text));

/** The text of a detail arrives in pieces, and its signature after them. */
function withDetail(details: readonly ReasoningDetail[], detail: ReasoningDetail): ReasoningDetail[] {
  const last = details.at(-1);
  const field =
    detail.type === "reasoning.text" ? "text" : detail.type === "reasoning.summary" ? "summary" : undefined;
  if (!field || !last || last.type !== detail.type || last.index !== detail.index)
    return [...details, detail];
  const given = Object.fromEntries(
    Object.entries(detail).filter(([, value]) => value !== null && value !== ""),
  );
  return details.with(-1, { ...last, ...given, [field]: `${last[field] ?? ""}${detail[field] ?? ""}` });
}

type ReasoningDetail = Readonly<Record<string, unknown>>;

const deltaSchema = z.object({
  content: z.union([z.string(), z.array(z.object({ text: z.string().nullish() }))]).nullish(),
  refusal: z.string().nullish(),
  reasoning_content: z.string().nullish(),
  reasoning: z.string().nullish(),
  reasoning_details: z.array(z.looseObject({})).nullish().catch(undefined),
  tool_calls: z
    .array(
      z.looseObject({
        index: z.number().nullish(),
        id: z.string().nullish(),
        function: z
          .object({
            name: z.string().nullish(),
            arguments: z.union([z.string(), z.looseObject({})]).nullish(),
          })
          .nullish(),
      }),
    )
    .nullish(),
});

type Delta = z.infer<typeof deltaSchema>;

type ToolCallPiece = NonNullable<Delta["tool_calls"]>[number];

const usageSchema = z.object({
  prompt_tokens: z.number(),
  completion_tokens: z.number(),
  prompt_tokens_details: z.object({ cached_tokens: z.number().nullish() }).nullish(),
});

const chunkSchema = z.object({
  error: z.unknown().optional(),
  object: z.unknown().optional(),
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
