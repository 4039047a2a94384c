/*
 * Sends one system message and one user message to a model as a streamed request and gathers the
 * text pieces into one string. The caller gets that text only when the stream has ended, together
 * with the token counts and the time taken. A rejection from the stream passes straight through,
 * so the text gathered until then is lost.
 */
import type { TokenCounts } from "../../../agent/model-answer.ts";
import { streamCompletion } from "../../../agent/stream-completion.ts";
import type { GatewayAccess } from "../../core/gateway/ask-gateway.ts";

export interface Question {
  readonly modelId: string;
  readonly system: string;
  readonly prompt: string;
  readonly effort: "low" | "medium";
  readonly maxTokens: number;
}

export interface SideAnswer {
  readonly text: string;
  /** The model that answered, as the gateway names it. */
  readonly modelId?: string;
  readonly usage: TokenCounts;
  readonly elapsedMs: number;
}

/** One model request outside any conversation. Rejects if it is refused or not answered. */
export async function askModel(
  { gatewayUrl, apiKey }: GatewayAccess,
  { modelId, system, prompt, effort, maxTokens }: Question,
  signal: AbortSignal,
): Promise<SideAnswer> {
  const startedAt = performance.now();
  const body = JSON.stringify({
    model: modelId,
    reasoning_effort: effort,
    max_tokens: maxTokens,
    messages: [
      { role: "system", content: system },
      { role: "user", content: prompt },
    ],
  });
  let text = "";
  const answer = await streamCompletion(
    { modelId, apiKey, baseUrl: `${gatewayUrl}/api/v1` },
    body,
    {
      onText(piece) {
        text += piece;
      },
      // Reasoning is dropped, so `text` holds nothing but the answer.
      onReasoning() {},
    },
    signal,
  );
  // Without a usage report all counts are zero, which a caller can't tell from a request that used
  // no tokens.
  return {
    text,
    modelId: answer.modelId,
    usage: answer.usage ?? { inputTokens: 0, outputTokens: 0, cacheReadTokens: 0 },
    elapsedMs: performance.now() - startedAt,
  };
}
