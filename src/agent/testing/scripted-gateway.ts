/*
 * Runs an HTTP server for tests that answers chat requests from a queue and records what it was
 * sent. Requests with unpaired tool calls, bad tool names or broken characters are refused before
 * an answer is taken from the queue. `say`, `call` and `refuse` make ready answers, while `begin`,
 * `sendEvent` and `sendText` serve answers written by hand, which must also end the response
 * themselves.
 */
import { once } from "node:events";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import type { ModelConnection } from "../agent.ts";

/** Answers one request. */
export type Answer = (response: ServerResponse, request: ChatRequest) => void | Promise<void>;

export interface ChatRequest {
  readonly text: string;
  readonly messages: readonly ChatMessage[];
}

/**
 * A message with the role "tool" names in `tool_call_id` the entry of an earlier message's
 * `tool_calls` that it answers.
 */
export interface ChatMessage {
  readonly role: string;
  readonly content: unknown;
  readonly tool_calls?: readonly { readonly id: string; readonly function: { readonly name: string } }[];
  readonly tool_call_id?: string;
}

/** For tests: a gateway on the loopback address that gives one answer after another. */
export async function openGateway(...answers: readonly Answer[]) {
  const waiting = [...answers];
  const requests: ChatRequest[] = [];
  const server = createServer(async (incoming, response) => {
    const chunks: Buffer[] = [];
    for await (const chunk of incoming) chunks.push(chunk as Buffer);
    const text = Buffer.concat(chunks).toString();
    const request = { text, messages: JSON.parse(text).messages as ChatMessage[] };
    // Recorded before the check, so refused requests are in the list as well.
    requests.push(request);
    const problem = findProblem(request.messages) ?? (text.includes("\\ud") ? "half a character" : undefined);
    // A refusal leaves the queue as it is, because `shift` is not reached. An empty queue gives
    // status 500.
    const answer = problem ? refuse(400, problem) : (waiting.shift() ?? refuse(500, "no answer is left"));
    await answer(response, request);
  });
  // Port 0 lets the system pick a free one, which can be read once the server listens.
  server.listen(0, "127.0.0.1");
  await once(server, "listening");
  const connection: ModelConnection = {
    modelId: "test-model",
    apiKey: "secret-key",
    baseUrl: `http://127.0.0.1:${(server.address() as AddressInfo).port}/api/v1`,
  };
  return {
    connection,
    requests,
    answerNext: (...more: readonly Answer[]) => waiting.push(...more),
    [Symbol.asyncDispose]: async () => {
      // An answer may have left its response open, and `close` would wait for that connection.
      server.closeAllConnections();
      server.close();
      await once(server, "close");
    },
  };
}

/** Real gateways refuse a conversation whose tool calls and results don't pair up. */
function findProblem(messages: readonly ChatMessage[]): string | undefined {
  // The ids of calls still without a result. After calls call_0 and call_1, a result for call_0
  // leaves call_1 open, and a user message at that point is refused. An answered id is removed, so
  // a second result for it is refused too.
  let open: string[] = [];
  for (const message of messages) {
    const names = message.tool_calls?.map((call) => call.function.name) ?? [];
    if (!names.every((name) => /^[\w-]{1,64}$/.test(name))) return `no tool can be called ${names}`;
    if (message.role === "tool") {
      if (!open.includes(message.tool_call_id ?? "")) return `no call ${message.tool_call_id}`;
      open = open.filter((id) => id !== message.tool_call_id);
    } else if (open.length > 0) return `no result for ${open}`;
    else open = message.tool_calls?.map((call) => call.id) ?? [];
  }
  return open.length > 0 ? `no result for ${open}` : undefined;
}

export const refuse =
  (status: number, body: string): Answer =>
  (response) => {
    response.writeHead(status).end(body);
  };

export const say = (...pieces: readonly string[]): Answer =>
  stream(...pieces.map((content) => ({ delta: { content } })), { delta: {}, finish_reason: "stop" });

/**
 * Sends each call in three pieces: id and name, then the two halves of the arguments, which are
 * matched by index alone. The input {} arrives as "{" and "}". The ids start again at call_0 with
 * each answer.
 */
export const call = (...calls: readonly [name: string, input: unknown][]): Answer =>
  stream(
    ...calls.flatMap(([name, input], index) => {
      const text = JSON.stringify(input);
      const half = Math.floor(text.length / 2);
      return [
        { index, id: `call_${index}`, function: { name, arguments: "" } },
        { index, function: { arguments: text.slice(0, half) } },
        { index, function: { arguments: text.slice(half) } },
      ].map((piece) => ({ delta: { tool_calls: [piece] } }));
    }),
    { delta: {}, finish_reason: "tool_calls" },
  );

function stream(...choices: readonly object[]): Answer {
  return (response) => {
    begin(response);
    for (const choice of choices) sendEvent(response, { choices: [choice] });
    // The usage follows the finish reason in a chunk without choices, so a reader that stops at
    // the finish reason misses it.
    const usage = { prompt_tokens: 100, completion_tokens: 10, prompt_tokens_details: { cached_tokens: 40 } };
    sendEvent(response, { choices: [], usage });
    response.end("data: [DONE]\n\n");
  };
}

/**
 * Call this before the first event: a write sends the headers, and `writeHead` throws after that.
 */
export function begin(response: ServerResponse): void {
  response.writeHead(200, { "Content-Type": "text/event-stream" });
}

export function sendEvent(response: ServerResponse, event: object): void {
  response.write(`data: ${JSON.stringify(event)}\n\n`);
}

export function sendText(response: ServerResponse, content: string): void {
  sendEvent(response, { choices: [{ delta: { content } }] });
}
