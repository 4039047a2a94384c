import type { ModelFetch } from "../../../agent/agent.ts";
import type { HistoryMessage } from "../../../agent/history.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { isImageRefusal } from "../../../shared/threads/image-refusal.ts";
import { imageRefusedText } from "../agent-texts.ts";

/**
 * Some accounts can't send images to models. Once the gateway has said so, every agent continues with a text
 * in place of each image.
 */
export class RefusedImages {
  private isRefused = false;
  /** The same record each time, so that a request can reuse what was written for the one before. */
  private readonly replaced = new WeakMap<HistoryMessage, HistoryMessage>();

  /** Returns undefined if the messages need no change. */
  withoutImages(messages: readonly HistoryMessage[]): readonly HistoryMessage[] | undefined {
    if (!this.isRefused) return undefined;
    return messages.map((message) => {
      if (typeof message.content === "string") return message;
      const known = this.replaced.get(message) ?? (replaceImages(message) as HistoryMessage);
      this.replaced.set(message, known);
      return known;
    });
  }

  /** Repeats the request that the gateway refused because of its images, without them. */
  fetch(base: ModelFetch, onRefusal: () => void): ModelFetch {
    return async (url, request) => {
      const response = await base(url, request);
      if (response.ok || response.status >= 500) return response;
      const text = await response.text();
      const refused: unknown = isImageRefusal(text) ? JSON.parse(request.body) : undefined;
      const body = replaceImages(refused);
      if (body === refused) return new Response(text, response);
      this.isRefused = true;
      onRefusal();
      return base(url, { ...request, body: JSON.stringify(body) });
    };
  }
}

/** Replaces each image at any depth with the text. A value without images is returned unchanged. */
function replaceImages(value: unknown): unknown {
  if (Array.isArray(value)) {
    const entries = value.map(replaceImages);
    return entries.some((entry, index) => entry !== value[index]) ? entries : value;
  }
  if (!isRecord(value)) return value;
  if (value.type === "image" || value.type === "image_url") return { type: "text", text: imageRefusedText };
  const fields = Object.entries(value).map(([name, field]) => [name, replaceImages(field)] as const);
  return fields.some(([name, field]) => field !== value[name]) ? Object.fromEntries(fields) : value;
}
