/*
 * Manages the MCP servers of the global scope or of a chosen project: listing, adding, editing,
 * switching and removing them. The servers come from the settings and their live statuses from a
 * separate hook, and the two are joined by id for each card. Changes go to the window's orvane
 * object, after which settings and statuses are brought up to date separately, since the statuses
 * can take much longer.
 */
import { useState } from "react";
import type { McpServer } from "../../../shared/settings/mcp-servers.ts";
import { ConfirmDialog } from "../../base/controls/confirm-dialog.tsx";
import { RefreshIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { CardList } from "../lists/card-list.tsx";
import { AddButton, EmptyState, FinePrint, Stack } from "../lists/list-page.tsx";
import { ScopeBar, useProjectScope } from "../lists/scope-bar.tsx";
import { useOpenForm } from "../lists/use-form.ts";
import { ActionButton } from "../rows/action-button.tsx";
import { useSetting, useSettings } from "../settings-context.ts";
import { ServerCard } from "./server-card.tsx";
import { ServerForm } from "./server-form.tsx";
import { useServerStatuses } from "./use-server-statuses.ts";

export function McpServers() {
  const { t } = useLocale();
  const { orvane } = window;
  const { reload, toast } = useSettings();
  const [projectPath, setProjectPath] = useProjectScope("global");
  // Global servers stay in view when a project is chosen. Servers of other projects are left out.
  const servers = useSetting("mcpServers").filter(
    (server) => server.scope === "global" || server.projectPath === projectPath,
  );
  const { statuses, isLoading, follow, reload: reloadStatuses } = useServerStatuses(projectPath);
  const { form, open, close } = useOpenForm<Partial<McpServer>>();
  // Holds a single id, so unfolding one card folds the one that was open.
  const [unfoldedId, setUnfoldedId] = useState<string>();
  // The server whose removal awaits confirmation; the dialog is open as long as this is set.
  const [removing, setRemoving] = useState<McpServer>();

  /** The reply waits for slow servers, while the settings change at once. */
  const change = async (request: ReturnType<typeof orvane.mcpToggleServer>, doneText?: string) => {
    // Not awaited, so that the statuses follow on their own. A refused request yields undefined in
    // place of a list.
    void follow(request.then((answer) => (answer.ok ? answer.statuses : undefined)));
    // The request is already running when it gets here, so the settings reload beside it and not
    // after it. The toast waits for both.
    const [answer] = await Promise.all([request, reload()]);
    if (!answer.ok) toast("error", answer.error);
    else if (doneText) toast("ok", doneText);
  };

  return (
    <Stack>
      <ScopeBar
        label={t("settings.mcp.scopeLabel")}
        projectPath={projectPath}
        globalOption={{ label: t("settings.mcp.scopeGlobal") }}
        projectLabel={(name) => t("settings.mcp.scopeProject", { name })}
        onChange={(path) => {
          setProjectPath(path);
          // A form that is open was started under the previous scope, and a new server's form
          // carries that scope's projectPath. Left open, it would save to a project that is no
          // longer the one on show.
          close();
        }}
      >
        <ActionButton
          icon={<RefreshIcon size={13} />}
          title={t("settings.mcp.refreshTitle")}
          isBusy={isLoading}
          disabled={isLoading}
          action={() => follow(orvane.mcpRefresh(projectPath))}
        >
          {t(isLoading ? "settings.mcp.refreshing" : "settings.mcp.refresh")}
        </ActionButton>
        <AddButton onClick={() => open({ projectPath })}>{t("settings.mcp.addServer")}</AddButton>
      </ScopeBar>
      {projectPath && <FinePrint>{t("settings.mcp.projectOverrideNote")}</FinePrint>}
      {/* Saving returns the statuses of the server's scope, which need not be the page's. */}
      {form && (
        <ServerForm key={form.key} server={form.item} onSaved={() => void reloadStatuses()} onClose={close} />
      )}
      {servers.length === 0 && !form && <EmptyState>{t("settings.mcp.empty")}</EmptyState>}
      {servers.length > 0 && (
        <CardList label={t("settings.mcp.title")}>
          {servers.map((server) => (
            <ServerCard
              key={server.id}
              server={server}
              status={statuses.find(({ id }) => id === server.id)}
              isLoading={isLoading}
              isUnfolded={unfoldedId === server.id}
              onFold={() => setUnfoldedId(unfoldedId === server.id ? undefined : server.id)}
              onEdit={() => open(server)}
              onRemove={() => setRemoving(server)}
              onToggle={(enabled) =>
                void change(orvane.mcpToggleServer({ id: server.id, enabled, projectPath }))
              }
              onToggleTool={(toolName, enabled) =>
                void change(orvane.mcpToggleTool({ id: server.id, toolName, enabled, projectPath }))
              }
            />
          ))}
        </CardList>
      )}
      {removing && (
        <ConfirmDialog
          danger
          title={t("settings.mcp.removeDialogTitle", { name: removing.name })}
          body={t("settings.mcp.removeDialogBody")}
          confirmLabel={t("settings.mcp.removeFromConfigTitle")}
          onCancel={() => setRemoving(undefined)}
          onConfirm={async () => {
            const removedText = t("settings.mcp.removedToast", { name: removing.name });
            // Not awaited, because the answer can be slow and would hold the dialog open. A
            // refusal shows up later as an error toast.
            void change(orvane.mcpRemoveServer(removing.id, projectPath), removedText);
            // An open form for this server would otherwise go on editing something that is being
            // removed. The form of a new server has no id, so it doesn't match and stays open.
            if (form?.item.id === removing.id) close();
            // The dialog closes after this reload, so the list has been read again by the time it
            // is gone.
            await reload();
            setRemoving(undefined);
          }}
        />
      )}
    </Stack>
  );
}
