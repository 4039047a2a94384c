import { mcpScopeKey } from "../../../shared/settings/mcp-names.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";

/**
 * Call this after servers were removed: what the person has always allowed them must not hold for a later server
 * of the same name.
 */
export async function forgetMcpPermissions(
  settings: Pick<SettingsStore, "mcpServers" | "ownPrefs" | "setPreferences">,
): Promise<void> {
  const known = settings.mcpServers().map((server) => `${mcpScopeKey(server)}::${server.name}::`);
  const { mcpAlwaysAllow } = settings.ownPrefs();
  const remaining = mcpAlwaysAllow.filter((key) => known.some((server) => key.startsWith(server)));
  if (remaining.length < mcpAlwaysAllow.length) await settings.setPreferences({ mcpAlwaysAllow: remaining });
}
