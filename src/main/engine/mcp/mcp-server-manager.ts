/*
 * Turns the enabled MCP servers of the settings into status reports and into tools that an agent
 * can call. Both paths go through list, which finds or makes the link of a server and asks it for
 * its tools. A tool's execute looks its server up again at each call and then uses the same link.
 * The tools that tasks were last given are remembered by server, and a listing that differs from
 * them raises the revision. Once dispose has begun, no server counts as enabled, so no new link is
 * made.
 */
import { isDeepStrictEqual } from "node:util";
import type { McpTool } from "../../../agent/mcp/mcp-connection.ts";
import { providerSchema } from "../../../agent/mcp/tool-schema.ts";
import type { AgentTool } from "../../../agent/tool.ts";
import { errorMessage } from "../../../shared/errors.ts";
import {
  type McpToolOrigin,
  mcpCallSummary,
  mcpScopeKey,
  mcpToolName,
  mergeMcpServers,
} from "../../../shared/settings/mcp-names.ts";
import { type McpServer, type McpServerStatus, mcpTimeoutSec } from "../../../shared/settings/mcp-servers.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import { ServerLink, type ServerTarget } from "./server-link.ts";

export interface McpManagerOptions {
  readonly settings: Pick<SettingsStore, "mcpServers" | "getMcpServer" | "mcpSecrets" | "getProject">;
  /** The working folder of a server that is started for no project. */
  readonly home: string;
  readonly version: string;
}

/** Called after each tool call. The summary holds names, never values. */
export type OnMcpCall = (summary: string, isOk: boolean, toolName: string) => void;

type Listing = Pick<McpServerStatus, "state" | "error"> & { readonly tools: readonly McpTool[] };

/** Keeps one connection for each enabled server, made when its status or its tools are first asked for. */
export class McpServerManager {
  private readonly options: McpManagerOptions;
  private readonly links = new Map<string, ServerLink>();
  /**
   * Closings still under way. Their links have left the map already, so dispose could not wait for
   * them without this set.
   */
  private readonly closing = new Set<Promise<void>>();
  /** By the project's path and the mapped name, and by the name alone for the latest mapping. */
  private readonly origins = new Map<string, McpToolOrigin>();
  /** The tools that tasks were last given, by server; none for one that could not be connected. */
  private readonly offered = new Map<string, readonly McpTool[]>();
  private revision = 0;
  private isDisposed = false;

  constructor(options: McpManagerOptions) {
    this.options = options;
  }

  /** Changes when a server turns out to have other tools than tasks were last given. */
  get toolsRevision(): number {
    return this.revision;
  }

  /**
   * The global servers and those of the given project. Reconnects every server, or only the one with the given
   * id.
   */
  async statuses(
    projectPath?: string,
    reconnect: boolean | string = false,
  ): Promise<readonly McpServerStatus[]> {
    const { settings } = this.options;
    const all = settings.mcpServers();
    await this.dropObsoleteServers();

    const own = all.filter((server) => projectPath !== undefined && server.projectPath === projectPath);
    // Compared in lower case, so a project's "Git" marks a global "git" as overridden.
    const ownNames = new Set(own.map(({ name }) => name.toLowerCase()));
    const shown = all.filter((server) => server.scope === "global" || own.includes(server));
    return Promise.all(
      shown.map(async (server): Promise<McpServerStatus> => {
        const { id, name, scope } = server;
        // A server that cannot be reached comes back with the state "error" and does not reject,
        // so it cannot spoil the statuses of the others.
        const { tools, ...state } = await this.list(
          id,
          this.folderOf(projectPath),
          reconnect === true || reconnect === id,
        );
        return {
          id,
          name,
          scope,
          projectPath: server.projectPath,
          ...state,
          tools: tools.map((tool) => ({
            name: tool.name,
            description: tool.description ?? "",
            enabled: this.isToolEnabled(id, tool.name),
          })),
          ...(scope === "global" && ownNames.has(name.toLowerCase()) && { overriddenByProject: true }),
        };
      }),
    );
  }

  /** In the order of the servers, which connect side by side. One that fails is left out. */
  async toolsForProject(projectPath: string, cwd: string, onCall?: OnMcpCall): Promise<readonly AgentTool[]> {
    const all = this.options.settings.mcpServers();
    const servers = mergeMcpServers(
      all.filter(({ scope }) => scope === "global"),
      all.filter((server) => server.scope === "project" && server.projectPath === projectPath),
    );
    const lists = await Promise.all(
      servers.map(async (server) => {
        const { tools } = await this.list(server.id, cwd);
        // Must come after list, which compares with the former offer. A server that is down is
        // stored with an empty list, so its first successful listing of, say, one tool differs
        // from that and raises the revision.
        this.offered.set(server.id, tools);
        // Filtered after the full list is stored, so switching a single tool off in the settings
        // does not count as a change of the server's tools.
        return tools
          .filter(({ name }) => this.isToolEnabled(server.id, name))
          .map((tool) => this.agentTool(server, tool, projectPath, cwd, onCall));
      }),
    );
    return lists.flat();
  }

  readonly originOf = (toolName: string, projectPath?: string): McpToolOrigin | undefined =>
    this.origins.get(`${projectPath}\0${toolName}`) ?? this.origins.get(toolName);

  /** Ends the servers that have been removed or switched off. */
  async dropObsoleteServers(): Promise<void> {
    // A removed server yields undefined here and counts as obsolete like one that is switched off.
    const obsolete = [...this.links.keys()].filter((id) => !this.options.settings.getMcpServer(id)?.enabled);
    await Promise.all(obsolete.map((id) => this.dropServer(id)));
  }

  async dropServer(id: string): Promise<void> {
    const closing = this.links.get(id)?.close();
    if (!closing) return;
    // Removed before the wait, because a closed link refuses further use. A server that is asked
    // for meanwhile gets a fresh link.
    this.links.delete(id);
    this.closing.add(closing);
    await closing.finally(() => this.closing.delete(closing));
  }

  async dispose(): Promise<void> {
    // Set before the closings begin, so that a call that arrives during the wait finds no enabled
    // server.
    this.isDisposed = true;
    // One closing that fails does not end the wait for the others.
    await Promise.allSettled([...this.closing, ...[...this.links.keys()].map((id) => this.dropServer(id))]);
  }

  private agentTool(
    server: McpServer,
    tool: McpTool,
    projectPath: string,
    cwd: string,
    onCall?: OnMcpCall,
  ): AgentTool {
    const name = mcpToolName(server.name, tool.name);
    const origin = {
      serverId: server.id,
      serverName: server.name,
      rawToolName: tool.name,
      scopeKey: mcpScopeKey(server),
    };
    this.origins.set(`${projectPath}\0${name}`, origin).set(name, origin);
    return {
      name,
      description: tool.description ?? "",
      inputSchema: providerSchema(tool.inputSchema),
      executionMode: tool.annotations?.readOnlyHint ? "parallel" : undefined,
      execute: async (input, { signal }) => {
        let isOk = false;
        try {
          // A session keeps its tools, while the settings may have changed since it began.
          const current = this.isToolEnabled(server.id, tool.name)
            ? this.enabledServer(server.id)
            : undefined;
          // Thrown inside the try, so a call to a switched-off tool is also reported to onCall, as
          // an error.
          if (!current) throw new Error(translate("core.mcp.failures.switchedOff"));
          // Uses the server as it is in the settings now. If its command or secrets have changed
          // since the tool was handed out, the signature differs and the link connects anew.
          const output = await this.linkOf(current).callTool(
            this.targetOf(current, cwd),
            tool.name,
            input,
            signal,
          );
          isOk = true;
          return output;
        } finally {
          onCall?.(mcpCallSummary(server.name, tool.name, input, isOk ? "ok" : "error"), isOk, name);
        }
      },
    };
  }

  private async list(id: string, cwd: string, refresh = false): Promise<Listing> {
    const server = this.enabledServer(id);
    if (!server) return { state: "disabled", tools: [] };
    try {
      const tools = await this.linkOf(server).listTools(this.targetOf(server, cwd), refresh);
      // Without an earlier offer the list is compared with itself, so a first listing is no
      // change. With an offer of a and b, a listing of a, b and c is one, and so is another order.
      if (!isDeepStrictEqual(this.offered.get(id) ?? tools, tools)) this.toolsChanged(id);
      return { state: "connected", tools };
    } catch (error) {
      // A failed listing is not compared with the offer, so an outage by itself leaves the
      // revision as it is.
      return { state: "error", error: errorMessage(error), tools: [] };
    }
  }

  private toolsChanged(id: string): void {
    // Forgetting the offer makes a change count once: later listings find nothing to differ from
    // until toolsForProject stores a new offer.
    this.offered.delete(id);
    this.revision++;
  }

  private enabledServer(id: string): McpServer | undefined {
    const server = this.options.settings.getMcpServer(id);
    return server?.enabled && !this.isDisposed ? server : undefined;
  }

  private isToolEnabled(id: string, toolName: string): boolean {
    // A server that is no longer in the settings has no disabled tools, so this says true for it.
    // Callers rely on enabledServer to turn it away.
    return !this.options.settings.getMcpServer(id)?.disabledTools.includes(toolName);
  }

  private linkOf({ id }: McpServer): ServerLink {
    const link = this.links.get(id) ?? new ServerLink();
    this.links.set(id, link);
    return link;
  }

  private folderOf(projectPath: string | undefined): string {
    // The path of a remote project is not used as a working folder here; its servers start in the
    // home folder.
    return projectPath && !this.options.settings.getProject(projectPath)?.remote
      ? projectPath
      : this.options.home;
  }

  private targetOf(server: McpServer, cwd: string): ServerTarget {
    const {
      id,
      name,
      transport,
      command = "",
      args = [],
      url = "",
      timeoutSec = mcpTimeoutSec.default,
    } = server;
    const secrets = this.options.settings.mcpSecrets(id);
    // The signature decides whether a running connection is kept. The working folder is not part
    // of it, so callers with different folders share one process, which stays in the folder it was
    // started in.
    return {
      signature: JSON.stringify([name, transport, command, args, url, timeoutSec, secrets]),
      address:
        transport === "stdio"
          ? { transport, command, args, cwd, env: secrets }
          : { transport, url, headers: secrets },
      client: { name: "Tavrino", version: this.options.version },
      timeoutMs: timeoutSec * 1000,
      // Raises the revision at once, without a listing to compare.
      onToolsChange: () => this.toolsChanged(id),
    };
  }
}
