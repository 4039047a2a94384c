import type { Protocol } from "devtools-protocol";
import { Emitter } from "../../../shared/emitter.ts";
import type { WebHost, WebLoad } from "../../web-pages.ts";
import type { DevToolsSession } from "../devtools-pipe.ts";
import type { ChromiumWebPage } from "./chromium-web-page.ts";
import type { PageClipboard } from "./page-clipboard.ts";
import { blankAddress, type PageTarget } from "./page-target.ts";

/** A frame's first request can arrive before the event that announces the frame. */
const unknownFrameMs = 5_000;

const idlePopUpMs = 10_000;

interface HeldPopUp {
  readonly opener: ChromiumWebPage;
  readonly openerAddress: string;
  decision?: Promise<boolean>;
}

/** Asks the host about every document and local file before the request leaves the browser. */
export class RequestGuard {
  private readonly session: DevToolsSession;
  private readonly host: WebHost;
  private readonly findPage: (frameId: string) => ChromiumWebPage | undefined;
  private readonly clipboard: PageClipboard;
  private readonly newFrames = new Emitter();
  /** Pop-ups that have not shown a document of their own yet. */
  private readonly popUps = new WeakMap<ChromiumWebPage, HeldPopUp>();
  /** For each page: the address that the host last allowed in each of its frames. */
  private readonly allowed = new WeakMap<ChromiumWebPage, Map<string, string>>();

  readonly frameAdded = this.newFrames.emit;

  constructor(
    session: DevToolsSession,
    host: WebHost,
    findPage: (frameId: string) => ChromiumWebPage | undefined,
    clipboard: PageClipboard,
  ) {
    this.session = session;
    this.host = host;
    this.findPage = findPage;
    this.clipboard = clipboard;
  }

  async start(): Promise<void> {
    this.session.on("Fetch.requestPaused", (paused) => void this.answer(paused));
    await this.session.send("Fetch.enable", {
      patterns: [{ urlPattern: "*", resourceType: "Document" }, { urlPattern: "file://*" }],
    });
  }

  /** The host is asked about a pop-up once its address is known: at its first request, unless it is blank. */
  hold(popUp: ChromiumWebPage, opener: ChromiumWebPage, isBlank: boolean): void {
    this.popUps.set(popUp, { opener, openerAddress: opener.address });
    if (isBlank) void this.admit(popUp, blankAddress);
    // One that never loads anything must not live on unseen.
    setTimeout(() => void this.admit(popUp, blankAddress), idlePopUpMs).unref();
    popUp.onEvent((event) => {
      // The browser itself has refused its address.
      if (event.kind === "load-failed") void this.admit(popUp, event.address);
    });
  }

  /** A document that a service worker provides makes no request, so it can only be checked afterwards. */
  follow(page: ChromiumWebPage, target: PageTarget): void {
    const allowed = new Map<string, string>();
    this.allowed.set(page, allowed);
    target.commits.subscribe(async (address, frameId) => {
      const wasAllowed = allowed.get(frameId) === address;
      allowed.delete(frameId);
      const isPage = frameId === target.id;
      const isChecked = wasAllowed || !/^https?:/.test(address);
      const isAllowed = isChecked
        ? await this.admit(page, address)
        : await this.ask(page, { address, kind: isPage ? "page" : "frame", cause: "page" });
      if (isPage && address !== blankAddress) this.popUps.delete(page);
      if (!isAllowed) target.session.post("Page.navigate", { url: blankAddress, frameId });
    });
  }

  private async answer(paused: Protocol.Fetch.RequestPausedEvent): Promise<void> {
    const { requestId } = paused;
    if (this.clipboard.answerRequest(paused)) return;
    if (await this.judge(paused)) this.session.post("Fetch.continueRequest", { requestId });
    // With this error reason the current document stays in place.
    else this.session.post("Fetch.failRequest", { requestId, errorReason: "Aborted" });
  }

  private async judge(paused: Protocol.Fetch.RequestPausedEvent): Promise<boolean> {
    const { request, frameId, resourceType, redirectedRequestId } = paused;
    const address = request.url;
    if (/^(devtools|chrome-extension):/.test(address)) return true;
    const page = this.findPage(frameId) ?? (await this.waitForFrame(frameId));
    if (!page) return false;
    const isPage = frameId === page.connection?.target.id;
    const kind = resourceType !== "Document" ? "resource" : isPage ? "page" : "frame";
    const isOwn = kind === "page" && page.ownAddress?.replace(/#.*/s, "") === address;
    if (kind === "page") page.ownAddress = undefined;
    const cause = redirectedRequestId ? "redirect" : isOwn ? "application" : "page";
    const isAllowed = await this.ask(page, { address, kind, cause });
    if (isAllowed && kind !== "resource") this.allowed.get(page)?.set(frameId, address);
    return isAllowed;
  }

  private async ask(page: ChromiumWebPage, load: Omit<WebLoad, "page" | "from">): Promise<boolean> {
    const from = this.popUps.get(page)?.openerAddress ?? page.address;
    if (!(await this.admit(page, load.kind === "page" ? load.address : blankAddress))) return false;
    return this.host.mayLoad({ ...load, page, from }).catch(refuseAfter);
  }

  /** Returns true for a page that is no held pop-up. */
  private async admit(page: ChromiumWebPage, address: string): Promise<boolean> {
    const held = this.popUps.get(page);
    if (!held) return true;
    if (page.isClosed) return false;
    held.decision ??= this.host.acceptPopUp(page, held.opener, address).catch(refuseAfter);
    if (await held.decision) return true;
    page.close();
    return false;
  }

  private waitForFrame(frameId: string): Promise<ChromiumWebPage | undefined> {
    return new Promise((resolve) => {
      const finish = () => {
        clearTimeout(timer);
        unsubscribe();
        resolve(this.findPage(frameId));
      };
      const timer = setTimeout(finish, unknownFrameMs).unref();
      const unsubscribe = this.newFrames.subscribe(() => this.findPage(frameId) && finish());
    });
  }
}

function refuseAfter(error: unknown): false {
  console.error("A web page's request could not be judged, and is refused.", error);
  return false;
}
