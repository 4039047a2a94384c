import type { UsageBucket } from "../../../shared/account/account.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { askGateway, type GatewayAccess, type NetworkOptions, toNumber } from "./ask-gateway.ts";

/**
 * Returns the gateway's usage since each of up to three times, or null if it doesn't track usage. Throws a
 * message for the person.
 */
export async function fetchUsage(
  access: GatewayAccess,
  startTimes: readonly number[],
  options: NetworkOptions,
): Promise<readonly UsageBucket[] | null> {
  const starts = startTimes.slice(0, 3).map((time) => new Date(time).toISOString());
  const query = new URLSearchParams({ usage_from: starts.join(",") });
  const { status, isOk, body } = await askGateway(access, `/api/v1/account?${query}`, options);
  if (!isOk || !isRecord(body)) throw new Error(translate("core.gateway.usageFetchFailed", { status }));
  if (!Array.isArray(body.usage)) return null;
  return body.usage.filter(isRecord).map((bucket) => ({
    from: (typeof bucket.from === "string" && Date.parse(bucket.from)) || 0,
    requests: toNumber(bucket.requests) ?? 0,
    tokens: toNumber(bucket.tokens) ?? 0,
    costUsd: toNumber(bucket.cost_usd) ?? 0,
  }));
}
