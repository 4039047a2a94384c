/*
 * Asks the gateway for the account and turns its untyped JSON into an Account. Refusals become
 * translated errors, chosen by status and, for a 404, by the body. A body that is an object goes
 * through small readers that check each value and put null or a default in place of one with the
 * wrong type, so one odd field doesn't cost the whole account.
 */
import type { Account, Allowance, BillingMode } from "../../../shared/account/account.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { askGateway, type GatewayAccess, type NetworkOptions, toNumber } from "./ask-gateway.ts";

/** Throws a message for the person. */
export async function fetchAccount(access: GatewayAccess, options: NetworkOptions): Promise<Account> {
  const { status, isOk, body } = await askGateway(access, "/api/v1/account", options);
  // This also covers a key that no header can carry: askGateway answers 401 for it without sending
  // a request.
  if (status === 401) throw new Error(translate("core.gateway.invalidApiKey"));
  if (status === 404) {
    // A 404 has two meanings here. Only this exact error text says that the endpoint exists but
    // the account doesn't.
    const isMissing = isRecord(body) && body.error === "Account not found";
    throw new Error(
      translate(isMissing ? "core.gateway.accountNotFound" : "core.gateway.accountEndpointUnsupported"),
    );
  }
  // A successful status isn't enough: a body that was no JSON arrives as undefined and ends here
  // too.
  if (!isOk || !isRecord(body)) throw new Error(translate("core.gateway.accountFetchFailed", { status }));
  return readAccount(body);
}

/**
 * A mode that is not listed here becomes "unlimited" for an admin and "unknown" for anyone else.
 */
const billingModes: readonly BillingMode[] = [
  "wallet",
  "quota_then_wallet",
  "subscription",
  "subscription_then_wallet",
  "unlimited",
];

function readAccount(body: Readonly<Record<string, unknown>>): Account {
  const isAdmin = body.is_admin === true;
  // When undefined, the spread below leaves the property out altogether.
  const connectionMode = oneOf(["byok", "platform"], body.connection_mode);
  return {
    balanceUsd: toNumber(body.balance_usd) ?? 0,
    billingPolicy: textOrNull(body.billing_policy) ?? "",
    plan: textOrNull(body.plan) ?? "",
    planKey: textOrNull(body.plan_key),
    planName: textOrNull(body.plan_name),
    planNames: isRecord(body.plan_names)
      ? Object.fromEntries(Object.entries(body.plan_names).filter(([, name]) => typeof name === "string"))
      : null,
    isAdmin,
    billingMode: oneOf(billingModes, body.billing_mode) ?? (isAdmin ? "unlimited" : "unknown"),
    quotaPlan: textOrNull(body.quota_plan),
    ...(connectionMode && { connectionMode }),
    allowances: Array.isArray(body.allowances)
      ? body.allowances.flatMap((entry) => readAllowance(entry) ?? [])
      : [],
    fetchedAt: Date.now(),
  };
}

/**
 * Undefined makes the caller drop the entry: its flatMap turns it into an empty list. An id and a
 * known kind are required; other fields have fallbacks.
 */
function readAllowance(entry: unknown): Allowance | undefined {
  if (!isRecord(entry) || typeof entry.id !== "string") return undefined;
  const kind = oneOf(["requests", "tokens", "usd", "images", "percent"], entry.kind);
  if (!kind) return undefined;
  // A missing or unreadable date gives NaN, which finiteOrNull turns into null below.
  const resetsAt = typeof entry.resets_at === "string" ? Date.parse(entry.resets_at) : Number.NaN;
  return {
    id: entry.id,
    kind,
    period: oneOf(["minute", "day", "month"], entry.period) ?? "none",
    limit: finiteOrNull(entry.limit),
    used: finiteOrNull(entry.used),
    remaining: finiteOrNull(entry.remaining),
    resetsAt: finiteOrNull(resetsAt),
    enforcement: oneOf(["overflow_to_wallet"], entry.enforcement) ?? "hard",
  };
}

/**
 * Compares strictly, so "Wallet" doesn't match "wallet".
 */
const oneOf = <const Value extends string>(values: readonly Value[], value: unknown): Value | undefined =>
  values.find((known) => known === value);

const textOrNull = (value: unknown): string | null => (typeof value === "string" ? value : null);

/**
 * Stricter than toNumber: the string "12" gives null here, not 12.
 */
const finiteOrNull = (value: unknown): number | null =>
  typeof value === "number" && Number.isFinite(value) ? value : null;
