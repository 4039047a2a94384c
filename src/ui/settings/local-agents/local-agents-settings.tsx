/*
 * Shows the list of local agents with their statuses, a button to check again and the dialog that
 * is open, if there is one. The state lives in the store of a page object that is created once per
 * mount and started by an effect. Cards and dialogs get that same object, so what they do comes
 * back here through the store and renders again.
 */
import { useEffect, useState } from "react";
import { Button } from "../../base/controls/button.tsx";
import { RefreshIcon } from "../../base/controls/icons.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import { CardList } from "../lists/card-list.tsx";
import { FinePrint, Stack, Toolbar } from "../lists/list-page.tsx";
import { useSettings } from "../settings-context.ts";
import { InstallDialog, RemoveKeyDialog } from "./agent-dialogs.tsx";
import { createAgentsPage } from "./agents-page.ts";
import { LocalAgentCard } from "./local-agent-card.tsx";
import styles from "./local-agents.module.css";

export function LocalAgentsSettings() {
  const { t } = useLocale();
  const { toast } = useSettings();
  // The function form keeps one page, and so one store, across renders. Calling createAgentsPage
  // directly in the body would build a new one on each render.
  const [page] = useState(() => createAgentsPage(window.orvane, toast));
  // The arrow returns what start returns, which React then uses as the effect's clean-up.
  useEffect(() => page.start(), [page]);
  // The spinner needs both missing statuses and no failed check. A failure after statuses have
  // arrived shows the notice above the list that is already there.
  const { statuses, isRefreshing, hasCheckFailed, dialog } = useStore(page.store, (state) => state);
  return (
    <Stack>
      <Toolbar intro={t("settings.localAgents.privacy")}>
        <Button
          isSmall
          icon={<RefreshIcon size={13} />}
          isBusy={isRefreshing}
          disabled={isRefreshing}
          title={t("settings.localAgents.refreshTitle")}
          onClick={page.checkAgain}
        >
          {t(isRefreshing ? "settings.localAgents.refreshing" : "settings.localAgents.refresh")}
        </Button>
      </Toolbar>
      {hasCheckFailed && <Notice tone="error">{t("settings.localAgents.checkFailed")}</Notice>}
      {!statuses && !hasCheckFailed && (
        <div role="status" className={styles.line}>
          <Spinner />
          <span className={styles.words}>{t("settings.localAgents.loading")}</span>
        </div>
      )}
      {statuses && (
        <CardList label={t("settings.localAgents.title")}>
          {statuses.map((status) => (
            <LocalAgentCard key={status.id} page={page} status={status} />
          ))}
        </CardList>
      )}
      <FinePrint>{t("settings.localAgents.howToUse")}</FinePrint>
      {dialog?.kind === "install" && <InstallDialog page={page} agent={dialog.agent} />}
      {dialog?.kind === "remove-key" && <RemoveKeyDialog page={page} agent={dialog.agent} />}
    </Stack>
  );
}
