import { createParser } from "eventsource-parser";
import type { ModelConnection } from "./agent.ts";
import { type AnswerListener, ModelAnswer } from "./model-answer.ts";
import { describeNetworkFailure, isContextOverflow, ModelRequestError } from "./model-request-error.ts";
import { untilAborted } from "./until-aborted.ts";

/**
 * Sends one request and streams its answer to the listener. Rejects with a `ModelRequestError` if the answer
 * is refused, unreadable or incomplete, and with the signal's reason if it is aborted.
 */
export async function streamCompletion(
  connection: ModelConnection,
  body: string,
  listener: AnswerListener,
  signal: AbortSignal,
): Promise<ModelAnswer> {
  const response = await fromNetwork(signal, () => sendRequest(connection, body, signal));
  if (!response.ok) throw await refusal(response, signal);
  const answer = new ModelAnswer(listener);
  if (response.headers.get("content-type")?.includes("application/json")) {
    answer.read(await fromNetwork(signal, () => response.text()));
  } else if (response.body) {
    await readEvents(response.body.getReader(), answer, signal);
  }
  answer.requireComplete();
  return answer;
}

function sendRequest(connection: ModelConnection, body: string, signal: AbortSignal): Promise<Response> {
  const send = connection.fetch ?? fetch;
  return send(`${connection.baseUrl}/chat/completions`, {
    method: "POST",
    headers: {
      Authorization: `Bearer ${connection.apiKey}`,
      "Content-Type": "application/json",
      Accept: "text/event-stream",
    },
    body,
    signal,
  });
}

async function refusal(response: Response, signal: AbortSignal): Promise<ModelRequestError> {
  // A body that can't be read leaves the status, which says enough.
  const text = await untilAborted(
    signal,
    response.text().catch(() => ""),
  );
  const { status, statusText } = response;
  const isTooLong = status === 413 || (status === 400 && isContextOverflow(text));
  const said = text.trim();
  // A proxy may respond with an HTML page, which says no more than the status.
  const isPage = said.startsWith("<");
  return new ModelRequestError(`HTTP ${status}: ${(!isPage && said) || statusText}`, isTooLong);
}

async function readEvents(
  reader: ReadableStreamDefaultReader<Uint8Array>,
  answer: ModelAnswer,
  signal: AbortSignal,
): Promise<void> {
  const decoder = new TextDecoder();
  const parser = createParser({ onEvent: (event) => answer.read(event.data, event.event) });
  try {
    while (!answer.isClosed) {
      const { done, value } = await fromNetwork(signal, () => reader.read());
      if (done) break;
      parser.feed(decoder.decode(value, { stream: true }));
    }
  } catch (error) {
    reader.cancel().catch(ignoreFailedStream);
    // After the finish reason only the usage can be missing.
    if (answer.finishReason && error instanceof ModelRequestError) return;
    throw error;
  }
  giveBack(reader);
}

/** Drains the stream, so that the connection can be reused for the next request. */
function giveBack(reader: ReadableStreamDefaultReader<Uint8Array>): void {
  const timer = setTimeout(() => reader.cancel().catch(ignoreFailedStream), 500).unref();
  const readOn = async () => {
    while (!(await reader.read()).done);
  };
  readOn()
    .catch(ignoreFailedStream)
    .finally(() => clearTimeout(timer));
}

/** The answer is complete or given up: how its stream ends no longer matters. */
function ignoreFailedStream(): void {}

async function fromNetwork<T>(signal: AbortSignal, work: () => Promise<T>): Promise<T> {
  try {
    return await untilAborted(signal, work());
  } catch (error) {
    signal.throwIfAborted();
    throw new ModelRequestError(describeNetworkFailure(error));
  }
}
