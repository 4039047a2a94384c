/*
 * Lays out the browser tab: tab strip, toolbar, takeover card, error line, agent status and the
 * area for the page. Browser state comes from the store and is never changed here; actions go over
 * the bridge and their effects return through the store. Only failures of the person's own actions
 * are kept locally, next to the error that a tab itself reports.
 */
import { useRef, useState } from "react";
import type { BrowserCommand, BrowserState } from "../../../shared/system/browser.ts";
import { Button } from "../../base/controls/button.tsx";
import { GlobeIcon, PlusIcon } from "../../base/controls/icons.tsx";
import { Dot } from "../../base/controls/marks.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { type ReadonlyStore, useStore } from "../../base/state/store.ts";
import type { PanelHost } from "../panel.ts";
import { BrowserTabs } from "./browser-tabs.tsx";
import { BrowserToolbar } from "./browser-toolbar.tsx";
import styles from "./browser-view.module.css";
import { HandOverCard } from "./hand-over-card.tsx";
import { usePageBounds } from "./use-page-bounds.ts";
import { useReloadKeys } from "./use-reload-keys.ts";

export interface BrowserViewProps {
  readonly host: PanelHost;
  readonly store: ReadonlyStore<BrowserState>;
}

/** The bars around the page. The page itself is drawn over the page area by the desktop shell. */
export function BrowserView({ host, store }: BrowserViewProps) {
  const { t } = useLocale();
  const { orvane } = host;
  const { tabs, activeId, agent, takeover } = useStore(store, (state) => state);
  const tab = tabs.find(({ id }) => id === activeId);
  const [localError, setLocalError] = useState<{ readonly text: string; readonly tabId?: string }>();
  const addressField = useRef<HTMLInputElement>(null);
  const bars = useRef<HTMLDivElement>(null);
  const pageArea = useRef<HTMLDivElement>(null);
  // `browserSetBounds` is passed as it is, because the hook's effect depends on its identity. A
  // wrapper created on each render could restart the effect, and its cleanup sends null bounds
  // each time.
  usePageBounds(pageArea, tab !== undefined, orvane.browserSetBounds);

  const showFailure = (answer: { readonly ok: true } | { readonly ok: false; readonly error: string }) => {
    // `tab` is the one shown when the action began. If the person switches tabs before the answer
    // arrives, the error stays with the first tab.
    if (!answer.ok) setLocalError({ text: answer.error, tabId: tab?.id });
  };
  const command = async (name: BrowserCommand) => {
    setLocalError(undefined);
    // Without a tab nothing is sent, though an old error has been cleared.
    if (tab) showFailure(await orvane.browserCommand({ tabId: tab.id, command: name }));
  };
  // The hook calls the latest version of this callback, so the keys reload the tab that is active
  // now.
  useReloadKeys(bars, () => command("reload"));
  const open = async (url: string) => {
    setLocalError(undefined);
    // An address entered while no tab is active opens a new one.
    showFailure(await (tab ? orvane.browserNavigate({ tabId: tab.id, url }) : orvane.browserNewTab(url)));
  };
  const openTab = async () => {
    const answer = await orvane.browserNewTab();
    showFailure(answer);
    // The focus moves only on success, ready for an address to be typed.
    if (answer.ok) addressField.current?.focus();
  };

  // With no tab both ids are undefined and match, so a failure to open the first tab is shown too.
  const ownError = localError?.tabId === tab?.id ? localError?.text : undefined;
  // A local error hides the tab's own. It can be dismissed, which reveals the tab's error if there
  // is one; that one offers a retry by reloading instead.
  const error = ownError ?? tab?.error;
  return (
    <div ref={bars} className={styles.browser}>
      <BrowserTabs tabs={tabs} activeId={activeId} orvane={orvane} onNewTab={openTab} />
      <BrowserToolbar tab={tab} addressField={addressField} onOpen={open} onCommand={command} />
      {takeover && <HandOverCard host={host} takeover={takeover} />}
      {error !== undefined && (
        <div role="alert" className={styles.error}>
          <span title={error}>{error}</span>
          {ownError === undefined ? (
            <Button look="link" onClick={() => command("reload")}>
              {t("panel.browser.retry")}
            </Button>
          ) : (
            <Button look="link" onClick={() => setLocalError(undefined)}>
              {t("panel.composer.close")}
            </Button>
          )}
        </div>
      )}
      {/* Keeps its height while empty: the page must not change its size between a screenshot and a click. */}
      <div role="status" className={styles.agent} hidden={takeover !== null}>
        {agent && !takeover && (
          <>
            <Dot state="running" />
            <span>{t("panel.browser.agentWorkingAction", { action: agent.action })}</span>
          </>
        )}
      </div>
      <div
        ref={pageArea}
        className={styles.page}
        data-user={takeover ? "person" : agent ? "agent" : undefined}
      >
        {!tab && <EmptyBrowser onNewTab={openTab} />}
      </div>
    </div>
  );
}

/**
 * Shown inside the page area while no tab is active.
 */
function EmptyBrowser({ onNewTab }: { readonly onNewTab: () => void }) {
  const { t } = useLocale();
  return (
    <div className={styles.empty}>
      <GlobeIcon size={32} />
      <h2>{t("panel.browser.emptyTitle")}</h2>
      <p>{t("panel.browser.emptyDescription")}</p>
      <p className={styles.finePrint}>{t("panel.browser.emptyPrivacyNote")}</p>
      <Button icon={<PlusIcon size={13} />} onClick={onNewTab}>
        {t("panel.browser.newTab")}
      </Button>
    </div>
  );
}
