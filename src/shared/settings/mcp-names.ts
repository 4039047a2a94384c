/** How the tools of MCP servers are named towards the model, and how "always allow" remembers them. */
import { isRecord } from "../is-record.ts";
import type { McpServer } from "./mcp-servers.ts";

/** Where a tool that the model sees under its mapped name comes from. */
export interface McpToolOrigin {
  readonly serverId: string;
  readonly serverName: string;
  /** The tool's own name on its server. */
  readonly rawToolName: string;
  readonly scopeKey: string;
}

const prefix = "mcp__";
/** The longest tool name that models accept. */
const maxToolName = 64;

/** The name of a server as it is stored; undefined when it breaks the rule. */
export function mcpServerName(value: unknown): string | undefined {
  const name = typeof value === "string" ? value.trim() : "";
  return /^[\w-]{1,48}$/.test(name) ? name : undefined;
}

export function mcpToolName(serverName: string, toolName: string): string {
  return `${prefix}${mcpNamePart(serverName, 22)}__${mcpNamePart(toolName, 36)}`.slice(0, maxToolName);
}

/** A name that had to be changed gets a hash of the original, so that two of them can't become one. */
export function mcpNamePart(text: string, maxLength: number): string {
  const plain = text
    .replace(/[^\w-]/g, "_")
    .replace(/_{2,}/g, "_")
    .replace(/^_|_$/g, "");
  if (plain !== "" && plain === text && plain.length <= maxLength) return plain;
  const start = plain.slice(0, Math.max(1, maxLength - 7)).replace(/_$/, "");
  return `${start || "x"}-${hash(text)}`;
}

/** FNV-1a with 32 bits, as six characters. */
function hash(text: string): string {
  let value = 2166136261;
  for (let index = 0; index < text.length; index++)
    value = Math.imul(value ^ text.charCodeAt(index), 16777619);
  return (value >>> 0).toString(36).padStart(6, "0").slice(-6);
}

export function isMcpToolName(name: string): boolean {
  return name.startsWith(prefix) && name.includes("__", prefix.length);
}

export function parseMcpToolName(name: string): { serverName: string; toolName: string } | undefined {
  if (!isMcpToolName(name)) return undefined;
  const split = name.indexOf("__", prefix.length);
  const serverName = name.slice(prefix.length, split);
  const toolName = name.slice(split + 2);
  return serverName && toolName ? { serverName, toolName } : undefined;
}

export function mcpScopeKey(server: Pick<McpServer, "scope" | "projectPath">): string {
  return server.scope === "project" && server.projectPath ? `project:${server.projectPath}` : "global";
}

/**
 * What the preference "mcpAlwaysAllow" holds for one tool, or without a tool for all of its server.
 * A tool that calls itself "*" has no key of its own: it would stand for the whole server.
 */
export function mcpApprovalKey(serverName: string, toolName?: undefined, scopeKey?: string): string;
export function mcpApprovalKey(serverName: string, toolName: string, scopeKey?: string): string | undefined;
export function mcpApprovalKey(serverName: string, toolName?: string, scopeKey = "global") {
  return toolName === "*" ? undefined : `${scopeKey}::${serverName}::${toolName ?? "*"}`;
}

/** The parts of such a key. Those of earlier versions have no scope, and may have no tool. */
export function parseAlwaysAllowEntry(entry: string): { projectPath?: string; server: string; tool: string } {
  const parts = entry.split("::");
  const scope = parts.length >= 3 ? parts.shift() : undefined;
  const [server = "", ...tool] = parts;
  const projectPath = scope === "global" ? undefined : scope?.replace(/^project:/, "");
  return { projectPath, server, tool: tool.join("::") || "*" };
}

export function isMcpAlwaysAllowed(
  serverName: string,
  toolName: string,
  keys: readonly string[] = [],
  scopeKey = "global",
): boolean {
  const tool = mcpApprovalKey(serverName, toolName, scopeKey);
  return keys.some((key) => key === tool || key === mcpApprovalKey(serverName, undefined, scopeKey));
}

/** The servers of one project: its own take the place of global ones of the same name. */
export function mergeMcpServers<Server extends { readonly name: string }>(
  globalServers: readonly Server[],
  projectServers: readonly Server[],
): readonly Server[] {
  const own = new Map(projectServers.map((server) => [server.name.toLowerCase(), server]));
  const merged = globalServers.map((server) => {
    const name = server.name.toLowerCase();
    const replacement = own.get(name) ?? server;
    own.delete(name);
    return replacement;
  });
  return [...merged, ...own.values()];
}

/** The command of a server for a person to read. */
export function formatCommandLine(command: string, args: readonly string[] = []): string {
  return [command.trim(), ...args]
    .filter((part) => part !== "")
    .map((part) => (/[\s"'\\$`]/.test(part) ? JSON.stringify(part) : part))
    .join(" ");
}

/** One line of the audit log about a call: names alone, no values. */
export function mcpCallSummary(
  serverName: string,
  toolName: string,
  input?: unknown,
  status?: "ok" | "error",
): string {
  const parts = [`sunucu=${serverName}`, `araç=${toolName}`];
  const fields = isRecord(input) ? Object.keys(input) : [];
  if (fields.length > 0) parts.push(`alanlar=${fields.slice(0, 12).join(",")}`);
  if (status) parts.push(`durum=${status === "ok" ? "başarılı" : "hata"}`);
  return parts.join(" ").slice(0, 300);
}
