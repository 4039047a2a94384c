import { translate } from "../../shared/texts/translate.ts";
import { floodFailure, McpFailure, maxMessageBytes, unreachableFailure } from "./mcp-failure.ts";
import type { RemoteAddress, TransportEvents } from "./mcp-transport.ts";

/**
 * A `fetch` for the protocol's library that reports a server which goes away or sends without end. By itself
 * the library would wait for the time-out in the first case, and fill the memory in the second.
 */
export function watchedFetch({ transport }: RemoteAddress, { onLost }: TransportEvents) {
  return async (url: string | URL, init?: RequestInit): Promise<Response> => {
    const isPost = init?.method === "POST";
    // Over SSE all answers come on one lasting stream. Streamable HTTP opens its optional one again by itself.
    const isAnswerStream = transport === "sse" && !isPost;
    const carriesAnswers = isPost || isAnswerStream;
    const lose = () => onLost(new McpFailure(translate("core.mcp.failures.lost")));

    const response = await fetch(url, init).catch((error: unknown) => {
      if (carriesAnswers) onLost(unreachableFailure(new URL(url), error));
      throw error;
    });
    const reader = response.body?.getReader();
    if (!reader) return response;
    const isEventStream = response.ok && response.headers.get("content-type")?.includes("text/event-stream");
    let bytesSinceMessage = 0;
    let isCancelled = false;
    const body = new ReadableStream<Uint8Array>({
      async pull(controller) {
        const { done, value } = await reader.read().catch((error: unknown) => {
          if (carriesAnswers) lose();
          throw error;
        });
        if (isCancelled) return;
        if (done) {
          controller.close();
          if (isAnswerStream && isEventStream) lose();
          return;
        }
        bytesSinceMessage = isEventStream && endsEvent(value) ? 0 : bytesSinceMessage + value.length;
        if (bytesSinceMessage > maxMessageBytes) onLost(floodFailure());
        else controller.enqueue(value);
      },
      cancel(reason) {
        isCancelled = true;
        return reader.cancel(reason);
      },
    });
    return new Response(body, response);
  };
}

function endsEvent(chunk: Uint8Array): boolean {
  const bytes = Buffer.from(chunk.buffer, chunk.byteOffset, chunk.length);
  return bytes.includes("\n\n") || bytes.includes("\n\r\n");
}
