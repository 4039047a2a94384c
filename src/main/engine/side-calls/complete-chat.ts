/*
 * Posts one chat question to the gateway and turns the reply into an answer or a refusal, told
 * apart by `kind`. An error status comes back as a value, while a failed fetch rejects, so callers
 * have to handle both. The body is treated as unknown data: fields are checked before use, and a
 * missing one becomes an empty string, a zero or an absent `modelId`.
 */
import type { TokenCounts } from "../../../agent/model-answer.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { type GatewayAccess, readAnswer, toNumber } from "../../core/gateway/ask-gateway.ts";

export interface ChatQuestion {
  readonly modelId: string;
  readonly system: string;
  readonly prompt: string;
  readonly temperature: number;
  readonly maxTokens: number;
  readonly timeoutMs: number;
  readonly signal?: AbortSignal;
}

export type ChatCompletion = ChatAnswer | ChatRefusal;

export interface ChatAnswer {
  readonly kind: "answer";
  readonly text: string;
  /** "length" when the answer was cut off. */
  readonly finishReason: string;
  /** The model that answered, if the gateway says so. */
  readonly modelId?: string;
  readonly usage: TokenCounts;
  /**
   * At least 1, even if the clock shows no time between start and end.
   */
  readonly elapsedMs: number;
}

interface ChatRefusal {
  readonly kind: "refusal";
  readonly status: number;
  /** As the gateway words it; empty when it gives no reason. */
  readonly detail: string;
}

/** One non-streaming request. Rejects only if no response arrives. */
export async function completeChat(
  { gatewayUrl, apiKey }: GatewayAccess,
  { modelId, system, prompt, temperature, maxTokens, timeoutMs, signal }: ChatQuestion,
): Promise<ChatCompletion> {
  const startedAt = performance.now();
  // The timeout and the caller's signal both end the request, whichever comes first. Without a
  // caller's signal the timeout stands alone.
  const response = await fetch(`${gatewayUrl}/api/v1/chat/completions`, {
    method: "POST",
    headers: { Authorization: `Bearer ${apiKey}`, "Content-Type": "application/json" },
    body: JSON.stringify({
      model: modelId,
      temperature,
      max_tokens: maxTokens,
      messages: [
        { role: "system", content: system },
        { role: "user", content: prompt },
      ],
    }),
    signal: AbortSignal.any([AbortSignal.timeout(timeoutMs), ...(signal ? [signal] : [])]),
  });
  const { status, isOk, body } = await readAnswer(response);
  // A body that isn't an object is read as an empty one. With a good status that still gives an
  // answer, whose text is empty.
  const answer = isRecord(body) ? body : {};
  if (!isOk) return { kind: "refusal", status, detail: refusalText(answer.error) };

  const choice: unknown = Array.isArray(answer.choices) ? answer.choices[0] : undefined;
  const { message, finish_reason: finishReason } = isRecord(choice) ? choice : {};
  return {
    kind: "answer",
    text: isRecord(message) && typeof message.content === "string" ? message.content : "",
    finishReason: String(finishReason ?? ""),
    ...(typeof answer.model === "string" && { modelId: answer.model }),
    usage: readUsage(answer.usage),
    elapsedMs: Math.max(1, performance.now() - startedAt),
  };
}

/**
 * Accepts an error that is a plain string, such as "no", or an object with a message, such as
 * "Slow down". Anything else gives an empty string, and `askAndCount` then names the status
 * instead.
 */
function refusalText(error: unknown): string {
  const text = isRecord(error) ? error.message : error;
  return typeof text === "string" ? text.trim() : "";
}

function readUsage(value: unknown): TokenCounts {
  const usage = isRecord(value) ? value : {};
  const details = isRecord(usage.prompt_tokens_details) ? usage.prompt_tokens_details : {};
  // Negative counts are raised to 0, so usage can't lower a cost.
  const count = (tokens: unknown) => Math.max(0, toNumber(tokens) ?? 0);
  return {
    inputTokens: count(usage.prompt_tokens),
    outputTokens: count(usage.completion_tokens),
    cacheReadTokens: count(details.cached_tokens),
  };
}
