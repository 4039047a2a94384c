/*
 * Connects the browser's state to a detail tab. One store holds the last known state: `start`
 * requests a first reading, and `receive` replaces it with each browser message. The lazily loaded
 * view and the badge both read that store, so they follow it without being told.
 */
import type { BrowserState } from "../../../shared/system/browser.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { lazyView } from "../../base/controls/lazy-view.tsx";
import { Dot, Pill } from "../../base/controls/marks.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { createStore, type ReadonlyStore, useStore } from "../../base/state/store.ts";
import type { Panel, PanelHost } from "../panel.ts";

const BrowserView = lazyView(async () => (await import("./browser-view.tsx")).BrowserView);

export function createBrowserPanel(host: PanelHost): Panel {
  const store = createStore<BrowserState>({ tabs: [], activeId: null, agent: null, takeover: null });
  const show = () => host.showDetailTab("browser");
  return {
    // Agents open it too, at any time. It does not take the focus.
    commands: { "show-browser": { worksInDialogs: () => true, run: show } },
    start() {
      void host.orvane.browserState().then(store.set);
      return undefined;
    },
    receive(message) {
      if (message.type !== "browser") return;
      // Must run before the store is updated, because it compares with the previous state. Only
      // the step from no takeover to a takeover brings up the tab; later messages during the same
      // takeover leave the person where they are.
      if (message.state.takeover && !store.get().takeover) show();
      store.set(message.state);
    },
    detailTab: {
      id: "browser",
      label: () => translate("panel.right.tabBrowser"),
      badge: <ActivityBadge store={store} />,
      view: <BrowserView host={host} store={store} />,
      isWide: true,
      closeInside() {
        const { tabs, activeId } = store.get();
        // Falls back to the last tab when `activeId` matches none. With no tabs it returns false,
        // so nothing was closed inside.
        const tab = tabs.find(({ id }) => id === activeId) ?? tabs.at(-1);
        if (tab) void host.orvane.browserCloseTab(tab.id);
        return tab !== undefined;
      },
    },
  };
}

function ActivityBadge({ store }: { readonly store: ReadonlyStore<BrowserState> }) {
  const { t } = useLocale();
  const isWaiting = useStore(store, (state) => state.takeover !== null);
  const isWorking = useStore(store, (state) => state.agent !== null);
  // A waiting takeover outranks a working agent. With neither, this renders nothing.
  if (!isWaiting) return isWorking && <Dot state="running" label={t("panel.right.agentWorkingAria")} />;
  const label = t("panel.right.waitingForYourStep");
  return (
    <span role="img" aria-label={label} title={label}>
      <Pill tone="warning">!</Pill>
    </span>
  );
}
