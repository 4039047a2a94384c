import { Emitter } from "../../../shared/emitter.ts";
import {
  defaultPageSize,
  type EmulatedDevice,
  type Modifier,
  type MouseButton,
  type PageDialog,
  type Point,
  type Screenshot,
  type Size,
  type WebPage,
  type WebPageEvent,
} from "../../web-pages.ts";
import { DevToolsError, type DevToolsSession, receivedAsBytes } from "../devtools-pipe.ts";
import { evaluateCode } from "./evaluate-code.ts";
import { findKeyStroke, keyEvent } from "./key-events.ts";
import { blankAddress, type PageTarget } from "./page-target.ts";
import { retryBetweenDocuments } from "./retry-between-documents.ts";
import type { WebBrowser } from "./web-browser.ts";

/** What a page needs of its profile. */
export interface PageOwner {
  /** Starts the browser if it does not run. */
  browser(): Promise<WebBrowser>;
  openDeveloperTools(page: ChromiumWebPage): Promise<void>;
  /** Called before the browser is told. */
  onClosing(): void;
}

/** A page's place in a running browser. */
export interface Connection {
  readonly browser: WebBrowser;
  readonly target: PageTarget;
}

/** The desired state of a web page. It outlives a browser crash: the next load starts a new browser. */
export class ChromiumWebPage implements WebPage {
  isClosed = false;
  size = defaultPageSize;
  device: EmulatedDevice | undefined;
  /** Undefined until the browser has opened the page. */
  connection: Connection | undefined;
  /** Lists and file dialogs open only for the person. */
  lastInput: { readonly by: "person" | "application"; readonly at: number } | undefined;
  /** The address that `load`, `reload` or `go` is about to request. */
  ownAddress: string | undefined;
  private readonly owner: PageOwner;
  private readonly events = new Emitter<[WebPageEvent]>();
  /** A screenshot changes the page's size for a moment, so no other change may come in between. */
  private captureCount = 0;
  private connecting: Promise<Connection> | undefined;

  readonly onEvent = this.events.subscribe;

  constructor(owner: PageOwner) {
    this.owner = owner;
  }

  get address(): string {
    return this.connection?.target.address ?? blankAddress;
  }

  get title(): string {
    return this.hasFailed ? "" : (this.connection?.target.title ?? "");
  }

  get isLoading(): boolean {
    return this.connection?.target.isLoading ?? false;
  }

  get hasFailed(): boolean {
    return this.connection?.target.failure !== undefined;
  }

  get dialog(): PageDialog | undefined {
    return this.connection?.target.dialog;
  }

  /** The size at which the page is laid out and captured. */
  get shownSize(): Size {
    return this.device ?? this.size;
  }

  /** Call it while the target is still paused, so that its first document has the right size. */
  attach(connection: Connection): void {
    const { target } = connection;
    this.connection = connection;
    target.events.subscribe((event) => {
      if (event.kind === "closed") this.close();
      else if (!this.isClosed) this.events.emit(event);
    });
    let wasCrashed = false;
    target.events.subscribe(() => {
      const isCrashed = target.failure === "crashed";
      if (wasCrashed && !isCrashed) this.applySize();
      wasCrashed = isCrashed;
    });
    // Otherwise a page behind its pop-up stops drawing.
    target.session.post("Emulation.setFocusEmulationEnabled", { enabled: true });
    this.applySize();
    if (this.device) this.applyDevice(connection).catch((error: unknown) => this.ignoreIfGone(error));
    target.frames.start();
    if (this.isClosed) this.closeTarget();
    else this.events.emit({ kind: "changed" });
  }

  /** Opens the page in the browser, unless it is open there. */
  async connect(): Promise<Connection> {
    if (this.isClosed) throw new DevToolsError("The page has closed.");
    if (!this.connecting && this.connection?.browser.isRunning) return this.connection;
    this.connecting ??= this.owner
      .browser()
      .then((browser) => browser.open(this))
      .finally(() => {
        this.connecting = undefined;
      });
    return this.connecting;
  }

  /** For a browser that could not start. */
  reportCrash(reason: string): void {
    this.events.emit({ kind: "crashed", reason });
  }

  async load(url: string): Promise<boolean> {
    const target = await this.prepareToLeave(url);
    const { errorText } = await target.session.send("Page.navigate", { url });
    if (!errorText) await target.navigationEnded();
    // Aborted: refused by a guard, replaced by another load, or turned into a download.
    if (errorText && errorText !== "net::ERR_ABORTED") {
      throw new Error(`${errorText.replace("net::", "")} (${url})`);
    }
    return !errorText;
  }

  async reload(): Promise<void> {
    if (!this.connection?.browser.isRunning) {
      await this.load(this.address);
      return;
    }
    const { session } = await this.prepareToLeave(this.address);
    await retryBetweenDocuments(() => session.send("Page.reload"));
  }

  historyAddress(step: -1 | 1): string | undefined {
    return this.connection?.browser.isRunning ? this.connection.target.historyEntry(step)?.url : undefined;
  }

  async go(step: -1 | 1): Promise<void> {
    const entry = this.connection?.target.historyEntry(step);
    if (!entry || !this.connection?.browser.isRunning) return;
    const { session } = await this.prepareToLeave(entry.url);
    await retryBetweenDocuments(() => session.send("Page.navigateToHistoryEntry", { entryId: entry.id }));
  }

  stop(): void {
    this.connection?.target.session.post("Page.stopLoading");
  }

  async interrupt(): Promise<void> {
    await this.connection?.target.interrupt();
  }

  async release(): Promise<void> {
    await this.connection?.target.release();
  }

  answerDialog(isAccepted: boolean, text?: string): void {
    this.connection?.target.answerDialog(isAccepted, text);
  }

  async run(script: string): Promise<unknown> {
    return (await this.working()).frames.run(script);
  }

  async runInEveryFrame(script: string): Promise<readonly unknown[]> {
    return (await this.working()).frames.runInAll(script);
  }

  async evaluate(code: string, maxLength: number): Promise<string | undefined> {
    this.noteInput("application");
    return evaluateCode((await this.working()).session, code, maxLength);
  }

  hover(point: Point): Promise<void> {
    return this.click(point, "left", 0);
  }

  click(point: Point, button: MouseButton, count: number): Promise<void> {
    return this.sendInput(async (session) => {
      // The protocol takes layout pixels, which differ on a phone page that is zoomed out to fit.
      const metrics = this.device && (await session.send("Page.getLayoutMetrics"));
      const scale = metrics?.cssVisualViewport.scale ?? 1;
      const at = { x: point.x / scale, y: point.y / scale };
      const presses = Array.from({ length: count }, (_, index) => [
        { type: "mousePressed", button, clickCount: index + 1 } as const,
        { type: "mouseReleased", button, clickCount: index + 1 } as const,
      ]);
      const events = [{ type: "mouseMoved" } as const, ...presses.flat()];
      await Promise.all(events.map((event) => session.send("Input.dispatchMouseEvent", { ...event, ...at })));
    });
  }

  insertText(text: string): Promise<void> {
    return this.sendInput((session) => session.send("Input.insertText", { text }));
  }

  async press(key: string, modifiers: readonly Modifier[]): Promise<void> {
    const stroke = findKeyStroke(key, modifiers);
    if (!stroke) throw new Error(`Unknown key "${key}".`);
    const events = [keyEvent("down", stroke), keyEvent("up", stroke)];
    await this.sendInput((session) =>
      Promise.all(events.map((event) => session.send("Input.dispatchKeyEvent", event))),
    );
  }

  async screenshot(maxWidth: number): Promise<Screenshot> {
    const { session } = await this.working();
    // Behind its pop-up a page may take seconds to draw.
    session.post("Page.bringToFront");
    const { width, height } = this.shownSize;
    const density = this.device ? 1 : (this.connection?.browser.display.scale ?? 1);
    const scale = Math.min(1, maxWidth / width) / density;
    // A clip is relative to the top of the document.
    const view = scale === 1 ? undefined : (await session.send("Page.getLayoutMetrics")).cssVisualViewport;
    const clip = view && {
      x: view.pageX,
      y: view.pageY,
      width: width / view.scale,
      height: height / view.scale,
      scale: scale * view.scale,
    };
    this.captureCount++;
    try {
      const { data } = await retryBetweenDocuments(() =>
        session.send("Page.captureScreenshot", {
          format: "png",
          optimizeForSpeed: true,
          clip,
        }),
      );
      const png = receivedAsBytes(data);
      return { png, width: png.readUInt32BE(16), height: png.readUInt32BE(20) };
    } finally {
      this.captureCount--;
      this.applySize();
    }
  }

  resize({ width, height }: Size): void {
    if (width === this.size.width && height === this.size.height) return;
    this.size = { width, height };
    this.applySize();
    this.events.emit({ kind: "changed" });
  }

  async emulate(device: EmulatedDevice | undefined): Promise<void> {
    const connection = await this.connect();
    this.device = device;
    this.applySize();
    this.events.emit({ kind: "changed" });
    await this.applyDevice(connection);
  }

  openDeveloperTools(): Promise<void> {
    return this.owner.openDeveloperTools(this);
  }

  close(): void {
    if (this.isClosed) return;
    this.isClosed = true;
    this.owner.onClosing();
    this.closeTarget();
    this.events.emit({ kind: "closed" });
    this.events.clear();
  }

  noteInput(by: "person" | "application"): void {
    this.lastInput = { by, at: performance.now() };
  }

  private closeTarget(): void {
    const { browser, target } = this.connection ?? {};
    if (target && !target.isClosed) browser?.session.post("Target.closeTarget", { targetId: target.id });
  }

  /** A page that is stuck in a script or a dialog would block the navigation. */
  private async prepareToLeave(address: string): Promise<PageTarget> {
    const { target } = await this.connect();
    if (target.address !== blankAddress) await target.release();
    this.ownAddress = address;
    return target;
  }

  /** A crashed page would never answer, and the browser's error page has a link that ignores a bad certificate. */
  private async working(): Promise<PageTarget> {
    if (this.hasFailed) throw new DevToolsError("The page is not loaded.");
    return (await this.connect()).target;
  }

  private async sendInput(send: (session: DevToolsSession) => Promise<unknown>): Promise<void> {
    const { session } = await this.working();
    this.noteInput("application");
    await send(session).catch((error: unknown) => this.ignoreIfGone(error));
  }

  /** A page may close itself in response to a click, before it has acknowledged the click. */
  private ignoreIfGone(error: unknown): void {
    if (!(error instanceof DevToolsError && this.isClosed)) throw error;
  }

  /** Also for when the browser has put the page back to the size of its own invisible window. */
  applySize(): void {
    // For a crashed page this command would crash all of Chromium 150.
    if (this.connection?.target.failure === "crashed" || this.captureCount > 0) return;
    const { device } = this;
    const { width, height } = this.shownSize;
    this.connection?.target.session.post("Emulation.setDeviceMetricsOverride", {
      width,
      height,
      deviceScaleFactor: device ? 1 : 0,
      mobile: device?.mobileUserAgent !== undefined,
      ...(device && { screenWidth: width, screenHeight: height }),
    });
  }

  private async applyDevice({ browser, target: { session } }: Connection): Promise<void> {
    const userAgent = this.device?.mobileUserAgent?.(browser.chromeVersion);
    const enabled = userAgent !== undefined;
    await Promise.all([
      session.send("Emulation.setTouchEmulationEnabled", { enabled, maxTouchPoints: enabled ? 5 : 1 }),
      // An empty string ends the override.
      session.send("Emulation.setUserAgentOverride", { userAgent: userAgent ?? "" }),
    ]);
  }
}
