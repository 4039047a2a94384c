import type { CallLog } from "../approvals/call-log.ts";
import type { ToolSource } from "../engine-parts.ts";
import type { McpServerManager } from "./mcp-server-manager.ts";

/** The tools of MCP servers for threads on this computer. What becomes of each call goes to the audit log. */
export const mcpToolSource = (mcp: McpServerManager, log: () => Pick<CallLog, "recordText">): ToolSource => ({
  revision: () => mcp.toolsRevision,
  toolsFor(thread) {
    const { projectPath, cwd, remote } = thread.summary;
    if (remote) return [];
    return mcp.toolsForProject(projectPath, cwd, (summary, isOk, toolName) =>
      log().recordText(thread, toolName, summary, isOk ? "mcp-ok" : "mcp-error"),
    );
  },
});
