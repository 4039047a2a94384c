import { isDeepStrictEqual } from "node:util";
import { anyText, listOf, text } from "../../../bridge/arguments.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { formatCommandLine } from "../../../shared/settings/mcp-names.ts";
import type { McpServer } from "../../../shared/settings/mcp-servers.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { Question } from "./confirm.ts";

/**
 * What the person must confirm before a server is saved: a new or changed command, a changed address, or any
 * change of its secrets. Returns undefined for other changes.
 */
export function mcpChangeQuestion(
  given: Readonly<Record<string, unknown>>,
  saved: McpServer | undefined,
  savedSecrets: Readonly<Record<string, string>>,
): Question | undefined {
  const transport = anyText(given.transport);
  const command = anyText(given.command).trim();
  const args = listOf(text)(given.args);
  const url = anyText(given.url).trim();
  const secrets = Object.entries(isRecord(given.secrets) ? given.secrets : {});

  const secretsChanged = secrets.some(([name, value]) => (value ?? undefined) !== savedSecrets[name.trim()]);
  const endpointChanged =
    transport === "stdio"
      ? saved?.transport !== "stdio" ||
        saved.command !== command ||
        !isDeepStrictEqual(saved.args ?? [], args)
      : saved !== undefined && (saved.transport !== transport || saved.url !== url);
  if (!secretsChanged && !endpointChanged) return undefined;

  const keys = secrets.filter(([, value]) => value !== null).map(([name]) => name);
  const lines = [
    transport === "stdio" ? formatCommandLine(command, args) : `${transport.toUpperCase()} ${url}`,
    ...(keys.length > 0 ? [translate("core.main.dialogs.mcpSecretKeys", { keys: keys.join(", ") })] : []),
  ];
  return {
    message: translate("core.main.dialogs.mcpTitle"),
    detail: translate("core.main.dialogs.mcpDetail", {
      server: anyText(given.name),
      command: lines.join("\n"),
    }),
    button: translate("core.main.dialogs.mcpAllowButton"),
  };
}
