import type { ModelFetch } from "../../../agent/agent.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { toolNames } from "../../../shared/threads/tool-names.ts";
import { createForeignFieldFilter } from "./foreign-fields.ts";
import type { ModelCooldowns } from "./model-cooldowns.ts";
import { type RequestShape, shapeRequest } from "./shape-request.ts";

export interface ShapingOptions {
  readonly cooldowns: ModelCooldowns;
  /** Called for each request, because the person may have changed it. Undefined leaves requests unchanged. */
  shape(): RequestShape | undefined;
}

/**
 * Sends a request with another model where the person wants one for computer use. When that model fails,
 * the request goes out once more with the one that it was made for.
 */
export function createShapingFetch(base: ModelFetch, { cooldowns, shape }: ShapingOptions): ModelFetch {
  const withoutForeignFields = createForeignFieldFilter();
  return async (url, request) => {
    const wanted = shape();
    const body = wanted && callsComputerTools(request.body) ? parse(request.body) : undefined;
    if (!wanted || !body) return base(url, request);

    const { computerModel, fastModel } = wanted;
    const shaped = shapeRequest(body, {
      computerModel: cooldowns.available(computerModel?.model) ? computerModel : undefined,
      fastModel: (modelId) => cooldowns.available(fastModel?.(modelId)),
    });
    const send = (wantedBody: typeof shaped) => {
      const sent = withoutForeignFields(wantedBody, body.model);
      return base(url, sent === body ? request : { ...request, body: JSON.stringify(sent) });
    };
    const response = await send(shaped);
    const isOtherModel = typeof shaped.model === "string" && shaped.model !== body.model;
    const isAboutTheModel = !response.ok && response.status !== 401 && response.status !== 402;
    if (!isOtherModel || !isAboutTheModel || request.signal.aborted) return response;

    cooldowns.coolDown(String(shaped.model));
    // The body of the refused response is not needed.
    response.body?.cancel().catch(() => {});
    return send({ ...shaped, model: body.model });
  };
}

/** Parsing a long conversation is slow, and most have nothing to do with computer use. */
function callsComputerTools(body: string): boolean {
  const messagesAt = body.indexOf('"messages":');
  return ["computer_", toolNames.openOnComputer].some((name) =>
    body.includes(`"function":{"name":"${name}`, messagesAt),
  );
}

function parse(text: string): Record<string, unknown> | undefined {
  const body: unknown = JSON.parse(text);
  return isRecord(body) ? body : undefined;
}
