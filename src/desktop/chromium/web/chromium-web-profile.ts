/*
 * Keeps one browser process for a set of pages, starting it when a page first needs it and
 * stopping it some time after the last page has closed. Pages fetch the browser through a callback
 * that goes through the queue, so a start cannot overlap a stop or a clearing of data. Closing a
 * page calls back as well, which arms the idle timer. Session cookies are read before an idle
 * stop, held in memory and set again at the next start.
 */
import { rm } from "node:fs/promises";
import { join } from "node:path";
import type { Protocol } from "devtools-protocol";
import { errorMessage } from "../../../shared/errors.ts";
import { createQueue } from "../../../shared/queue.ts";
import { defaultPageSize, type WebHost, type WebPlacement, type WebProfile } from "../../web-pages.ts";
import type { ChromiumShell } from "../chromium-shell.ts";
import { ignoreRefusal } from "../devtools-pipe.ts";
import { ChromiumWebPage } from "./chromium-web-page.ts";
import { DeveloperTools } from "./view/developer-tools.ts";
import { type ViewServices, WebView } from "./view/web-view.ts";
import { WebBrowser } from "./web-browser.ts";
import type { Display } from "./web-flags.ts";

export interface WebProfileOptions {
  readonly program: string;
  readonly applicationName: string;
  readonly userData: string;
  readonly locale: string;
  readonly shell: WebShell;
  readonly host: WebHost;
  copyText(text: string): Promise<void>;
  /** How long the browser keeps running after its last page has closed. */
  readonly lingerMs?: number;
}

type WebShell = Pick<
  ChromiumShell,
  "windows" | "browserVersion" | "feeds" | "findWindow" | "createDialog" | "isMenuKey"
>;

/** Web pages in a second, headless Chromium, whose picture is drawn into a window of the first. */
export class ChromiumWebProfile implements WebProfile {
  private readonly options: WebProfileOptions;
  private readonly folder: string;
  private readonly pages = new Set<ChromiumWebPage>();
  private readonly services: ViewServices;
  private readonly developerTools: DeveloperTools;
  private view: WebView | undefined;
  private running: WebBrowser | undefined;
  /** Starting, stopping and clearing happen one after the other. */
  private readonly enqueue = createQueue();
  private idleTimer: NodeJS.Timeout | undefined;
  /** The browser drops these on exit, but a sign-in must last for as long as the application runs. */
  private sessionCookies: Protocol.Network.CookieParam[] = [];
  private isDisposed = false;

  constructor(options: WebProfileOptions) {
    const { shell, host, copyText } = options;
    this.options = options;
    this.folder = join(options.userData, "Partitions", host.partition);
    this.services = {
      feeds: shell.feeds,
      isMenuKey: (press) => shell.isMenuKey(press),
      dialogTexts: () => host.dialogTexts(),
      copyText,
    };
    // Pages made for the developer tools come from `createPage` too, so they count as open pages
    // and keep the browser running.
    this.developerTools = new DeveloperTools(shell, this.services, () => this.createPage());
  }

  /** Undefined while the browser does not run. */
  get processId(): number | undefined {
    return this.running?.isRunning ? this.running.processId : undefined;
  }

  openPage(): ChromiumWebPage {
    const page = this.createPage();
    // The page is returned before the browser has opened it, so a failed start can reach the
    // caller only as a "crashed" event.
    page.connect().catch((error: unknown) => page.reportCrash(errorMessage(error)));
    return page;
  }

  show(placement: WebPlacement | undefined): void {
    const window = this.options.shell.findWindow(placement?.window);
    // Looking the page up in the set means that a closed page is not found, and the view is then
    // emptied instead.
    const page = [...this.pages].find((candidate) => candidate === placement?.page);
    if (!placement || !page || !window?.page) {
      this.view?.show(undefined);
      return;
    }
    // A view belongs to the page of one window. When the placement names another window, the old
    // view is disposed of and a new one is made there.
    if (!this.view?.isIn(window.page)) {
      this.view?.dispose();
      this.view = new WebView(window.page, this.services);
    }
    this.view.show({ page, area: placement.area, zoom: placement.zoom });
  }

  clearData(): Promise<void> {
    return this.enqueue(async () => {
      // With pages open or a download under way the browser must stay, so it clears its own data.
      // Otherwise it is stopped first, because it uses the folder that is then deleted.
      if (this.running?.isRunning && !this.isIdle) await this.running.clearData();
      else {
        await this.stop();
        await rm(this.folder, { recursive: true, force: true, maxRetries: 3 });
      }
      // Cookies kept from an earlier stop would otherwise come back at the next start.
      this.sessionCookies = [];
    });
  }

  removeServiceWorkers(matches: (scope: string) => boolean): Promise<void> {
    return this.enqueue(async () => (await this.start()).removeServiceWorkers(matches));
  }

  dispose(): Promise<void> {
    // Set before the pages close: each closing calls `stopWhenIdle`, which would otherwise arm a
    // new timer. A start that is still queued now throws, and one that is under way finishes
    // before the queued stop.
    this.isDisposed = true;
    clearTimeout(this.idleTimer);
    this.view?.dispose();
    for (const page of this.pages) page.close();
    return this.enqueue(() => this.stop());
  }

  private get isIdle(): boolean {
    return this.pages.size === 0 && !this.running?.downloads.isBusy;
  }

  private createPage(): ChromiumWebPage {
    const page = new ChromiumWebPage({
      // `start` does not enqueue itself, because `removeServiceWorkers` calls it from inside the
      // queue and would then wait for itself.
      browser: () => this.enqueue(() => this.start()),
      openDeveloperTools: (inspected) => this.developerTools.open(inspected),
      onClosing: () => {
        this.pages.delete(page);
        this.stopWhenIdle();
      },
    });
    this.pages.add(page);
    return page;
  }

  private async start(): Promise<WebBrowser> {
    if (this.isDisposed) throw new Error("The application is ending.");
    if (this.running?.isRunning) return this.running;
    const { program, applicationName, locale, shell, host } = this.options;
    this.running = await WebBrowser.start({
      program,
      applicationName,
      locale,
      host,
      profileFolder: this.folder,
      chromeVersion: `${/\d+/.exec(shell.browserVersion)?.[0]}.0.0.0`,
      display: await readDisplay(shell),
      createPage: () => this.createPage(),
    });
    const cookies = this.sessionCookies;
    if (cookies.length > 0) {
      await this.running.ready;
      await this.running.session.send("Storage.setCookies", { cookies });
    }
    this.sessionCookies = [];
    return this.running;
  }

  private async stop(): Promise<void> {
    await this.running?.dispose();
    this.running = undefined;
  }

  private stopWhenIdle(): void {
    // The wait counts from the latest closing. With the default of 10 seconds, pages that close at
    // 0 and 4 seconds lead to one check at 14 seconds.
    clearTimeout(this.idleTimer);
    if (this.pages.size > 0 || this.isDisposed) return;
    // The browser drops its session cookies when its last window closes. The hidden page keeps one open.
    if (this.running?.isRunning) this.running.clipboard.session().catch(ignoreRefusal);
    const stopIfIdle = async () => {
      if (!this.running?.isRunning) return;
      // A page may have opened since the timer was set, or a download may still run. For a
      // download this waits another full period; for a page it sets no timer, as closing that page
      // will.
      if (!this.isIdle) return this.stopWhenIdle();
      const { cookies } = await this.running.session.send("Storage.getCookies");
      // Persistent cookies are in the profile folder already. Without `expires` the others are set
      // as session cookies again.
      this.sessionCookies = cookies.filter(({ session }) => session).map(({ expires, ...cookie }) => cookie);
      await this.stop();
    };
    const { lingerMs = 10_000 } = this.options;
    // `unref` lets the process exit without waiting for this timer.
    this.idleTimer = setTimeout(() => this.enqueue(stopIfIdle).catch(ignoreRefusal), lingerMs).unref();
  }
}

/**
 * Measures the screen through the first window of the shell. Without a window or a page in it, the
 * default page size at scale 1 serves instead.
 */
async function readDisplay(shell: WebShell): Promise<Display> {
  const [window] = shell.windows;
  const expression = "({ width: screen.width, height: screen.height, scale: devicePixelRatio })";
  const answer = await window?.page?.session
    .send("Runtime.evaluate", { expression, returnByValue: true })
    .catch(ignoreRefusal);
  return answer?.result.value ?? { ...defaultPageSize, scale: 1 };
}
