/*
 * Reads single fields of an MCP server from unchecked values, replacing or dropping what is
 * unusable instead of throwing.
 */
import { type McpTransport, mcpTimeoutSec } from "../../../shared/settings/mcp-servers.ts";

export const mcpTransports: readonly McpTransport[] = ["stdio", "http", "sse"];

const maxToolNameLength = 120;
const maxDisabledTools = 200;

/**
 * Undefined, unlike an empty list, lets the caller retain the tools it already knows.
 */
export function readDisabledTools(value: unknown): readonly string[] | undefined {
  if (!Array.isArray(value)) return undefined;
  return [...new Set(value.filter(isToolName))].slice(0, maxDisabledTools);
}

export const isToolName = (value: unknown): value is string =>
  typeof value === "string" && value !== "" && value.length <= maxToolNameLength;

export function readTimeout(value: unknown, fallback = mcpTimeoutSec.default): number {
  // NaN fails both comparisons, so 1.5 or the text "60" gives the fallback.
  const seconds = Number.isInteger(value) ? Number(value) : Number.NaN;
  return seconds >= mcpTimeoutSec.min && seconds <= mcpTimeoutSec.max ? seconds : fallback;
}
