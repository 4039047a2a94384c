import type { ProjectEntry } from "../projects/project.ts";
import type { SshConnection } from "../projects/ssh.ts";
import type { AccountUsageEntry } from "../threads/statistics.ts";
import type { HookEntry } from "./hooks.ts";
import type { McpServerEntry } from "./mcp-servers.ts";
import type { PreferenceKey, Preferences } from "./preferences.ts";
import type { ScheduleEntry } from "./schedules.ts";

/** "settings.json": the person's own preferences and, after them, these keys. */
export interface SettingsFile extends Preferences {
  /** As the person entered it. */
  readonly gatewayUrl: string;
  readonly encryptedKey: string | null;
  readonly projects: readonly ProjectEntry[];
  readonly profiles: readonly ConnectionProfile[];
  /** The profile that the connection above is a working copy of. */
  readonly activeProfileId: string | null;
  readonly signedInAs: SignedInAccount | null;
  /** By the id of a local agent. */
  readonly localAgentKeys: Readonly<Record<string, LocalAgentKeyEntry>>;
  readonly mcpServers: readonly McpServerEntry[];
  readonly hooks: readonly HookEntry[];
  readonly sshConnections: readonly SshConnection[];
  readonly schedules: readonly ScheduleEntry[];
  /** Oldest first, the last 500. */
  readonly accountUsage: readonly AccountUsageEntry[];
  /** Projects whose own rules the person has accepted. */
  readonly approvedRuleProjects: readonly string[];
  readonly prefsSetByUser: readonly PreferenceKey[];
}

export interface ConnectionProfile {
  readonly id: string;
  readonly name: string;
  readonly gatewayUrl: string;
  readonly encryptedKey: string | null;
  readonly signedInAs?: SignedInAccount | null;
}

export interface SignedInAccount {
  readonly email: string | null;
  readonly name: string | null;
}

export interface LocalAgentKeyEntry {
  readonly encrypted: string;
  /** The short form that windows may show. */
  readonly preview: string;
}
