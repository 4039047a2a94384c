import type { LocaleCode } from "../texts/locales.ts";

/** The gateway account behind the current key. Money is USD, times are epoch milliseconds. */
export interface Account {
  readonly balanceUsd: number;
  readonly billingPolicy: string;
  readonly plan: string;
  readonly planKey: string | null;
  readonly planName: string | null;
  /** The plan's name by language. */
  readonly planNames: { readonly [Locale in LocaleCode]?: string } | null;
  readonly isAdmin: boolean;
  readonly billingMode: BillingMode;
  readonly quotaPlan: string | null;
  /** "byok": the person's own keys of the providers. */
  readonly connectionMode?: "byok" | "platform";
  readonly allowances: readonly Allowance[];
  readonly fetchedAt: number;
}

export type BillingMode =
  "wallet" | "quota_then_wallet" | "subscription" | "subscription_then_wallet" | "unlimited" | "unknown";

/** One thing that the plan limits. Of kind "usd" without a limit it is the wallet's balance. */
export interface Allowance {
  readonly id: string;
  readonly kind: "requests" | "tokens" | "usd" | "images" | "percent";
  readonly period: "minute" | "day" | "month" | "none";
  /** In the unit of the kind. */
  readonly limit: number | null;
  readonly used: number | null;
  readonly remaining: number | null;
  readonly resetsAt: number | null;
  /** Whether work stops at the limit, or what goes past it is paid from the wallet. */
  readonly enforcement: "hard" | "overflow_to_wallet";
}

/** What the gateway counted from a start time on. */
export interface UsageBucket {
  readonly from: number;
  readonly requests: number;
  readonly tokens: number;
  readonly costUsd: number;
}
