/*
 * Picks the buttons of one agent from its status and from the page's store. A missing agent gets
 * either an install button or, where it can't be installed from here, its command and project
 * page. An agent that is present gets sign-in, key and test buttons, each under its own condition.
 * The buttons change nothing themselves: they set a dialog or form in the store or call the page's
 * methods, and the new state renders them again.
 */
import { localAgentCatalog } from "../../../shared/system/local-agent-catalog.ts";
import type { LocalAgentStatus } from "../../../shared/system/local-agents.ts";
import { Button } from "../../base/controls/button.tsx";
import { ExternalLinkIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import type { AgentsPage } from "./agents-page.ts";

/** The buttons of an agent's card; which ones there are follows from its state. */
export function AgentActions({
  page,
  status,
}: {
  readonly page: AgentsPage;
  readonly status: LocalAgentStatus;
}) {
  const { t } = useLocale();
  const { id, state, canInstall } = status;
  const { name: agent, installCommand, docsUrl, loginArgs } = localAgentCatalog[id];
  const { jobs, testing, keys, keyFormAgent } = useStore(page.store, (all) => all);
  // An ended job stays in `jobs`, so its phase has to be checked. A login that "failed" gives
  // undefined here, and the button can be used again.
  const running = jobs[id]?.phase === "running" ? jobs[id].kind : undefined;

  // The click only opens the dialog; the job starts when that is confirmed. A running job of
  // either kind disables the button, but only an install makes it busy. The `aria-label` is
  // dropped then, so that the visible progress text becomes the button's name.
  if (state === "missing" && canInstall) {
    return (
      <Button
        isSmall
        look="primary"
        aria-label={running === "install" ? undefined : t("settings.localAgents.installAria", { agent })}
        isBusy={running === "install"}
        disabled={running !== undefined}
        onClick={() => page.store.set({ dialog: { kind: "install", agent: id } })}
      >
        {t(running === "install" ? "settings.localAgents.installing" : "settings.localAgents.install")}
      </Button>
    );
  }
  if (state === "missing") {
    return (
      <>
        <Button isSmall title={installCommand} onClick={() => page.copyCommand(installCommand)}>
          {t("settings.localAgents.copyInstall")}
        </Button>
        <Button
          isSmall
          icon={<ExternalLinkIcon size={13} />}
          title={docsUrl}
          onClick={() => page.openLink(docsUrl)}
        >
          {t("settings.localAgents.openProjectPage")}
        </Button>
      </>
    );
  }
  // The agent is present from here on. Signed out, with `loginArgs` and without a key, it gets the
  // sign-in and key buttons; in the state "error" without a key, only the key button. The key
  // button also goes while the agent's key form is open.
  return (
    <>
      {state === "signedOut" && loginArgs && (
        <Button
          isSmall
          look="primary"
          aria-label={running === "login" ? undefined : t("settings.localAgents.signInAria", { agent })}
          title={t("settings.localAgents.signInHint")}
          isBusy={running === "login"}
          disabled={running !== undefined}
          onClick={() => page.runJob(id, "login")}
        >
          {t(running === "login" ? "settings.localAgents.signingIn" : "settings.localAgents.signIn")}
        </Button>
      )}
      {!keys[id] && keyFormAgent !== id && (
        <Button
          isSmall
          aria-label={t("settings.localAgents.apiKey.useAria", { agent })}
          onClick={() => page.store.set({ keyFormAgent: id })}
        >
          {t("settings.localAgents.apiKey.use")}
        </Button>
      )}
      {(state === "ready" || state === "unknown") && (
        <Button
          isSmall
          aria-label={testing[id] ? undefined : t("settings.localAgents.testAria", { agent })}
          title={t("settings.localAgents.testHint")}
          isBusy={testing[id]}
          disabled={testing[id]}
          onClick={() => page.test(id)}
        >
          {t(testing[id] ? "settings.localAgents.testing" : "settings.localAgents.test")}
        </Button>
      )}
    </>
  );
}
