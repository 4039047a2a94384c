import { createHash, randomBytes } from "node:crypto";
import { hostname } from "node:os";
import type { LocaleCode } from "../../../shared/texts/locales.ts";

/** What ties one visit of the gateway's page to the attempt that it was opened for. */
export interface SignInProof {
  readonly state: string;
  /** Only whoever knows it can exchange the code for a key (RFC 7636). */
  readonly verifier: string;
}

export const newProof = (): SignInProof => ({
  state: randomBytes(24).toString("base64url"),
  verifier: randomBytes(32).toString("base64url"),
});

export interface SignInPage {
  readonly gatewayUrl: string;
  readonly locale: LocaleCode;
  readonly isSignUp: boolean;
}

/** The gateway's page, which sends the browser back to the port. */
export function signInAddress(
  { gatewayUrl, locale, isSignUp }: SignInPage,
  { state, verifier }: SignInProof,
  port: number,
): string {
  const query = new URLSearchParams({
    port: String(port),
    state,
    challenge: createHash("sha256").update(verifier).digest("base64url"),
    device: deviceName(hostname()),
    ...(isSignUp && { signup: "1" }),
  });
  return `${gatewayUrl}${locale === "en" ? "" : `/${locale}`}/auth/desktop?${query}`;
}

/** How the person recognises this computer in their list of keys. */
export const deviceName = (host: string): string => host.replace(/\.local$/i, "").slice(0, 40) || "Desktop";
