/*
 * Draws one MCP server as a card with its state, endpoint, actions and, when unfolded, a switch
 * for each tool. The saved server and its live status come in separately, and the status may be
 * missing or lag behind, so a single display state is worked out from both first. The card keeps
 * no state itself: folding, editing and switching are reported through the callbacks in its props.
 */
import { formatCommandLine } from "../../../shared/settings/mcp-names.ts";
import type { McpServer, McpServerStatus } from "../../../shared/settings/mcp-servers.ts";
import { Dot, Pill, Tag } from "../../base/controls/marks.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { Switch } from "../../base/controls/switch.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { Card, EditButton, RemoveButton } from "../lists/card-list.tsx";
import { CardProblem, FoldButton, SubList, SubRow } from "../lists/card-parts.tsx";
import styles from "./mcp.module.css";

export interface ServerCardProps {
  readonly server: McpServer;
  readonly status: McpServerStatus | undefined;
  /** A request for the statuses is under way. */
  readonly isLoading: boolean;
  /**
   * The parent decides this, but the tool list also needs at least one tool to appear.
   */
  readonly isUnfolded: boolean;
  onFold(): void;
  onEdit(): void;
  onRemove(): void;
  onToggle(isEnabled: boolean): void;
  /**
   * Reports the wanted new state of the tool, not the present one.
   */
  onToggleTool(toolName: string, isEnabled: boolean): void;
}

/**
 * Maps a server's state to the look of its dot. A new state needs an entry here and one in
 * stateText below.
 */
const dots = { connected: "on", connecting: "running", error: "error", disabled: "off" } as const;

/**
 * Works out the state to show, with the saved switch ranking above the reported status. A server
 * that was just switched off reads "disabled" at once, even if its last status still says
 * "connected".
 */
function stateOf({ server, status, isLoading }: ServerCardProps): McpServerStatus["state"] {
  if (!server.enabled) return "disabled";
  // A missing status counts as "disabled". While a request is under way, that becomes
  // "connecting", because an enabled server is probably just waiting for its first answer. A known
  // "error" or "connected" stays on show during a refresh, so the card doesn't flicker.
  const known = status?.state ?? "disabled";
  return known === "disabled" && isLoading ? "connecting" : known;
}

export function ServerCard(props: ServerCardProps) {
  const { server, status, isUnfolded } = props;
  const { t } = useLocale();
  // The command and the address fall back to empty text, since a server needs just the one that
  // fits its transport.
  const { name, transport, command = "", args, url = "", secretKeys, disabledTools } = server;
  const state = stateOf(props);
  // A disabled server gets an empty list even if its status still carries tools, which also hides
  // the fold button and the unfolded part.
  const tools = (server.enabled && status?.tools) || [];
  // The settings name the tools that are off, so a tool that the server newly offers starts as on.
  // With tools a, b and c and disabledTools of b and x, the button counts 2 of 3, as x isn't among
  // the tools.
  const isToolEnabled = (tool: { readonly name: string }) => !disabledTools.includes(tool.name);
  const stateText = {
    connected: t("settings.mcp.stateConnected", { count: tools.length }),
    connecting: t("settings.mcp.stateConnecting"),
    error: t("settings.mcp.stateError"),
    disabled: t("settings.mcp.stateOff"),
  }[state];
  const endpoint = transport === "stdio" ? formatCommandLine(command, args) : url;

  return (
    <Card
      icon={<Dot state={dots[state]} />}
      title={name}
      isDimmed={!server.enabled || status?.overriddenByProject}
      badges={
        <>
          <Tag isCode>{transport === "stdio" ? t("settings.mcp.tagStdio") : transport.toUpperCase()}</Tag>
          <Tag>{t(server.scope === "project" ? "settings.mcp.tagProject" : "settings.mcp.tagGlobal")}</Tag>
          {status?.overriddenByProject && <Pill tone="warning">{t("settings.mcp.overriddenTag")}</Pill>}
        </>
      }
      details={
        <>
          <p className={styles.summary}>
            <span>{stateText} · </span>
            <OneLine kind="code" className={styles.endpoint}>
              {endpoint}
            </OneLine>
            {secretKeys.length > 0 && (
              <span>{t("settings.mcp.encryptedKeysSuffix", { count: secretKeys.length })}</span>
            )}
          </p>
          {state === "error" && <CardProblem tone="danger">{status?.error}</CardProblem>}
        </>
      }
      actions={
        <>
          {tools.length > 0 && (
            <FoldButton isOpen={isUnfolded} onClick={props.onFold}>
              {t("settings.mcp.toolsCount", {
                enabled: tools.filter(isToolEnabled).length,
                total: tools.length,
              })}
            </FoldButton>
          )}
          <EditButton
            label={t("settings.mcp.editServerAria", { name })}
            hint={t("settings.mcp.editTitle")}
            onClick={props.onEdit}
          />
          <RemoveButton
            label={t("settings.mcp.removeServerAria", { name })}
            hint={t("settings.mcp.removeFromConfigTitle")}
            onClick={props.onRemove}
          />
          <Switch
            label={t("settings.mcp.enableServerAria", { name })}
            checked={server.enabled}
            onChange={props.onToggle}
          />
        </>
      }
    >
      {isUnfolded && tools.length > 0 && (
        <SubList label={t("settings.mcp.serverToolsAria", { name })}>
          {tools.map((tool) => (
            <SubRow
              key={tool.name}
              action={
                <Switch
                  label={t("settings.mcp.enableToolAria", { name: tool.name })}
                  checked={isToolEnabled(tool)}
                  onChange={(isOn) => props.onToggleTool(tool.name, isOn)}
                />
              }
            >
              <code className={styles.toolName}>{tool.name}</code>
              {tool.description && (
                <p title={tool.description} className={styles.toolDescription}>
                  {tool.description}
                </p>
              )}
            </SubRow>
          ))}
        </SubList>
      )}
    </Card>
  );
}
