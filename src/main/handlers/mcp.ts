/*
 * Reports the statuses of MCP servers and changes the servers and their tools. After a change is
 * stored, the answer is put together from new statuses and the public settings. The reconnect
 * argument ties the handlers together: true for a refresh, an id for the one server that changed,
 * and nothing where no server has to be connected anew.
 */
import type { Handlers } from "../../bridge/operations.ts";
import { isRecord } from "../../shared/is-record.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import type { McpServerManager } from "../engine/mcp/mcp-server-manager.ts";
import { type ApprovalServices, requireYes } from "./support/approve-command.ts";
import { forgetMcpPermissions } from "./support/forget-mcp-permissions.ts";
import { addedProjectPath } from "./support/instruction-places.ts";
import { mcpChangeQuestion } from "./support/mcp-change-question.ts";

export interface McpServices extends ApprovalServices {
  readonly settings: SettingsStore;
  readonly mcp: McpServerManager;
}

export function mcpHandlers(services: McpServices): Handlers<"mcp"> {
  const { settings, mcp } = services;
  const statuses = (projectPath: unknown, reconnect?: boolean | string) =>
    mcp.statuses(addedProjectPath(settings, projectPath), reconnect);
  /** The other servers may be at work for a task, so only the changed one is reconnected. */
  const changed = async (projectPath: unknown, reconnectId?: string) => ({
    statuses: await statuses(projectPath, reconnectId),
    settings: await settings.publicSettings(),
  });
  return {
    mcpStatuses: (projectPath) => statuses(projectPath),
    mcpRefresh: (projectPath) => statuses(projectPath, true),

    async mcpSaveServer(given) {
      if (!isRecord(given)) throw new Error(translate("core.mcp.errors.invalidConfig"));
      // Nobody should confirm a command that is then refused for the server's name.
      settings.validateMcpServer(given);
      // Without an id, or with one that isn't stored, the server is compared with nothing and with
      // an empty set of secrets, so it counts as new.
      const saved = typeof given.id === "string" ? settings.getMcpServer(given.id) : undefined;
      const question = mcpChangeQuestion(given, saved, saved ? settings.mcpSecrets(saved.id) : {});
      // A refusal throws here, before the store is written. No question at all means that the
      // change needs no approval.
      if (question) await requireYes(services, question, translate("core.mcp.errors.commandNotApproved"));
      const { id, persistedSecrets } = await settings.upsertMcpServer(given);
      // Secrets that could not be persisted don't fail the save; the answer only gains a warning.
      return {
        ...(await changed(given.projectPath, id)),
        ...(!persistedSecrets && { warning: translate("core.mcp.warnings.secretsMemoryOnly") }),
      };
    },
    async mcpRemoveServer(id, projectPath) {
      await Promise.all([settings.removeMcpServer(id), mcp.dropServer(id)]);
      // This gets nothing but the settings to work from, so the server has to be gone from them
      // first.
      await forgetMcpPermissions(settings);
      return changed(projectPath);
    },
    async mcpToggleServer({ id, enabled, projectPath }) {
      // When switching on, the second entry is just the value true, which Promise.all lets
      // through; when switching off, it stops the running server.
      await Promise.all([settings.toggleMcpServer(id, enabled), enabled || mcp.dropServer(id)]);
      return changed(projectPath, enabled ? id : undefined);
    },
    async mcpToggleTool({ id, toolName, enabled, projectPath }) {
      await settings.toggleMcpTool(id, toolName, enabled);
      return changed(projectPath);
    },
  };
}
