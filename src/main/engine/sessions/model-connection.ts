/*
 * Builds the connection through which a session's agent reaches the gateway, and decides whether
 * an open session still fits the current settings. A request passes the stall watchdog, then the
 * image filter, then the shaping step, and last the plain fetch, which notes the model named in
 * the body. Model, key, address and effort are fixed when the connection is built, while the
 * shaping preferences are read anew whenever a shape is asked for.
 */
import type { ModelConnection, ModelFetch } from "../../../agent/agent.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { fastModelFor, type RequestShape } from "../requests/shape-request.ts";
import { createShapingFetch } from "../requests/shaping-fetch.ts";
import { createStallWatchdogFetch } from "../requests/stall-watchdog.ts";
import type { ThreadConnection } from "./thread-connection.ts";

/** The gateway and the model as the thread wants them now. */
export function modelConnection(context: EngineContext, thread: LiveThread): ThreadConnection {
  const { settings } = context;
  const { modelId, effort = "auto" } = thread.summary;
  const apiKey = settings.apiKey();
  if (!apiKey)
    throw new Error(
      translate(settings.hasKey() ? "core.gateway.apiKeyUnreadable" : "core.engine.errors.setupConnection"),
    );
  const model = context.models().find(({ id }) => id === modelId);
  let latestModelId = modelId;
  const send: ModelFetch = (url, request) => {
    // The body begins with its model. Without the copy, that piece would keep the whole body in memory.
    latestModelId = Buffer.from(/^\{"model":"([^"\\]+)"/.exec(request.body)?.[1] ?? modelId).toString();
    // Not awaited, so the run learns that the request is out before any response arrives. The run
    // is looked up now because a connection can outlast the run it was built for.
    const response = fetch(url, request);
    thread.run?.requestMade();
    return response;
  };
  return {
    modelId,
    baseUrl: `${settings.gatewayUrl()}/api/v1`,
    apiKey,
    reasoningEffort: effort === "auto" ? undefined : effort,
    contextTokens: model?.context ?? undefined,
    fetch: requestFetch(context, thread, send),
    // A function, because the value changes with each request. Before the first one it gives the
    // thread's own model.
    latestModelId: () => latestModelId,
  };
}

/**
 * Leaves out fetch, which is a new function for each connection and would make any two differ. An
 * effort of "auto" and an unset one are equal here, as both become undefined.
 */
export function isSameConnection(one: ModelConnection, other: ModelConnection): boolean {
  return (["modelId", "baseUrl", "apiKey", "reasoningEffort"] as const).every(
    (field) => one[field] === other[field],
  );
}

function requestFetch(context: EngineContext, thread: LiveThread, send: ModelFetch): ModelFetch {
  const { cooldowns, refusedImages } = context;
  const shaping = createShapingFetch(send, { cooldowns, shape: () => wantedShape(context, thread) });
  return createStallWatchdogFetch(
    refusedImages.fetch(shaping, () => {
      // The mark is on the thread, so a new session doesn't repeat the notice.
      if (thread.hasBeenToldOfImages) return;
      thread.hasBeenToldOfImages = true;
      thread.addNotice(translate("core.engine.notices.imagesOmitted"), "warn");
    }),
  );
}

function wantedShape({ settings, models, benchThreads }: EngineContext, thread: LiveThread): RequestShape {
  const { computerModel, computerEffort, fastComputerSteps } = settings.prefs();
  return {
    computerModel:
      computerModel && !benchThreads.has(thread.id)
        ? { model: computerModel, effort: computerEffort }
        : undefined,
    fastModel: (modelId) => {
      if (!fastComputerSteps) return undefined;
      return fastModelFor(
        modelId,
        models().map(({ id }) => id),
      );
    },
  };
}
