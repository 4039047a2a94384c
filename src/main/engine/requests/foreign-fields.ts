import { isRecord } from "../../../shared/is-record.ts";

type ChatBody = Readonly<Record<string, unknown>>;

/**
 * A provider's reasoning and signatures go back only to the model that made them. Returns a function for the
 * requests of one session, which removes them from the tool calls made before the model changed.
 */
export function createForeignFieldFilter(): (body: ChatBody, usualModel: unknown) => ChatBody {
  const foreignCalls = new Set<unknown>();
  let latestModel: unknown;
  return (body, usualModel) => {
    const messages = Array.isArray(body.messages) ? body.messages.filter(isRecord) : [];
    if (body.model !== (latestModel ?? usualModel)) {
      for (const { id } of messages.flatMap(callsOf)) foreignCalls.add(id);
    }
    latestModel = body.model;
    if (foreignCalls.size === 0) return body;
    const plain = messages.map((message) =>
      callsOf(message).some(({ id }) => foreignCalls.has(id)) ? withoutProviderFields(message) : message,
    );
    return { ...body, messages: plain };
  };
}

const callsOf = ({ tool_calls: calls }: ChatBody) => (Array.isArray(calls) ? calls.filter(isRecord) : []);

const withoutProviderFields = (message: ChatBody) => ({
  role: message.role,
  content: message.content,
  tool_calls: callsOf(message).map((call) => ({ id: call.id, type: call.type, function: call.function })),
});
