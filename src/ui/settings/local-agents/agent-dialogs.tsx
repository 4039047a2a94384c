/*
 * Asks for confirmation before an agent is installed or its key is removed. Both dialogs are
 * closed by setting the store's `dialog` to undefined, but at different times: installing closes
 * its dialog at once and goes on in the background, while removing a key keeps it open until the
 * answer is there.
 */
import { agentInstallCommand, localAgentCatalog } from "../../../shared/system/local-agent-catalog.ts";
import type { LocalAgentId } from "../../../shared/system/local-agents.ts";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { ConfirmDialog } from "../../base/controls/confirm-dialog.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import type { AgentsPage } from "./agents-page.ts";
import styles from "./local-agents.module.css";

export interface AgentProps {
  readonly page: AgentsPage;
  readonly agent: LocalAgentId;
}

export function InstallDialog({ page, agent }: AgentProps) {
  const { t } = useLocale();
  const { name, installSource } = localAgentCatalog[agent];
  // Without a command the body explains a download instead, and the block that displays the
  // command is left out.
  const command = agentInstallCommand(agent, detectPlatform(), "npm");
  const close = () => page.store.set({ dialog: undefined });
  return (
    <ConfirmDialog
      title={t("settings.localAgents.installConfirmTitle", { agent: name })}
      body={
        <>
          {t(`settings.localAgents.${command ? "installConfirmBody" : "installConfirmDownload"}`, {
            agent: name,
            source: installSource,
          })}
          {command && (
            <code dir="ltr" className={joinClasses(styles.command, "selectable")}>
              {command.display}
            </code>
          )}
        </>
      }
      confirmLabel={t("settings.localAgents.install")}
      onConfirm={async () => {
        // Closing comes first and the job is not awaited, as an install would otherwise hold the
        // dialog open until its end. `runJob` turns a rejected call into a failed job, so nothing
        // is lost by the `void`.
        close();
        void page.runJob(agent, "install");
      }}
      onCancel={close}
    />
  );
}

export function RemoveKeyDialog({ page, agent }: AgentProps) {
  const { t } = useLocale();
  const { name } = localAgentCatalog[agent];
  // `removeKey` closes the dialog itself, after success as well as after failure, so confirming
  // needs no `close` here.
  return (
    <ConfirmDialog
      danger
      title={t("settings.localAgents.apiKey.removeTitle", { agent: name })}
      body={t("settings.localAgents.apiKey.removeBody", { agent: name })}
      confirmLabel={t("settings.localAgents.apiKey.remove")}
      onConfirm={() => page.removeKey(agent)}
      onCancel={() => page.store.set({ dialog: undefined })}
    />
  );
}
