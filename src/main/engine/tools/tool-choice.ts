import type { McpServer } from "../../../shared/settings/mcp-servers.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";

/** Everything that decides which tools an agent is offered besides the project tools. */
export interface ToolChoice {
  readonly purpose: "question" | "plan" | "work";
  readonly browserTools: boolean;
  readonly computerControl: boolean;
  readonly allowSubagents: boolean;
  readonly mcpServers: readonly McpServer[];
  readonly sourceRevisions: readonly (number | undefined)[];
}

/**
 * A narrower mode keeps the tools of an earlier one: the guard refuses what the mode doesn't allow, and
 * every change of the list costs the provider's prompt cache.
 */
export function chooseTools(
  { settings, toolSources }: Pick<EngineContext, "settings" | "toolSources">,
  { mode }: LiveThread,
  earlier?: ToolChoice,
): ToolChoice {
  const { browserTools, computerControl, allowSubagents } = settings.prefs();
  const purposes = [mode === "question" || mode === "plan" ? mode : "work", earlier?.purpose];
  const purpose = (["work", "plan"] as const).find((wider) => purposes.includes(wider)) ?? "question";
  return {
    purpose,
    browserTools,
    computerControl,
    allowSubagents,
    mcpServers: settings.mcpServers(),
    sourceRevisions: toolSources.map((source) => source.revision?.()),
  };
}
