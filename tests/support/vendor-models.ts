/*
 * Serves scripted model answers over HTTP in the formats of three vendors. The end of a request's
 * path chooses the function that turns the queued step, or its absence, into that vendor's events,
 * which are then written as one event stream. A test sets the step before the agent asks; the
 * first main request takes it and clears it, so the agent's follow-up request gets the final text
 * and its turn ends. The recorded bodies and headers let a test see what the agent sent.
 */
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { text as readText } from "node:stream/consumers";

/** What the model has its agent do. */
export type ModelStep =
  | { readonly kind: "create"; readonly path: string; readonly line: string }
  | { readonly kind: "delete"; readonly path: string }
  | { readonly kind: "run"; readonly command: string };

export const finalAnswer = "That was all.";

/**
 * A stand-in for the model services of Anthropic, OpenAI and Google on the loopback address. It answers an
 * agent's next request with the queued step, and every other one with a text. As a proxy it refuses
 * everything.
 */
export class VendorModels {
  /** The bodies of the requests in which an agent asked what to do. */
  readonly requests: string[] = [];
  /** The headers of the same requests. */
  readonly headers: string[] = [];
  /**
   * Holds one step at most: setting another before an agent has asked replaces the first.
   */
  step: ModelStep | undefined;
  /**
   * There is no listener for CONNECT, so Node closes the connection of a client that asks for a
   * tunnel.
   */
  private readonly server = createServer((request, response) => void this.answer(request, response));

  static async open(): Promise<VendorModels> {
    const models = new VendorModels();
    const { server } = models;
    // Codex tries a WebSocket first.
    server.on("upgrade", (_, socket) =>
      socket.on("error", () => {}).end("HTTP/1.1 426 Upgrade Required\r\n\r\n"),
    );
    // Port 0 has the system choose a free port, so several of these can run side by side. The
    // address is known only once the server listens.
    await once(server.listen(0, "127.0.0.1"), "listening");
    return models;
  }

  get url(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  async close(): Promise<void> {
    // Agents may keep connections open, and the "close" event would wait for them.
    this.server.closeAllConnections();
    await once(this.server.close(), "close");
  }

  private async answer(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const path = new URL(request.url ?? "", this.url).pathname;
    // An agent that goes away while sending leaves an empty body, which does not count as a main
    // request.
    const body = await readText(request).catch(() => "");
    // This request wants one JSON answer and not a stream. The text inside is JSON as well, hence
    // the two calls of JSON.stringify. It leaves the queued step alone.
    if (path.endsWith(":generateContent")) {
      const routing = JSON.stringify({ complexity_reasoning: "Simple.", complexity_score: 1 });
      response
        .setHeader("content-type", "application/json")
        .end(JSON.stringify(geminiAnswer({ text: routing })));
      return;
    }
    // The path is compared without its query, so "?alt=sse" after it does no harm.
    const eventsOf = Object.entries(streams).find(([ending]) => path.endsWith(ending))?.[1];
    if (!eventsOf) return void response.writeHead(404).end();

    // Agents also ask for titles and the like.
    const isMain =
      /"(?:Bash|exec_command|run_shell_command|exit_plan_mode)"|exec_command/.test(body) &&
      !body.includes("very short title");
    // Taken before it is cleared. A side request, such as one for a title, gets the text and
    // leaves the step for the main one.
    const step = isMain ? this.step : undefined;
    if (isMain) {
      this.step = undefined;
      this.requests.push(body);
      this.headers.push(JSON.stringify(request.headers));
    }
    response.setHeader("content-type", "text/event-stream");
    // The number counts the main requests including this one: the first gets "call_1", the second
    // "call_2". Agents match a tool's result to its call by this id, so it must differ between
    // calls.
    for (const event of eventsOf(step, `call_${this.requests.length}`)) {
      // Gemini's events have no type and go out as data alone.
      const name = "type" in event ? `event: ${event.type}\n` : "";
      response.write(`${name}data: ${JSON.stringify(event)}\n\n`);
    }
    response.end();
  }
}

type Events = (step: ModelStep | undefined, id: string) => readonly object[];

/**
 * The path goes into the shell command as it is, so it must be a single plain word.
 */
const commandOf = (step: Exclude<ModelStep, { kind: "create" }>) =>
  step.kind === "run" ? step.command : `rm ${step.path}`;

const anthropicEvents: Events = (step, id) => {
  // Stays undefined without a step, and this alone decides below between a tool call and the final
  // text.
  const call =
    step?.kind === "create"
      ? { name: "Write", input: { file_path: step.path, content: `${step.line}\n` } }
      : step && { name: "Bash", input: { command: commandOf(step) } };
  const usage = { input_tokens: 1, output_tokens: 1 };
  const message = {
    id: `msg_${id}`,
    type: "message",
    role: "assistant",
    model: "claude",
    content: [],
    usage,
  };
  // The block opens with empty input, and the real input follows as JSON text in a single delta.
  const block = call ? { type: "tool_use", id, name: call.name, input: {} } : { type: "text", text: "" };
  const delta = call
    ? { type: "input_json_delta", partial_json: JSON.stringify(call.input) }
    : { type: "text_delta", text: finalAnswer };
  return [
    { type: "message_start", message },
    { type: "content_block_start", index: 0, content_block: block },
    { type: "content_block_delta", index: 0, delta },
    { type: "content_block_stop", index: 0 },
    { type: "message_delta", delta: { stop_reason: call ? "tool_use" : "end_turn" }, usage },
    { type: "message_stop" },
  ];
};

const openAiEvents: Events = (step, id) => {
  const message = { type: "message", id: `msg_${id}`, role: "assistant" };
  // The three events share one message id, so that the delta belongs to the item that was added
  // before it.
  const text = [
    { type: "response.output_item.added", item: { ...message, content: [] } },
    { type: "response.output_text.delta", item_id: message.id, delta: finalAnswer },
    {
      type: "response.output_item.done",
      item: { ...message, content: [{ type: "output_text", text: finalAnswer }] },
    },
  ];
  return [
    { type: "response.created", response: { id } },
    ...(step ? [{ type: "response.output_item.done", item: { call_id: id, ...openAiCall(step) } }] : text),
    { type: "response.completed", response: { id } },
  ];
};

/**
 * Only "run" goes through the shell. Creating and deleting are patches, so a path "a.txt" with the
 * line "hi" becomes "Add File: a.txt" followed by "+hi", between the patch's begin and end lines.
 */
function openAiCall(step: ModelStep) {
  if (step.kind === "run") {
    const input = {
      cmd: step.command,
      sandbox_permissions: "require_escalated",
      justification: "It is needed.",
    };
    return { type: "function_call", name: "exec_command", arguments: JSON.stringify(input) };
  }
  const change =
    step.kind === "create" ? `Add File: ${step.path}\n+${step.line}` : `Delete File: ${step.path}`;
  return {
    type: "custom_tool_call",
    name: "apply_patch",
    input: `*** Begin Patch\n*** ${change}\n*** End Patch`,
  };
}

/**
 * Used for the streamed and the single answer alike, which have the same shape.
 */
const geminiAnswer = (part: object) => ({
  candidates: [{ content: { role: "model", parts: [part] }, finishReason: "STOP" }],
});

/**
 * Ignores the id, and gives the whole answer in one event.
 */
const geminiEvents: Events = (step) => {
  const functionCall =
    step?.kind === "create"
      ? { name: "write_file", args: { file_path: step.path, content: `${step.line}\n` } }
      : step && { name: "run_shell_command", args: { command: commandOf(step) } };
  return [geminiAnswer(functionCall ? { functionCall } : { text: finalAnswer })];
};

/** By the end of the request's path. */
const streams = {
  "/v1/messages": anthropicEvents,
  "/v1/responses": openAiEvents,
  ":streamGenerateContent": geminiEvents,
};
