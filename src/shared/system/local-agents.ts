/** Coding agents of other makers that run on this computer. */
export const localAgentIds = ["claude", "codex", "gemini"] as const;
export type LocalAgentId = (typeof localAgentIds)[number];

export const isLocalAgentId = (value: unknown): value is LocalAgentId =>
  localAgentIds.some((id) => id === value);

export interface LocalAgentStatus {
  readonly id: LocalAgentId;
  /** The program that was found. */
  readonly path: string | null;
  readonly checkedAt: number;
  /** The program is the application's own copy, since the person has none. */
  readonly bundled?: true;
  readonly state: "missing" | "error" | "unknown" | "ready" | "signedOut";
  readonly version: string | null;
  readonly auth: "subscription" | "apiKey" | "other" | null;
  /** Only when it is missing: the application can install it. */
  readonly canInstall?: boolean;
  /** The person has stored an API key for it. */
  readonly keySet: boolean;
}

/** An agent that signs in or is installed. Each change makes a new record. */
export interface LocalAgentJob {
  readonly agent: LocalAgentId;
  readonly kind: "login" | "install";
  readonly phase: "running" | "succeeded" | "failed" | "cancelled" | "timeout";
  /** Whole percent of a download. */
  readonly progress?: number;
  /** The page on which the person signs in. */
  readonly url?: string;
  /** The agent waits for a code from that page. */
  readonly needsCode?: boolean;
  /** The last lines of a command that failed. */
  readonly detail?: string;
}

/** What an agent answered when it was started for a test. */
export type LocalAgentProbe =
  | { readonly ok: false; readonly error: string }
  | {
      readonly ok: true;
      readonly protocolVersion: number;
      readonly agentName?: string;
      readonly agentVersion?: string;
      readonly authMethods: readonly string[];
      readonly capabilities: LocalAgentCapabilities;
      readonly models?: LocalAgentModels;
      /** Only for Codex, when the person has one of their own. */
      readonly runtime?: LocalAgentRuntime;
    };

interface LocalAgentCapabilities {
  readonly loadSession: boolean;
  readonly images: boolean;
  readonly audio: boolean;
  readonly embeddedContext: boolean;
  readonly mcpHttp: boolean;
}

export interface LocalAgentModels {
  readonly current: string;
  readonly options: readonly { readonly value: string; readonly name: string }[];
}

export interface LocalAgentRuntime {
  readonly useOwn: boolean;
  readonly ownVersion: string | null;
  readonly bundledVersion: string | null;
}

/** By agent: the short form of the stored key. */
export type LocalAgentKeys = { readonly [Id in LocalAgentId]?: { readonly preview: string } };

export type StoredAgentKey =
  /** Not persisted: without a keychain it lives until the application ends. */
  { readonly ok: true; readonly persisted: boolean } | { readonly ok: false; readonly error: "invalid" };

/** What windows may show of a stored key. */
export function agentKeyPreview(key: string): string {
  const text = key.trim();
  const prefix = /^[a-z]{2,4}[-_]/i.exec(text)?.[0] ?? "";
  return text.length < 12 ? "…" : `${prefix}…${text.slice(-4)}`;
}
