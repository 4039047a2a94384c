import type { ProjectEntry } from "../projects/project.ts";
import type { SshConnection } from "../projects/ssh.ts";
import type { Problem } from "../system/problems.ts";
import type { HookEntry } from "./hooks.ts";
import type { McpServer } from "./mcp-servers.ts";
import type { PolicySummary } from "./policy.ts";
import type { Preferences } from "./preferences.ts";
import type { ScheduleEntry } from "./schedules.ts";
import type { SignedInAccount } from "./settings-file.ts";

/**
 * The settings as windows receive them, never with a secret. Preferences have their effective values;
 * only `blockedCommands`, `browserBlockedSites` and `orvaneIgnorePatterns` hold the person's own
 * entries alone. What the organisation adds to these stands in `managed.added`.
 */
export interface PublicSettings extends Preferences {
  readonly managed: PolicySummary;
  readonly gatewayUrl: string;
  readonly hasKey: boolean;
  readonly projects: readonly PublicProject[];
  readonly sshConnections: readonly SshConnection[];
  readonly profiles: readonly PublicProfile[];
  readonly activeProfileId: string | null;
  /** Null without a key. */
  readonly signedInAs: SignedInAccount | null;
  readonly mcpServers: readonly McpServer[];
  readonly hooks: readonly HookEntry[];
  readonly schedules: readonly ScheduleEntry[];
  readonly keychainAvailable: boolean;
  readonly packaged: boolean;
  /** Absent when there are none. */
  readonly problems?: readonly Problem[];
}

export interface PublicProject extends ProjectEntry {
  /** The folder no longer exists. */
  readonly missing?: true;
}

export interface PublicProfile {
  readonly id: string;
  readonly name: string;
  readonly gatewayUrl: string;
  readonly hasKey: boolean;
}
