/*
 * Passes approval requests on to the engine; after allowing an MCP tool it waits for the engine
 * before reading the settings that it returns.
 */
import type { Handlers } from "../../bridge/operations.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import type { Engine } from "../engine/engine.ts";

export const approvalHandlers = (
  { approvals }: Pick<Engine, "approvals">,
  settings: Pick<SettingsStore, "publicSettings">,
): Handlers<"approvals"> => ({
  listApprovals: () => approvals.list(),
  respondApproval: ({ approvalId, approved }) => approvals.respond(approvalId, approved),
  async allowMcpTool({ approvalId, scope }) {
    await approvals.allowMcpTool(approvalId, scope);
    return settings.publicSettings();
  },
});
