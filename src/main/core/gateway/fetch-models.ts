/*
 * Lists the gateway's models and maps each entry to a Model. Refusals and bodies that are no
 * object become translated errors, while a single entry without a usable id is only left out.
 * Sizes and prices may come under several field names, so they are looked up in order of
 * preference.
 */
import type { Model } from "../../../shared/account/models.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { askGateway, type GatewayAccess, type NetworkOptions, toNumber } from "./ask-gateway.ts";

/** In the gateway's order. Throws a message for the person. */
export async function fetchModels(access: GatewayAccess, options: NetworkOptions): Promise<readonly Model[]> {
  const { status, isOk, body } = await askGateway(access, "/api/v1/models?include=auto", options);
  if (status === 401) throw new Error(translate("core.gateway.invalidApiKey"));
  // Any other web site answers with a page.
  if (status === 404 || (isOk && !isRecord(body))) {
    throw new Error(translate("core.gateway.notFoundAtUrl", { url: access.gatewayUrl, status }));
  }
  // What is left here is a refusal other than 401 and 404, such as a 500 after the last retry. The
  // second test only narrows the type, since a successful answer without an object has thrown
  // above.
  if (!isOk || !isRecord(body)) throw new Error(translate("core.gateway.modelsFetchFailed", { status }));
  // An object without a data array counts as an empty list, not as an error.
  return Array.isArray(body.data) ? body.data.flatMap((entry) => readModel(entry) ?? []) : [];
}

function readModel(entry: unknown): Model | undefined {
  if (!isRecord(entry) || typeof entry.id !== "string" || entry.id === "") return undefined;
  const { id, name, provider } = entry;
  // The provider bills this model directly, so the gateway's price does not apply.
  const pricing = entry.billed_by === "provider" || !isRecord(entry.pricing) ? {} : entry.pricing;
  // The platform's price wins: with platform_input_per_million "0.5" and input_per_million 1, the
  // result is 0.5. Empty pricing gives null for each kind.
  const price = (kind: string) => firstNumber(pricing, `platform_${kind}`, kind);
  return {
    id,
    ...(entry.auto === true && { auto: true }),
    name: typeof name === "string" && name !== "" ? name : id,
    provider: typeof provider === "string" ? provider : "",
    context: firstNumber(entry, "effective_context", "max_context"),
    capacity: firstNumber(entry, "model_context", "route_context", "max_context", "effective_context"),
    inputPerMillion: price("input_per_million"),
    outputPerMillion: price("output_per_million"),
    cachedInputPerMillion: price("cached_input_per_million"),
  };
}

/**
 * Zero counts as found, because only null is passed over. Values that toNumber can't read fall
 * through to the next name.
 */
const firstNumber = (fields: Readonly<Record<string, unknown>>, ...names: readonly string[]) =>
  names.map((name) => toNumber(fields[name])).find((number) => number !== null) ?? null;
