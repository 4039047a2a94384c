/** What the agents' programs say about their version and sign-in. */
import { isRecord } from "../../../../shared/is-record.ts";
import type { LocalAgentStatus } from "../../../../shared/system/local-agents.ts";

export type SignIn = Pick<LocalAgentStatus, "state" | "auth">;

export const unknownSignIn: SignIn = { state: "unknown", auth: null };
const signedOut: SignIn = { state: "signedOut", auth: null };

/**
 * Takes the first match: "codex-cli 0.172.0" gives "0.172.0", and "tool 1.2.3-beta (x)" gives
 * "1.2.3-beta".
 */
export const parseAgentVersion = (text: string): string | null =>
  /\b\d+\.\d+(?:\.\d+)?(?:[-+][\da-z.-]+)?\b/i.exec(text)?.[0] ?? null;

export function parseClaudeAuthStatus(text: string): SignIn {
  let status: unknown;
  try {
    status = JSON.parse(text);
  } catch {
    return unknownSignIn;
  }
  // Without a boolean `loggedIn` nothing is known, which must not be shown as signed out.
  if (!isRecord(status) || typeof status.loggedIn !== "boolean") return unknownSignIn;
  if (!status.loggedIn) return signedOut;
  const method = typeof status.authMethod === "string" ? status.authMethod : "";
  if (method === "claude.ai") return { state: "ready", auth: "subscription" };
  // "Console" counts as an API key; a missing method became "" above and ends as "other".
  return { state: "ready", auth: /api|console|key/i.test(method) ? "apiKey" : "other" };
}

export function parseCodexLoginStatus(text: string, exitCode: number): SignIn {
  // Has to come first, because "not logged in" also contains "logged in".
  if (/not logged in/i.test(text)) return signedOut;
  // Without either phrase the exit code decides: 0 says nothing certain, another code means signed
  // out.
  if (!/logged in/i.test(text)) return exitCode === 0 ? unknownSignIn : signedOut;
  if (/chatgpt/i.test(text)) return { state: "ready", auth: "subscription" };
  return { state: "ready", auth: /api key/i.test(text) ? "apiKey" : "other" };
}

/** A stored key signs an agent in, except for a Codex that has a sign-in of its own and keeps using that. */
export function applyAgentKey(status: Omit<LocalAgentStatus, "keySet">, keySet: boolean): LocalAgentStatus {
  const { id, state } = status;
  // A key can't help a program that is missing or broken. From "signedOut" or "unknown" it leads
  // to "ready" with "apiKey".
  const stays = !keySet || state === "missing" || state === "error" || (id === "codex" && state === "ready");
  return stays ? { ...status, keySet } : { ...status, keySet, state: "ready", auth: "apiKey" };
}
