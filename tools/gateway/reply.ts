import { once } from "node:events";
import type { ServerResponse } from "node:http";
import { setImmediate as endOfTurn, setTimeout as wait } from "node:timers/promises";

/** What a request is answered with. */
export interface Reply {
  readonly reasoning?: string;
  readonly text?: string;
  readonly toolCalls?: readonly { readonly name: string; readonly input: unknown }[];
  /** Missing counts are estimated from the texts. */
  readonly usage?: Partial<Usage>;
  /** The model name in the response; defaults to the requested one. */
  readonly model?: string;
  /** Such as "length"; defaults to "tool_calls" or "stop". */
  readonly finishReason?: string;

  /** Refuses with this status and body, in place of everything above. A text is sent as it is. */
  readonly status?: number;
  readonly body?: unknown;

  /** Before anything is sent; `Infinity` never answers. */
  readonly waitMs?: number;
  /** Between two pieces of a streamed answer. */
  readonly pieceMs?: number;
  /** A streamed answer sends its pieces and holds back its end until then; any other is held back whole. */
  readonly endsAfter?: Promise<void>;
  /** A streamed answer breaks off after so many characters … */
  readonly breakAfter?: number;
  /** … because the connection is cut (the default), ends in the middle of a line, or falls silent. */
  readonly breakBy?: "cut" | "half-line" | "silence";
}

export interface Usage {
  /** Includes the cached ones. */
  readonly inputTokens: number;
  readonly outputTokens: number;
  readonly cachedTokens: number;
}

export interface ChatRequest {
  readonly model: string;
  readonly stream?: boolean;
  readonly messages: readonly ChatMessage[];
  readonly tools?: readonly { readonly function: { readonly name: string } }[];
  readonly reasoning_effort?: string;
}

export interface ChatMessage {
  readonly role: string;
  readonly content: unknown;
  readonly tool_calls?: readonly { readonly id: string; readonly function: { readonly name: string } }[];
  readonly tool_call_id?: string;
}

interface ToolCall {
  readonly index: number;
  readonly id: string;
  readonly type: "function";
  readonly function: { readonly name: string; readonly arguments: string };
}

let lastAnswer = 0;

/** Returns what was used, or nothing when the answer broke off. */
export async function sendAnswer(
  response: ServerResponse,
  request: ChatRequest,
  reply: Reply,
): Promise<Usage | undefined> {
  const number = ++lastAnswer;
  const { model = request.model } = reply;
  const head = { id: `chatcmpl-${number}`, created: Math.floor(Date.now() / 1000), model };
  const toolCalls = (reply.toolCalls ?? []).map(
    ({ name, input }, index): ToolCall => ({
      index,
      id: `call_${number}_${index}`,
      type: "function",
      function: { name, arguments: JSON.stringify(input) },
    }),
  );
  const finishReason = reply.finishReason ?? (toolCalls.length > 0 ? "tool_calls" : "stop");
  const used = { ...estimateUsage(request, reply), ...reply.usage };
  const usage = {
    prompt_tokens: used.inputTokens,
    completion_tokens: used.outputTokens,
    total_tokens: used.inputTokens + used.outputTokens,
    prompt_tokens_details: { cached_tokens: used.cachedTokens },
  };

  if (!request.stream) {
    const message = {
      role: "assistant",
      content: reply.text ?? null,
      reasoning: reply.reasoning,
      tool_calls: toolCalls.length > 0 ? toolCalls : undefined,
    };
    const choices = [{ index: 0, message, finish_reason: finishReason }];
    sendJson(response, 200, { ...head, object: "chat.completion", choices, usage });
    return used;
  }

  const event = (fields: object) =>
    `data: ${JSON.stringify({ ...head, object: "chat.completion.chunk", ...fields })}\n\n`;
  const choice = (delta: object, reason: string | null = null) =>
    event({ choices: [{ index: 0, delta, finish_reason: reason }] });

  response.writeHead(200, { "Content-Type": "text/event-stream", "Cache-Control": "no-cache" });
  response.write(choice({ role: "assistant", content: "" }));
  let left = reply.breakAfter ?? Number.POSITIVE_INFINITY;
  for (const { text, delta } of piecesOf(reply, toolCalls)) {
    if (left === 0) break;
    if (reply.pieceMs) await pause(response, reply.pieceMs);
    if (response.destroyed) return undefined;
    const sent = text.slice(0, left);
    left -= sent.length;
    if (!response.write(choice(delta(sent)))) await drained(response);
  }
  await reply.endsAfter;
  const end = choice({}, finishReason);
  if (left === 0) {
    if (reply.breakBy === "silence") return undefined;
    if (reply.breakBy === "half-line") response.end(end.slice(0, end.length / 2));
    else {
      // What was written reaches the socket only at the end of this turn.
      await endOfTurn();
      response.socket?.destroySoon();
    }
    return undefined;
  }
  response.write(end);
  response.write(event({ choices: [], usage }));
  response.end("data: [DONE]\n\n");
  return used;
}

interface Piece {
  readonly text: string;
  delta(text: string): object;
}

function* piecesOf(reply: Reply, toolCalls: readonly ToolCall[]): Generator<Piece> {
  for (const text of split(reply.reasoning)) yield { text, delta: (reasoning) => ({ reasoning }) };
  for (const text of split(reply.text)) yield { text, delta: (content) => ({ content }) };
  for (const { index, id, type, function: called } of toolCalls) {
    const head = { index, id, type, function: { name: called.name, arguments: "" } };
    yield { text: "", delta: () => ({ tool_calls: [head] }) };
    for (const text of split(called.arguments)) {
      yield { text, delta: (piece) => ({ tool_calls: [{ index, function: { arguments: piece } }] }) };
    }
  }
}

const split = (text = "") => text.match(/.{1,12}/gsu) ?? [];

/** About four characters are a token, and all but the newest message was read from the cache. */
function estimateUsage(request: ChatRequest, reply: Reply): Usage {
  const tokens = (value: unknown) => Math.ceil((JSON.stringify(value)?.length ?? 0) / 4);
  return {
    inputTokens: tokens(request.messages) + tokens(request.tools),
    outputTokens: tokens([reply.reasoning, reply.text, reply.toolCalls]),
    cachedTokens: tokens(request.tools) + tokens(request.messages.slice(0, -1)),
  };
}

export function sendJson(response: ServerResponse, status: number, body: unknown): void {
  const text = typeof body === "string" ? body : JSON.stringify(body);
  response.writeHead(status, { "Content-Type": "application/json" }).end(text);
}

/** Waits for this long, or until the client disconnects. */
export async function pause(response: ServerResponse, ms: number): Promise<void> {
  const over = new AbortController();
  const { signal } = over;
  const waits = Number.isFinite(ms) ? [wait(ms, undefined, { signal }).catch(() => {})] : [];
  await Promise.race([closing(response, signal), ...waits]);
  over.abort();
}

/** Called for each piece of a long answer, so it must not leak listeners. */
const closing = async (response: ServerResponse, signal: AbortSignal) => {
  if (!response.destroyed) await once(response, "close", { signal }).catch(() => {});
};

async function drained(response: ServerResponse): Promise<void> {
  const over = new AbortController();
  const { signal } = over;
  await Promise.race([once(response, "drain", { signal }).catch(() => {}), closing(response, signal)]);
  over.abort();
}
