import { randomBytes } from "node:crypto";
import { setTimeout } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { errorMessage } from "../../shared/errors.ts";
import type { KeyPress } from "../../shared/settings/accelerators.ts";
import type { PageHost } from "../desktop.ts";
import { toAppAddress, toWebAddress } from "./app-address.ts";
import { type DevToolsSession, ignoreRefusal } from "./devtools-pipe.ts";
import { HangWatch, hangingMs } from "./hang-watch.ts";
import { unmarkValue } from "./message-format.ts";
import type { FromPage, Packed } from "./page-messages.ts";
import { pageScript } from "./page-program.ts";
import { PageStream, type ReplacingPush } from "./page-stream.ts";
import { PreparedMessage } from "./prepared-message.ts";
import { readPageMessage } from "./read-page-message.ts";

export type PageEvent =
  | "started-loading"
  | "document-ready"
  | "finished-loading"
  /** The first content is on the screen. */
  | "painted"
  | "listening"
  | "hanging"
  | "responding";

/** The page events that its window handles. */
export interface PageListener {
  /** The messages that a new document receives first. */
  firstMessages(): readonly PreparedMessage[];
  onEvent(event: PageEvent): void;
  onFocus(hasFocus: boolean): void;
  /** The window's size or state may have changed. */
  onChanged(): void;
  onKey(press: KeyPress): void;
  /** The menu action with this index was chosen. */
  onMenu(id: number): void;
  onNewWindow(address: string): void;
  pickFiles(isMultiple: boolean): Promise<readonly string[]>;
  /** The page has missed a message; only a reload brings it back in sync. */
  onOutOfStep(): void;
  /** The window was to close, but its page holds unsaved work. */
  onCloseRefused(): void;
  onCrashed(): void;
  onClosed(): void;
}

export interface PageConnectionOptions {
  readonly session: DevToolsSession;
  /** For commands that a page's own session may not send. */
  readonly browser: DevToolsSession;
  /** The page's target, which is also the name of its main frame. */
  readonly targetId: string;
  readonly address: string;
  readonly icon: string;
  readonly host: PageHost;
  readonly files: Map<string, readonly PreparedMessage[]>;
  call(channel: string, args: readonly unknown[], sender: Sender): Promise<unknown>;
  receive(channel: string, args: readonly unknown[], sender: Sender): void;
}

/** The caller, as reported by the browser. */
export interface Sender {
  readonly isMainFrame: boolean;
  readonly frameAddress: string;
}

/**
 * A code editor has its own undo history and selection. It receives these commands as presses of the named
 * key.
 */
const editingKeys: Partial<Record<string, string>> = { undo: "Undo", redo: "Redo", selectAll: "Select" };

/** Pages load large messages from here. */
export const messageFolder = "/.messages/";

/**
 * One page for its whole lifetime. A reload replaces its document; each document gets the bridge before its
 * own scripts run, and no message that was meant for the previous one.
 */
export class PageConnection {
  readonly session: DevToolsSession;
  readonly targetId: string;
  private readonly options: PageConnectionOptions;
  private readonly listener: PageListener;
  private readonly home: string;
  private readonly origin: string;
  private readonly stream: PageStream;
  private readonly hangs: HangWatch;
  private readonly contexts = new Map<number, Protocol.Runtime.ExecutionContextDescription>();
  /** The last reported address of each frame. */
  private readonly addresses = new Map<string, string>();
  private readonly binding = uniqueName();
  private readonly receiver = uniqueName();
  /** The document is unloaded even if it objects. */
  private mustLeave = false;

  constructor(options: PageConnectionOptions, listener: PageListener) {
    this.options = options;
    this.listener = listener;
    this.session = options.session;
    this.targetId = options.targetId;
    this.home = new URL(toWebAddress(options.address)).href;
    this.origin = new URL(this.home).origin;
    this.stream = new PageStream({
      session: this.session,
      receiver: this.receiver,
      files: options.files,
      fileFolder: messageFolder,
      onMissed: () => listener.onOutOfStep(),
    });
    this.hangs = new HangWatch({
      ask: async () => {
        const answer = await this.session.send("Runtime.evaluate", { expression: "0" }).catch(ignoreRefusal);
        return answer !== undefined;
      },
      onChange: (isHanging) => listener.onEvent(isHanging ? "hanging" : "responding"),
    });
    this.listen();
  }

  /** Resumes the page, which is paused so that its first document gets the bridge too. */
  start(): void {
    const settings = {
      binding: this.binding,
      receiver: this.receiver,
      origin: this.origin,
      isMac: process.platform === "darwin",
      icon: this.options.icon,
    };
    this.session.post("Page.enable");
    this.session.post("Page.setLifecycleEventsEnabled", { enabled: true });
    // Use our file dialog instead of the browser's.
    this.session.post("Page.setInterceptFileChooserDialog", { enabled: true });
    this.session.post("Runtime.enable");
    // Otherwise the browser collects source positions for all scripts, which doubles their start-up time.
    this.session.post("Runtime.setMaxCallStackSizeToCapture", { size: 0 });
    this.session.post("Runtime.addBinding", { name: this.binding });
    this.session.post("Page.addScriptToEvaluateOnNewDocument", {
      source: pageScript(settings, this.options.host.bridgeScript),
    });
    this.session.post("Runtime.runIfWaitingForDebugger");
  }

  /** Whether the window may navigate to an address: only to its current one or its initial one. */
  mayLoad(url: string): boolean {
    return [this.addresses.get(this.targetId), this.home].includes(url);
  }

  get isBehind(): boolean {
    return this.stream.isBehind;
  }

  post(message: PreparedMessage | ReplacingPush): void {
    this.stream.add(message);
    this.hangs.notice();
  }

  /**
   * Whether the page would refuse to unload. It is asked as before an unload, and may save by itself meanwhile. A
   * crashed or hanging page has nothing that could be saved.
   */
  async holdsUnsavedWork(): Promise<boolean> {
    const expression = `!dispatchEvent(new Event("beforeunload", { cancelable: true }))`;
    const answer = await Promise.race([
      this.session.send("Runtime.evaluate", { expression }).catch(ignoreRefusal),
      setTimeout(hangingMs, undefined, { ref: false }),
    ]);
    return answer?.result.value === true;
  }

  /** Does not ask the page. */
  reload(): void {
    this.mustLeave = true;
    this.session.post("Page.reload");
  }

  /** Asks the page first. */
  close(): void {
    this.session.post("Page.close");
  }

  destroy(): void {
    this.mustLeave = true;
    this.close();
  }

  setInputIgnored(ignore: boolean): void {
    this.session.post("Input.setIgnoreInputEvents", { ignore });
  }

  openDeveloperTools(): void {
    this.options.browser.post("Target.openDevTools", { targetId: this.targetId });
  }

  /** Runs an editing command in the focused text field. */
  edit(command: "undo" | "redo" | "cut" | "copy" | "paste" | "selectAll"): void {
    const key = editingKeys[command];
    this.session.post("Input.dispatchKeyEvent", { type: "rawKeyDown", key, commands: [command] });
    this.session.post("Input.dispatchKeyEvent", { type: "keyUp", key });
  }

  /**
   * Some keys start an input method composition before the page sees them: with Ctrl+Shift+U, GTK 3 waits for a
   * character code.
   */
  cancelInput(): void {
    this.session.post("Input.imeSetComposition", { text: "", selectionStart: 0, selectionEnd: 0 });
  }

  setZoom(factor: number): void {
    // With size 0 the page keeps following its window's size.
    const metrics = { width: 0, height: 0, deviceScaleFactor: 0, mobile: false, scale: factor };
    this.session.post("Emulation.setDeviceMetricsOverride", metrics);
  }

  /** Sets `prefers-color-scheme`, and the background that shows wherever the page has not painted. */
  setColours(scheme: "light" | "dark", background: string): void {
    const features = [{ name: "prefers-color-scheme", value: scheme }];
    this.session.post("Emulation.setEmulatedMedia", { features });
    const [r = 0, g = 0, b = 0] = Buffer.from(background.replace("#", ""), "hex");
    this.session.post("Emulation.setDefaultBackgroundColorOverride", { color: { r, g, b, a: 1 } });
  }

  private listen(): void {
    const { session, listener, targetId } = this;
    session.on("Runtime.executionContextCreated", ({ context }) => {
      this.contexts.set(context.id, context);
      if (!this.isMainContext(context)) return;
      this.mustLeave = false;
      this.stream.open(context.uniqueId);
      for (const message of listener.firstMessages()) this.stream.add(message);
    });
    session.on("Runtime.executionContextDestroyed", ({ executionContextId }) => {
      const context = this.contexts.get(executionContextId);
      this.contexts.delete(executionContextId);
      if (context && this.isMainContext(context)) this.stream.close();
    });
    session.on("Runtime.executionContextsCleared", () => {
      this.contexts.clear();
      this.stream.close();
    });
    session.on("Runtime.bindingCalled", ({ name, payload, executionContextId }) => {
      if (name === this.binding) this.handleMessage(payload, executionContextId);
    });
    // Otherwise the browser keeps logged objects alive for a debugger that never reads them.
    session.on("Runtime.consoleAPICalled", ({ args }) => {
      for (const { objectId } of args) if (objectId) session.post("Runtime.releaseObject", { objectId });
    });

    session.on("Runtime.exceptionThrown", ({ exceptionDetails: { exception, text } }) => {
      console.error(`Unexpected error in a page: ${exception?.description ?? exception?.value ?? text}`);
      if (exception?.objectId) session.post("Runtime.releaseObject", { objectId: exception.objectId });
    });

    session.on("Page.frameNavigated", ({ frame }) => {
      this.addresses.set(frame.id, frame.url);
      if (frame.id === targetId) this.returnHome(frame.url);
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => this.addresses.set(frameId, url));
    session.on("Page.frameDetached", ({ frameId }) => this.addresses.delete(frameId));
    session.on("Page.frameStartedLoading", ({ frameId }) => {
      if (frameId === targetId) listener.onEvent("started-loading");
    });
    session.on("Page.domContentEventFired", () => listener.onEvent("document-ready"));
    session.on("Page.loadEventFired", () => listener.onEvent("finished-loading"));
    session.on("Page.lifecycleEvent", ({ frameId, name }) => {
      if (frameId === targetId && name === "firstContentfulPaint") listener.onEvent("painted");
    });
    session.on("Page.frameResized", () => listener.onChanged());
    session.on("Page.fileChooserOpened", async ({ mode, backendNodeId }) => {
      const files = await listener.pickFiles(mode === "selectMultiple");
      if (files.length > 0) session.post("DOM.setFileInputFiles", { files: [...files], backendNodeId });
    });
    session.on("Page.windowOpen", ({ url }) => listener.onNewWindow(url));
    session.on("Page.javascriptDialogOpening", ({ type }) => {
      // The page has its own dialogs. If it objects to being closed, it stays open.
      session.post("Page.handleJavaScriptDialog", { accept: type === "alert" || this.mustLeave });
      if (type === "beforeunload" && !this.mustLeave) listener.onCloseRefused();
    });
    session.on("Inspector.targetCrashed", () => listener.onCrashed());
    session.on("Target.detachedFromTarget", () => {
      this.stream.close();
      listener.onClosed();
    });
  }

  private isMainContext({ auxData }: Protocol.Runtime.ExecutionContextDescription): boolean {
    return auxData.isDefault && auxData.frameId === this.targetId;
  }

  /** Navigations that make no request, such as to "about:blank", can't be blocked beforehand. */
  private returnHome(url: string): void {
    const isOurs = url.startsWith(`${this.origin}/`);
    // Before its first request a page is empty, and after a failed one it shows the browser's own page.
    if (isOurs || url === "" || url.startsWith("chrome-error:")) return;
    this.session.post("Page.navigate", { url: this.home });
  }

  private handleMessage(payload: string, executionContextId: number): void {
    const context = this.contexts.get(executionContextId);
    const message = readPageMessage(payload);
    if (!context || !message) return;
    const isMainFrame = this.isMainContext(context);
    const address = this.addresses.get(context.auxData.frameId) ?? "";
    const sender = { isMainFrame, frameAddress: toAppAddress(address) };
    if (message.kind === "request") this.answer(message, sender, context.uniqueId);
    else if (message.kind === "message") {
      this.options.receive(message.channel, readArguments(message.args), sender);
    } else if (isMainFrame) this.handleOwnScriptMessage(message, context.uniqueId);
  }

  private handleOwnScriptMessage(message: FromPage, contextId: string): void {
    const { listener } = this;
    if (message.kind === "listening") listener.onEvent("listening");
    else if (message.kind === "focus") listener.onFocus(message.hasFocus);
    else if (message.kind === "changed") listener.onChanged();
    else if (message.kind === "key") listener.onKey(message.press);
    else if (message.kind === "menu") listener.onMenu(message.id);
    else if (message.kind === "link") listener.onNewWindow(message.address);
    else if (message.kind === "path")
      void this.settle(message.id, this.findPath(message.id, contextId), contextId);
  }

  private answer(request: FromPage & { kind: "request" }, sender: Sender, contextId: string): void {
    const answer = this.options.call(request.channel, readArguments(request.args), sender);
    void this.settle(request.id, answer, contextId);
  }

  /** Only the calling document gets the reply. */
  private async settle(id: number, answer: Promise<unknown>, contextId: string): Promise<void> {
    let message: PreparedMessage;
    try {
      message = new PreparedMessage({ kind: "answer", id, value: await answer });
    } catch (error) {
      const text = errorMessage(error);
      message = new PreparedMessage({ kind: "failure", id, message: text });
    }
    if (!this.stream.isOpenFor(contextId)) return;
    this.stream.add(message);
    this.hangs.notice();
  }

  private async findPath(id: number, uniqueContextId: string): Promise<string> {
    const expression = `window[${JSON.stringify(this.receiver)}].takeFile(${id})`;
    const { result } = await this.session.send("Runtime.evaluate", { expression, uniqueContextId });
    if (result.objectId === undefined) return "";
    const { path } = await this.session.send("DOM.getFileInfo", { objectId: result.objectId });
    this.session.post("Runtime.releaseObject", { objectId: result.objectId });
    return path;
  }
}

const uniqueName = () => `shell-${randomBytes(12).toString("hex")}`;

const readArguments = ({ value, isMarked }: Packed): readonly unknown[] =>
  (isMarked ? unmarkValue(value, (text) => Buffer.from(text, "base64")) : value) as readonly unknown[];
