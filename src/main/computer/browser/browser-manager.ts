import type { DesktopWindow } from "../../../desktop/desktop.ts";
import {
  defaultPageSize,
  type WebHost,
  type WebLoad,
  type WebPage,
  type WebProfile,
} from "../../../desktop/web-pages.ts";
import { errorMessage } from "../../../shared/errors.ts";
import { lazy } from "../../../shared/lazy.ts";
import type {
  BrowserAgentBadge,
  BrowserBounds,
  BrowserCommand,
  BrowserState,
  TakeoverRequest,
} from "../../../shared/system/browser.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { describeDiskError } from "../../core/describe-disk-error.ts";
import { normalizeAddress } from "./addresses.ts";
import { BrowserTab } from "./browser-tab.ts";
import { HandOvers } from "./hand-overs.ts";
import { type LoadRuleSources, LoadRules } from "./load-rules.ts";
import { typingRecorder } from "./page-scripts/typed-fields.ts";

export interface BrowserHost extends LoadRuleSources {
  openProfile(host: WebHost): Promise<WebProfile>;
  /** The application's windows. One of them at a time shows the page. */
  windows(): readonly DesktopWindow[];
  /** The interface's zoom; 1 is its usual size. */
  zoom(): number;
  emit(state: BrowserState): void;
  /** In the person's own browser. */
  openAddress(address: string): Promise<void>;
  pickFiles(isMultiple: boolean): Promise<readonly string[]>;
  pickSavePath(options: {
    readonly title: string;
    readonly defaultPath: string;
  }): Promise<string | undefined>;
}

const pushDelayMs = 40;
const badgeMs = 4_000;
const maxTabsForPopUps = 40;
const minBoundsSide = 20;
/** A smaller page that the panel stops showing gets the default size, so that agents see a whole page. */
const minHiddenSize = { width: 600, height: 400 };

/** The built-in browser: its tabs, which of them the panel shows, and the state that windows are told. */
export class BrowserManager {
  readonly rules: LoadRules;
  readonly handOvers = new HandOvers();
  private readonly host: BrowserHost;
  private tabList: readonly BrowserTab[] = [];
  private active: BrowserTab | undefined;
  /** By window id. */
  private readonly bounds = new Map<number, BrowserBounds>();
  private showingWindow: DesktopWindow | undefined;
  private agent: BrowserAgentBadge | null = null;
  private readonly opening = lazy(() => this.openProfile());
  private profile: WebProfile | undefined;
  private pushTimer: NodeJS.Timeout | undefined;
  private badgeTimer: NodeJS.Timeout | undefined;

  constructor(host: BrowserHost) {
    this.host = host;
    this.rules = new LoadRules(host);
  }

  get tabs(): readonly BrowserTab[] {
    return this.tabList;
  }

  get activeTab(): BrowserTab | undefined {
    return this.active;
  }

  get state(): BrowserState {
    return {
      tabs: this.tabList.map((tab) => tab.info),
      activeId: this.active?.id ?? null,
      agent: this.agent,
      takeover: this.handOvers.shown,
    };
  }

  /** Without an id: the active tab. */
  findTab(id?: string): BrowserTab | undefined {
    return id ? this.tabList.find((tab) => tab.id === id) : this.active;
  }

  tab(id?: string): BrowserTab {
    const tab = this.findTab(id);
    if (!tab) throw new Error(translate(id ? "core.browser.tabNotFound" : "core.browser.noOpenTabs"));
    return tab;
  }

  /** The new tab is blank and active. */
  async newTab(): Promise<BrowserTab> {
    return this.addTab((await this.opening.get()).openPage());
  }

  activate(id: string): void {
    this.active = this.tab(id);
    this.layout();
    this.changed();
  }

  closeTab(id: string): void {
    this.tabList.find((tab) => tab.id === id)?.page.close();
  }

  /** For the person. Resolves when the new page has begun. */
  async navigate(text: string, tabId?: string): Promise<void> {
    const address = normalizeAddress(text);
    if ("error" in address) throw new Error(address.error);
    const tab = this.tabList.length === 0 && !tabId ? await this.newTab() : this.tab(tabId);
    tab.release();
    await loadPage(tab, address.url);
  }

  /** For the person. */
  async command(name: BrowserCommand, tabId?: string): Promise<void> {
    const tab = this.tab(tabId);
    const { page } = tab;
    if (name === "stop") page.stop();
    else if (name === "devtools") await page.openDeveloperTools();
    else if (name === "external") {
      if (/^https?:/.test(page.address)) await this.host.openAddress(page.address);
    } else {
      tab.release();
      await (name === "reload" ? page.reload() : page.go(name === "back" ? -1 : 1));
    }
  }

  /** Where a window has room for the page; null while it shows none. */
  setBounds(windowId: number, bounds: BrowserBounds | null): void {
    if (bounds && bounds.width > minBoundsSide && bounds.height > minBoundsSide)
      this.bounds.set(windowId, bounds);
    else this.bounds.delete(windowId);
    // The page moves to the window in which the person works.
    const sender = this.host.windows().find(({ id }) => id === windowId);
    if (sender?.isFocused && this.bounds.has(windowId)) this.showingWindow = sender;
    this.layout();
  }

  /** Also to be called when the interface's zoom has changed. */
  layout(): void {
    const page = this.active?.page;
    const window = this.chooseWindow();
    this.showingWindow = window;
    const area = window && this.bounds.get(window.id);
    if (page && window && area) {
      const zoom = this.host.zoom();
      page.resize({ width: Math.round(area.width * zoom), height: Math.round(area.height * zoom) });
      this.profile?.show({ page, window, area, zoom });
      return;
    }
    this.profile?.show(undefined);
    if (page && (page.size.width < minHiddenSize.width || page.size.height < minHiddenSize.height)) {
      page.resize(defaultPageSize);
    }
  }

  async clearData(): Promise<void> {
    await (await this.opening.get()).clearData();
  }

  /** Called before an agent acts. A blocked site installs its worker again when the person next opens it. */
  async removeBlockedWorkers(): Promise<void> {
    if (this.host.blockedSites().length === 0) return;
    await this.profile?.removeServiceWorkers((scope) => this.rules.siteRefusal(scope) !== undefined);
  }

  markAgent(threadId: string, action: string): void {
    this.agent = { threadId, action, at: Date.now() };
    clearTimeout(this.badgeTimer);
    this.badgeTimer = setTimeout(() => {
      this.agent = null;
      this.changed();
    }, badgeMs).unref();
    this.changed();
  }

  beginHandOver(request: TakeoverRequest): void {
    this.handOvers.begin(request);
    this.changed();
  }

  endHandOver(threadId: string): void {
    this.handOvers.end(threadId);
    this.changed();
  }

  async dispose(): Promise<void> {
    await (await this.opening.peek())?.dispose();
    clearTimeout(this.badgeTimer);
    clearTimeout(this.pushTimer);
  }

  /** The page stays in its window for as long as that has room for it. */
  private chooseWindow(): DesktopWindow | undefined {
    const candidates = this.host.windows().filter(({ id }) => this.bounds.has(id));
    return candidates.find((window) => window === this.showingWindow) ?? candidates[0];
  }

  private readonly changed = (): void => {
    this.pushTimer ??= setTimeout(() => {
      this.pushTimer = undefined;
      this.host.emit(this.state);
    }, pushDelayMs).unref();
  };

  private addTab(page: WebPage, opener?: BrowserTab): BrowserTab {
    const tab = new BrowserTab(page, opener, this.changed);
    page.onEvent(({ kind }) => kind === "closed" && this.removeTab(tab));
    this.tabList = [...this.tabList, tab];
    this.activate(tab.id);
    return tab;
  }

  private removeTab(tab: BrowserTab): void {
    const index = this.tabList.indexOf(tab);
    // A pop-up that becomes a download closes at once.
    const opener = this.tabList.find(({ id }) => id === tab.openerId);
    for (const note of tab.takeNotes()) opener?.note(note);
    this.tabList = this.tabList.filter((other) => other !== tab);
    if (this.active === tab) this.active = this.tabList[index] ?? this.tabList.at(-1);
    this.layout();
    this.changed();
  }

  private async openProfile(): Promise<WebProfile> {
    const { host } = this;
    this.profile = await host.openProfile({
      partition: "orvane-browser",
      frameScript: typingRecorder,
      mayLoad: (load) => this.mayLoad(load),
      acceptPopUp: (popUp, opener, address) => this.acceptPopUp(popUp, opener, address),
      pickFiles: (isMultiple) => host.pickFiles(isMultiple),
      pickDownloadPath: (defaultPath) => {
        // The desktop's file dialog has no room for a message besides its title.
        const title = `${translate("core.browser.saveDownloadTitle")} – ${translate("core.browser.saveDownloadMessage")}`;
        return host.pickSavePath({ title, defaultPath });
      },
      onDownloadFailed: (name, reason) =>
        this.active?.setError(
          translate("core.browser.downloadFailed", {
            name,
            reason: reason === undefined ? translate("core.mcp.failures.lost") : describeDiskError(reason),
          }),
        ),
      dialogTexts: () => ({
        accept: translate("core.main.dialogs.ok"),
        cancel: translate("core.main.dialogs.cancel"),
        leaveQuestion: translate("core.browser.leavePage"),
      }),
    });
    return this.profile;
  }

  private async mayLoad(load: WebLoad): Promise<boolean> {
    const tab = this.tabList.find(({ page }) => page === load.page);
    if (!tab) return false;
    const refusal = await this.rules.loadRefusal(load, tab);
    if (refusal !== undefined) tab.setError(refusal);
    return refusal === undefined;
  }

  private async acceptPopUp(popUp: WebPage, openerPage: WebPage, address: string): Promise<boolean> {
    const opener = this.tabList.find(({ page }) => page === openerPage);
    if (!opener || "error" in normalizeAddress(address)) return false;
    const load = { address, kind: "page", cause: "page", from: openerPage.address } as const;
    const refusal = await this.rules.loadRefusal(load, opener);
    const isAccepted =
      refusal === undefined && this.tabList.length < maxTabsForPopUps && opener.takePopUpSlot();
    if (!isAccepted) opener.setError(refusal ?? translate("core.browser.tooManyPopups"));
    else if (!popUp.isClosed) this.addTab(popUp, opener);
    return isAccepted;
  }
}

/** Returns false when the load was aborted. A failure becomes the tab's error too. */
export async function loadPage(tab: BrowserTab, url: string): Promise<boolean> {
  tab.setError(undefined);
  try {
    return await tab.page.load(url);
  } catch (error) {
    if (tab.page.isClosed) throw new Error(translate("core.browser.tabClosed"));
    // A guard or the error page may have given a better reason.
    tab.setError(tab.error ?? errorMessage(error));
    throw new Error(translate("core.browser.openPageFailed", { error: tab.error ?? "" }));
  }
}
