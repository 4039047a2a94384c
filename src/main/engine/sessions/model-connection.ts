import type { ModelConnection, ModelFetch } from "../../../agent/agent.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { fastModelFor, type RequestShape } from "../requests/shape-request.ts";
import { createShapingFetch } from "../requests/shaping-fetch.ts";
import { createStallWatchdogFetch } from "../requests/stall-watchdog.ts";

/** The gateway and the model as the thread wants them now. */
export function modelConnection(context: EngineContext, thread: LiveThread): ModelConnection {
  const { settings } = context;
  const { modelId, effort = "auto" } = thread.summary;
  const apiKey = settings.apiKey();
  if (!apiKey) throw new Error(translate("core.engine.errors.setupConnection"));
  const model = context.models().find(({ id }) => id === modelId);
  return {
    modelId,
    baseUrl: `${settings.gatewayUrl()}/api/v1`,
    apiKey,
    reasoningEffort: effort === "auto" ? undefined : effort,
    contextTokens: model?.context ?? undefined,
    fetch: requestFetch(context, thread),
  };
}

export function isSameConnection(one: ModelConnection, other: ModelConnection): boolean {
  return (["modelId", "baseUrl", "apiKey", "reasoningEffort"] as const).every(
    (field) => one[field] === other[field],
  );
}

function requestFetch(context: EngineContext, thread: LiveThread): ModelFetch {
  const { cooldowns, refusedImages } = context;
  const shaping = createShapingFetch(fetch, { cooldowns, shape: () => wantedShape(context) });
  return createStallWatchdogFetch(
    refusedImages.fetch(shaping, () => {
      if (thread.hasBeenToldOfImages) return;
      thread.hasBeenToldOfImages = true;
      thread.addNotice(translate("core.engine.notices.imagesOmitted"), "warn");
    }),
  );
}

function wantedShape({ settings, models }: EngineContext): RequestShape {
  const { computerModel, computerEffort, fastComputerSteps } = settings.prefs();
  return {
    computerModel: computerModel ? { model: computerModel, effort: computerEffort } : undefined,
    fastModel: (modelId) => {
      if (!fastComputerSteps) return undefined;
      return fastModelFor(
        modelId,
        models().map(({ id }) => id),
      );
    },
  };
}
