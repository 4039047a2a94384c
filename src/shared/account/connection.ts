import type { PublicSettings } from "../settings/public-settings.ts";
import type { Account } from "./account.ts";

/** `error` can come with success: the key then lives in memory only. */
export interface SavedConnection {
  readonly ok: boolean;
  readonly error?: string;
  readonly settings: PublicSettings;
}

/** What a gateway answered to an address and key that were only tried out. */
export type ConnectionTest = {
  /** How many it has. */
  readonly models: number;
  readonly latencyMs: number;
} & (
  | { readonly account: Account; readonly accountError?: undefined }
  | { readonly account: null; readonly accountError: string }
);

export interface SignOutAnswer {
  readonly settings: PublicSettings;
  /** What happened to the key at the gateway. Locally it is removed in any case. */
  readonly revoke: "revoked" | "kept" | "failed";
}
