import { join } from "node:path";
import type { Protocol } from "devtools-protocol";
import type { WebHost } from "../../web-pages.ts";
import type { BrowserOptions } from "../browser-flags.ts";
import { BrowserProcess } from "../browser-process.ts";
import { DevToolsError, type DevToolsSession, ignoreRefusal } from "../devtools-pipe.ts";
import type { ChromiumWebPage, Connection } from "./chromium-web-page.ts";
import { Downloads } from "./downloads.ts";
import { PageClipboard } from "./page-clipboard.ts";
import { blankAddress, PageTarget } from "./page-target.ts";
import { RequestGuard } from "./request-guard.ts";
import { removeServiceWorkers } from "./service-workers.ts";
import { type Display, desktopUserAgent, webFlags, writePreferences } from "./web-flags.ts";

export interface WebBrowserOptions extends BrowserOptions {
  readonly program: string;
  /** Such as "150.0.0.0". */
  readonly chromeVersion: string;
  readonly display: Display;
  readonly host: WebHost;
  createPage(): ChromiumWebPage;
}

/** The browser draws its developer tools only once they have said where they are; its own menus are invisible. */
const undockTools = `
  addEventListener("load", () => InspectorFrontendHost.setIsDocked(false, () => {}));
  addEventListener("pointerdown", () => DevToolsAPI.setUseSoftMenu(true), true);
`;

/** One run of the headless browser that holds the web pages. It has no DevTools port. */
export class WebBrowser {
  readonly session: DevToolsSession;
  readonly chromeVersion: string;
  readonly display: Display;
  readonly clipboard: PageClipboard;
  readonly downloads: Downloads;
  readonly processId: number;
  isRunning = true;
  /** Resolves when it has carried out its set-up. Rejects with the reason why it did not start. */
  readonly ready: Promise<void>;
  private readonly process: BrowserProcess;
  private readonly options: WebBrowserOptions;
  private readonly guard: RequestGuard;
  private readonly pages = new Map<PageTarget, ChromiumWebPage>();
  /** Targets that we have requested, each with the callback that receives its session. */
  private readonly requested = new Set<RequestedTarget>();
  /** For each inspected page: settles when its latest developer tools have closed. */
  private readonly toolsClosed = new WeakMap<PageTarget, Promise<unknown>>();

  /** Resolves before the browser is ready, so that the commands for its first page can follow its set-up at once. */
  static async start(options: WebBrowserOptions): Promise<WebBrowser> {
    const userAgent = desktopUserAgent(options.chromeVersion, process.platform);
    await writePreferences(options.profileFolder);
    const started = await BrowserProcess.start(options.program, options, (_, machine) =>
      webFlags(options, machine, userAgent, options.display),
    );
    return new WebBrowser(started, options);
  }

  private constructor(started: BrowserProcess, options: WebBrowserOptions) {
    const { host, profileFolder } = options;
    this.process = started;
    this.processId = started.processId;
    this.options = options;
    this.session = started.pipe.browser;
    this.chromeVersion = options.chromeVersion;
    this.display = options.display;
    this.clipboard = new PageClipboard(this.session, () => this.openHelper());
    this.downloads = new Downloads(this.session, join(profileFolder, "Pending downloads"), host);
    this.guard = new RequestGuard(this.session, host, (frameId) => this.findPage(frameId), this.clipboard);
    void started.pipe.closed.then(() => {
      this.isRunning = false;
      this.downloads.abandon();
      for (const target of this.pages.keys()) target.crash("browser-ended");
      this.pages.clear();
    });
    this.ready = this.prepare().catch(async (error: unknown) => {
      await this.dispose();
      ignoreRefusal(error);
      throw new DevToolsError(await started.describeEnd());
    });
  }

  async open(page: ChromiumWebPage): Promise<Connection> {
    const connection = await this.createTarget((sessionId, targetId) =>
      this.attach(page, sessionId, targetId),
    );
    // In Chromium 150 a navigation that overtakes the page's set-up crashes its process.
    await connection.target.session.send("Runtime.evaluate", { expression: "0" });
    return connection;
  }

  /** Fills `tools` with the developer tools of a page, once its previous ones have closed. */
  async openDeveloperTools(target: PageTarget, tools: ChromiumWebPage): Promise<void> {
    const attachTools = async () => {
      const { targetId } = await this.session.send("Target.openDevTools", { targetId: target.id });
      const { sessionId } = await this.session.send("Target.attachToTarget", { targetId, flatten: true });
      return this.attach(tools, sessionId, targetId).target;
    };
    // Asked any earlier, Chromium 150 returns the tools that are closing.
    const attached = Promise.resolve(this.toolsClosed.get(target)).then(attachTools);
    const closed = attached.then((opened) => Promise.race([opened.closed, this.process.pipe.closed]));
    this.toolsClosed.set(target, Promise.allSettled([closed]));
    const { session } = await attached;
    await session.send("Page.addScriptToEvaluateOnNewDocument", { source: undockTools });
    const { url } = (await session.send("Target.getTargetInfo")).targetInfo;
    // Tools that can dock leave room for the page beside them. Here they have a whole window.
    await session.send("Page.navigate", { url: url.replace("&can_dock=true", "") });
  }

  /** Storage can be cleared only through a page's session. */
  async clearData(): Promise<void> {
    const session = await this.clipboard.session();
    await session.send("Storage.clearDataForOrigin", { origin: "*", storageTypes: "all" });
    await session.send("Network.clearBrowserCookies");
    await session.send("Network.clearBrowserCache");
  }

  async removeServiceWorkers(matches: (scope: string) => boolean): Promise<void> {
    await Promise.race([
      removeServiceWorkers(await this.clipboard.session(), matches),
      this.process.pipe.closed,
    ]);
  }

  dispose(): Promise<void> {
    this.isRunning = false;
    return this.process.dispose();
  }

  private async prepare(): Promise<void> {
    const { session } = this;
    session.on("Target.attachedToTarget", (event) => void this.onAttached(event));
    session.on("Browser.downloadWillBegin", ({ frameId, suggestedFilename: name }) => {
      this.findTarget(frameId)?.events.emit({ kind: "download-started", name });
    });
    await Promise.all([
      this.guard.start(),
      this.downloads.start(),
      // Granting some permissions refuses all the others.
      session.send("Browser.grantPermissions", { permissions: ["clipboardSanitizedWrite", "pointerLock"] }),
      session.send("Target.setAutoAttach", {
        autoAttach: true,
        waitForDebuggerOnStart: true,
        flatten: true,
        filter: [{ type: "page" }, { exclude: true }],
      }),
    ]);
  }

  private openHelper(): Promise<DevToolsSession> {
    return this.createTarget((sessionId) => this.process.pipe.session(sessionId));
  }

  /** Opens a blank page, which is paused until `take` has set it up. */
  private async createTarget<Result>(take: (sessionId: string, targetId: string) => Result): Promise<Result> {
    const created = this.session.send("Target.createTarget", { url: blankAddress, newWindow: true });
    const claimed = this.claim(created, take).catch(async (error: unknown) => {
      // Why the browser did not start says more than that this command failed.
      await this.ready;
      throw error;
    });
    return (await Promise.all([claimed, this.ready]))[0];
  }

  /** A target is attached before the command that creates it returns its id. */
  private claim<Result>(
    created: Promise<{ readonly targetId: string }>,
    take: (sessionId: string, targetId: string) => Result,
  ): Promise<Result> {
    return new Promise((resolve, reject) => {
      const request: RequestedTarget = {
        id: created.then(
          ({ targetId }) => targetId,
          (error: unknown) => {
            this.requested.delete(request);
            reject(error);
            return undefined;
          },
        ),
        take: (sessionId, targetId) => resolve(take(sessionId, targetId)),
      };
      this.requested.add(request);
    });
  }

  private async onAttached({ sessionId, targetInfo }: Protocol.Target.AttachedToTargetEvent): Promise<void> {
    const { targetId, openerId, url } = targetInfo;
    for (const request of openerId === undefined ? [...this.requested] : []) {
      if ((await request.id) !== targetId) continue;
      this.requested.delete(request);
      return request.take(sessionId, targetId);
    }
    if (url.startsWith("devtools:") || targetInfo.type !== "page") {
      return this.process.pipe.session(sessionId).post("Runtime.runIfWaitingForDebugger");
    }
    // A middle click names no opener.
    const opener = this.findPage(openerId ?? "") ?? this.lastUsedPage();
    if (!opener) return this.session.post("Target.closeTarget", { targetId });
    const popUp = this.options.createPage();
    popUp.resize(opener.size);
    this.attach(popUp, sessionId, targetId);
    this.guard.hold(popUp, opener, url === blankAddress);
  }

  private attach(page: ChromiumWebPage, sessionId: string, targetId: string): Connection {
    const { host } = this.options;
    const target = new PageTarget({
      pipe: this.process.pipe,
      sessionId,
      targetId,
      frameScript: host.frameScript,
      onFrameAdded: this.guard.frameAdded,
    });
    this.pages.set(target, page);
    target.events.subscribe(({ kind }) => {
      if (kind === "closed") this.pages.delete(target);
    });
    target.fileChoosers.subscribe(({ session, backendNodeId, isMultiple }) => {
      if (page.lastInput?.by !== "person") {
        target.events.emit({ kind: "file-requested" });
        return;
      }
      host
        .pickFiles(isMultiple)
        .then((paths) => {
          if (paths.length > 0) session.post("DOM.setFileInputFiles", { backendNodeId, files: [...paths] });
        })
        .catch((error: unknown) => console.error("A file could not be chosen for a web page.", error));
    });
    this.guard.follow(page, target);
    const connection = { browser: this, target };
    page.attach(connection);
    return connection;
  }

  private findTarget(frameId: string): PageTarget | undefined {
    return [...this.pages.keys()].find((target) => target.frames.has(frameId));
  }

  private findPage(frameId: string): ChromiumWebPage | undefined {
    const target = this.findTarget(frameId);
    return target && this.pages.get(target);
  }

  private lastUsedPage(): ChromiumWebPage | undefined {
    const usedAt = (page: ChromiumWebPage) => page.lastInput?.at ?? 0;
    return [...this.pages.values()].sort((a, b) => usedAt(b) - usedAt(a))[0];
  }
}

interface RequestedTarget {
  readonly id: Promise<string | undefined>;
  take(sessionId: string, targetId: string): void;
}
