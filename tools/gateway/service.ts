interface GatewayModel {
  readonly id: string;
  readonly name?: string;
  readonly provider?: string;
  /** The gateway chooses one itself. */
  readonly auto?: boolean;
  readonly effective_context?: number;
  readonly max_context?: number;
  readonly model_context?: number;
  readonly billed_by?: string;
  /** US dollars. */
  readonly pricing?: {
    readonly input_per_million: number;
    readonly output_per_million: number;
    readonly cached_input_per_million: number;
  };
}

/**
 * The gateway's description of itself and the account, in wire format. Tests change these fields while the
 * gateway runs; the next request sees the change.
 */
export interface Service {
  models: GatewayModel[];
  account: Record<string, unknown>;
  /** The organisation's policy; without one there is no such page. */
  policy?: object;
  /** What desktop versions there are; without it there is no such page. */
  release?: object;
  theme: object | null;
  /** The bytes of each logo, by the query that the theme names it with. */
  logos: Record<string, string | Uint8Array>;
  isSignUpOpen: boolean;
}

export const defaultService = (): Service => ({
  models: [
    { id: "auto", name: "Auto", auto: true, provider: "Tavrino", effective_context: 200_000 },
    model("claude-opus-5", "Claude Opus 5", "Anthropic", 500_000, [5, 25, 0.5]),
    model("claude-haiku-5-5", "Claude Haiku 5.5", "Anthropic", 200_000, [1, 5, 0.1]),
    model("gpt-6.2-sol", "GPT-6.2 Sol", "OpenAI", 400_000, [2, 14, 0.2]),
    model("gpt-6-luna", "GPT-6 Luna", "OpenAI", 400_000, [0.3, 2, 0.03]),
    model("gemini-4-hydrogen", "Gemini 4 Hydrogen", "Google", 1_000_000, [0.2, 1.5, 0.02]),
    { id: "own-model", name: "Own model", provider: "Own key", max_context: 128_000, billed_by: "provider" },
  ],
  account: {
    balance_usd: 18.4,
    billing_policy: "prepaid",
    plan: "pro",
    plan_key: "pro",
    plan_name: "Pro",
    plan_names: { en: "Pro", de: "Pro", tr: "Pro" },
    is_admin: false,
    billing_mode: "subscription_then_wallet",
    quota_plan: "pro",
    connection_mode: "platform",
    allowances: [
      { id: "subscription_usage", kind: "percent", period: "month", limit: 100, used: 32, remaining: 68 },
      { id: "day-requests", kind: "requests", period: "day", limit: 1000, used: 41, remaining: 959 },
      { id: "wallet", kind: "usd", period: "none", limit: null, used: null, remaining: 18.4 },
    ].map((allowance) => ({
      ...allowance,
      resets_at: nextReset(allowance.period),
      enforcement: "overflow_to_wallet",
    })),
  },
  theme: null,
  logos: {},
  isSignUpOpen: true,
});

function model(
  id: string,
  name: string,
  provider: string,
  context: number,
  prices: [number, number, number],
) {
  const [input_per_million, output_per_million, cached_input_per_million] = prices;
  const pricing = { input_per_million, output_per_million, cached_input_per_million };
  return {
    id,
    name,
    provider,
    effective_context: context,
    model_context: context,
    billed_by: "platform",
    pricing,
  };
}

function nextReset(period: string): string | null {
  const now = new Date();
  if (period === "none") return null;
  const [month, day] =
    period === "month" ? [now.getUTCMonth() + 1, 1] : [now.getUTCMonth(), now.getUTCDate() + 1];
  return new Date(Date.UTC(now.getUTCFullYear(), month, day)).toISOString();
}
