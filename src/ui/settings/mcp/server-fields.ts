import {
  type McpServer,
  type McpServerInput,
  type McpTransport,
  mcpTimeoutSec,
} from "../../../shared/settings/mcp-servers.ts";
import { translate } from "../../../shared/texts/translate.ts";

export interface SecretRow {
  /** Identifies the row while its name is being typed. */
  readonly id: string;
  readonly key: string;
  readonly value: string;
  /** Stands for a stored secret, whose value no window knows. */
  readonly isSaved: boolean;
}

/** A server as its form holds it. */
export interface ServerFields {
  readonly id?: string;
  /** Absent for a global server. */
  readonly projectPath?: string;
  readonly name: string;
  readonly transport: McpTransport;
  readonly command: string;
  /** One argument per line. */
  readonly argsText: string;
  readonly url: string;
  readonly timeoutSec: string;
  readonly secretRows: readonly SecretRow[];
  readonly removedSecretKeys: readonly string[];
}

/** Without an id it is a new server. */
export const serverFields = (server: Partial<McpServer>): ServerFields => ({
  id: server.id,
  projectPath: server.projectPath,
  name: server.name ?? "",
  transport: server.transport ?? "stdio",
  command: server.command ?? "",
  argsText: server.args?.join("\n") ?? "",
  url: server.url ?? "",
  timeoutSec: String(server.timeoutSec ?? mcpTimeoutSec.default),
  secretRows: (server.secretKeys ?? []).map((key) => ({ id: key, key, value: "", isSaved: true })),
  removedSecretKeys: [],
});

export const argumentsOf = ({ argsText }: ServerFields): readonly string[] =>
  argsText
    .split("\n")
    .map((line) => line.trim())
    .filter((line) => line !== "");

/** Throws a user-facing message when a field is invalid. */
export function serverInputOf(fields: ServerFields, enabled: boolean): McpServerInput {
  const { id, projectPath, transport } = fields;
  const secrets = new Map<string, string | null>(fields.removedSecretKeys.map((key) => [key, null]));
  for (const row of fields.secretRows) {
    const key = row.key.trim();
    const value = row.value.trim();
    if (key && value) secrets.set(key, value);
    else if (key && !row.isSaved) throw new Error(translate("settings.mcp.secretValueRequired", { key }));
  }
  const timeoutSec = Number(fields.timeoutSec.trim() || mcpTimeoutSec.default);
  if (!Number.isInteger(timeoutSec) || timeoutSec < mcpTimeoutSec.min || timeoutSec > mcpTimeoutSec.max) {
    throw new Error(translate("settings.mcp.timeoutRangeError"));
  }
  return {
    id,
    name: fields.name.trim(),
    ...(projectPath ? { scope: "project", projectPath } : { scope: "global" }),
    transport,
    enabled,
    ...(transport === "stdio"
      ? { command: fields.command.trim(), args: argumentsOf(fields) }
      : { url: fields.url.trim() }),
    secrets: Object.fromEntries(secrets),
    timeoutSec,
  };
}
