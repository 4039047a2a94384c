/*
 * Forwards the pages' browser requests to the one manager that holds the tabs.
 */
import type { Handlers } from "../../bridge/operations.ts";
import { errorMessage } from "../../shared/errors.ts";
import type { BrowserManager } from "../computer/browser/browser-manager.ts";

export const browserHandlers = (browser: BrowserManager): Handlers<"browser"> => ({
  browserState: () => browser.state,
  browserSetBounds: (windowId, bounds) => browser.setBounds(windowId, bounds),
  browserNavigate: ({ url, tabId }) => browser.navigate(url, tabId),
  browserCommand: ({ command, tabId }) => browser.command(command, tabId),
  async browserNewTab(url) {
    // Opened first because navigation needs its id. A missing or blank address leaves the tab as
    // it is; when navigation fails, an error that the tab already shows is kept over the caught
    // one.
    const tab = await browser.newTab();
    // The tab exists either way, and shows why its address could not be opened.
    if (url?.trim())
      await browser.navigate(url, tab.id).catch((error) => tab.setError(tab.error ?? errorMessage(error)));
    return { tabId: tab.id };
  },
  browserCloseTab: (tabId) => browser.closeTab(tabId),
  browserSelectTab: (tabId) => browser.activate(tabId),
  browserClearData: () => browser.clearData(),
});
