/*
 * Defines the "mcp" page: the servers and the list of always allowed tools.
 */
import { AlwaysAllowed } from "../mcp/always-allowed.tsx";
import { McpServers } from "../mcp/mcp-servers.tsx";
import { entryTexts, type SettingsPage } from "../settings-page.ts";

export const page: SettingsPage = {
  section: "mcp",
  // With nothing in mcpAlwaysAllow, its entry is left out altogether.
  entries: ({ settings }) => [
    { id: "mcp-servers", ...entryTexts("settings.mcp"), node: <McpServers /> },
    ...(settings.mcpAlwaysAllow.length > 0
      ? [{ id: "mcp-always-allow", ...entryTexts("settings.mcp.alwaysAllow"), node: <AlwaysAllowed /> }]
      : []),
  ],
};
