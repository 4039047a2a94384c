/*
 * Turns a tool call into a short line whose wording depends on the kind of tool. MCP tools,
 * commands, hand-overs, computer steps and browser steps are tried in that order, and whatever
 * remains is described by the files it edits. The surroundings supply what the input lacks: the
 * working folder, the MCP origin and the page on show.
 */
import { relative, resolve } from "node:path";
import type { ToolCall } from "../../../agent/agent.ts";
import { firstPart } from "../../../agent/tools/cut-text.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { expandHome, isInside } from "../../../shared/node/paths.ts";
import { redactSecrets } from "../../../shared/redact-secrets.ts";
import {
  isMcpToolName,
  type McpToolOrigin,
  mcpCallSummary,
  parseMcpToolName,
} from "../../../shared/settings/mcp-names.ts";
import { commandsOfInput } from "../../../shared/threads/command-lines.ts";
import { editedPaths } from "../../../shared/threads/patch-text.ts";
import { commandTools, toolNames } from "../../../shared/threads/tool-names.ts";

const maxLength = 300;

export interface CallSurroundings {
  /** The working folder. */
  readonly cwd: string;
  /** The folder is on a server, where "~" is another folder than here. */
  readonly isRemote?: boolean;
  readonly mcpOrigin?: McpToolOrigin | undefined;
  /** What the built-in browser shows. */
  readonly pageAddress?: string | undefined;
}

/** One line about a tool call, for notices and the audit log, with credentials masked. */
export function describeCall(
  { toolName, input }: Omit<ToolCall, "toolCallId">,
  around: CallSurroundings,
): string {
  // Some calls give an empty description, such as an edit without paths or a hand-over without a
  // reason. The bare tool name then stands in, so the entry still says what was called.
  return firstPart(describe(toolName, input, around) || toolName, maxLength);
}

function describe(
  tool: string,
  input: unknown,
  { cwd, isRemote, mcpOrigin, pageAddress }: CallSurroundings,
): string {
  if (isMcpToolName(tool)) {
    const named = parseMcpToolName(tool);
    const server = mcpOrigin?.serverName ?? named?.serverName ?? "mcp";
    return mcpCallSummary(server, mcpOrigin?.rawToolName ?? named?.toolName ?? tool, input);
  }
  if (commandTools.has(tool)) return redactSecrets(commandsOfInput(input).join(" && "));
  const fields = isRecord(input) ? input : {};
  if (tool === toolNames.requestUserTakeover) return String(fields.reason ?? "");
  if (tool === toolNames.computerAction) return describeStep(fields);
  if (tool.startsWith("browser_")) return describeStep(fields, pageAddress);
  // With cwd /p, "src/a.ts" resolves to /p/src/a.ts and is shown as src/a.ts, /p itself becomes
  // ".", and /etc/hosts stays absolute, which shows that the edit leaves the folder.
  return editedPaths(input)
    .map((path) => resolve(cwd, isRemote ? path : expandHome(path)))
    .map((path) => (isInside(cwd, path) ? relative(cwd, path) || "." : path))
    .join(", ");
}

const shownFields = ["url", "action", "ref", "key", "keys", "option", "direction"];

function describeStep(fields: Readonly<Record<string, unknown>>, pageAddress?: string): string {
  const { x, y, text, code, url } = fields;
  const parts = shownFields.flatMap((name) => {
    const value = fields[name];
    return typeof value === "string" ? [`${name}=${redactedStart(value, 120)}`] : [];
  });
  if (typeof x === "number" && typeof y === "number") parts.push(`@${x},${y}`);
  // The agent may type anything, such as a password, so only the length is logged.
  if (typeof text === "string") parts.push(`metin=${text.length} karakter`);
  if (typeof code === "string") parts.push(`betik=${redactedStart(code, 200)}`);
  // A step with its own url needs no page; for others, such as a click, the page on show tells
  // where it happens.
  if (typeof url !== "string" && pageAddress) parts.push(`sayfa=${redactedStart(pageAddress, 120)}`);
  return parts.join(" ");
}

/**
 * Masking comes before cutting, since a credential cut in half might no longer be recognised.
 */
const redactedStart = (text: string, length: number): string => firstPart(redactSecrets(text), length);
