import { setTimeout as wait } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import { Emitter } from "../../../shared/emitter.ts";
import type { PageDialog, WebPageEvent } from "../../web-pages.ts";
import { type DevToolsPipe, type DevToolsSession, ignoreRefusal } from "../devtools-pipe.ts";
import { followConsole } from "./follow-console.ts";
import type { FrameSignal } from "./frame-program.ts";
import { PageFrames } from "./page-frames.ts";

export const blankAddress = "about:blank";

/** A page that does not evaluate a constant within this time counts as stuck in a script. */
const probeMs = 500;
/** A page that asks more often than this, each time at once, asks for ever. */
const maxDeclined = 2;
const nextQuestionMs = 200;

export interface PageTargetOptions {
  readonly pipe: DevToolsPipe;
  readonly sessionId: string;
  readonly targetId: string;
  readonly frameScript: string;
  onFrameAdded(): void;
}

export interface FileChooser {
  readonly session: DevToolsSession;
  readonly backendNodeId: number;
  readonly isMultiple: boolean;
}

/** One page in one run of the browser: what the browser reports about it. */
export class PageTarget {
  readonly id: string;
  readonly session: DevToolsSession;
  readonly frames: PageFrames;
  readonly events = new Emitter<[WebPageEvent]>();
  readonly signals = new Emitter<[signal: FrameSignal, frameId: string]>();
  readonly fileChoosers = new Emitter<[FileChooser]>();
  /** A frame has begun to show the document at this address. */
  readonly commits = new Emitter<[address: string, frameId: string]>();
  readonly closed = new Promise<void>((resolve) => {
    this.events.subscribe(({ kind }) => kind === "closed" && resolve());
  });

  address = blankAddress;
  title = "";
  isLoading = false;
  /** "unreachable": it shows the browser's error page. */
  failure: "unreachable" | "crashed" | undefined;
  dialog: PageDialog | undefined;
  isClosed = false;
  private history: Protocol.Page.GetNavigationHistoryResponse = { currentIndex: 0, entries: [] };
  /** A navigation has started but not committed yet. Until then the page runs none of our scripts. */
  private isNavigating = false;
  /** Identifies the document that was requested last. */
  private loaderId = "";
  /** While the page is being released: how often it has asked something, which nobody gets to see. */
  private declined: number | undefined;

  constructor({ pipe, sessionId, targetId, frameScript, onFrameAdded }: PageTargetOptions) {
    this.id = targetId;
    this.session = pipe.session(sessionId);
    this.frames = new PageFrames({
      pipe,
      session: this.session,
      targetId,
      frameScript,
      prepare: (session) => this.prepare(session),
      onFrameAdded,
      onSignal: (signal, frameId) => {
        if (signal.kind === "title") this.change({ title: signal.title });
        else this.signals.emit(signal, frameId);
      },
    });
    this.followNavigation();
    this.followLife();
  }

  historyEntry(step: number): Protocol.Page.NavigationEntry | undefined {
    return this.history.entries[this.history.currentIndex + step];
  }

  answerDialog(accept: boolean, promptText?: string): void {
    if (!this.dialog) return;
    this.session.post("Page.handleJavaScriptDialog", { accept, promptText });
    this.change({ dialog: undefined });
  }

  /** Resolves when no navigation is pending: its document has begun, or it has ended without one. */
  navigationEnded(): Promise<void> {
    return new Promise((resolve) => {
      const check = () => {
        if (this.isNavigating && !this.isClosed) return;
        unsubscribe();
        resolve();
      };
      const unsubscribe = this.events.subscribe(check);
      check();
    });
  }

  async interrupt(): Promise<void> {
    if (this.failure === "crashed" || this.dialog) return;
    if (this.isNavigating) this.session.post("Page.stopLoading");
    const probe = this.session.send("Runtime.evaluate", { expression: "0" }).catch(ignoreRefusal);
    const isStuck = await Promise.race([probe.then(() => false), wait(probeMs, true, { ref: false })]);
    if (isStuck) this.session.post("Runtime.terminateExecution");
  }

  /** Makes the page ready to be replaced, whatever it is doing. */
  async release(): Promise<void> {
    const wasAsking = this.dialog !== undefined;
    this.declined = 0;
    this.answerDialog(false);
    await this.interrupt();
    if (wasAsking) await wait(nextQuestionMs);
    const { declined } = this;
    this.declined = undefined;
    // A script that keeps asking can't be ended, and a dialog blocks the navigation. So its process ends.
    if (declined > maxDeclined) await this.endProcess();
  }

  private async endProcess(): Promise<void> {
    const crashed = new Promise((resolve) => this.session.on("Inspector.targetCrashed", resolve));
    this.session.post("Page.crash");
    await Promise.race([crashed, this.closed]);
  }

  private prepare(session: DevToolsSession): void {
    followConsole(session, (message) => {
      this.events.emit({ kind: "console", message });
    });
    session.on("Log.entryAdded", ({ entry }) => {
      const isRefusal = entry.text.startsWith("Not allowed to load local resource: file:");
      if (isRefusal) this.events.emit({ kind: "local-file-refused" });
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (!frame.unreachableUrl) this.commits.emit(frame.url, frame.id);
    });
    session.on("Page.fileChooserOpened", ({ backendNodeId, mode }) => {
      const isMultiple = mode === "selectMultiple";
      if (backendNodeId !== undefined) this.fileChoosers.emit({ session, backendNodeId, isMultiple });
    });
    // The dialog for passkeys would be invisible, and block all input to the page.
    session.post("WebAuthn.enable", { enableUI: false });
    session.post("Page.setInterceptFileChooserDialog", { enabled: true });
  }

  private followNavigation(): void {
    const { session, id } = this;
    session.on("Page.frameStartedNavigating", ({ frameId, navigationType, url, loaderId }) => {
      if (frameId !== id || /sameDocument/i.test(navigationType)) return;
      this.loaderId = loaderId;
      this.isNavigating = true;
      // The guard blanks a page that it could not stop in time; the reason for that must stay visible.
      if (url !== blankAddress) this.events.emit({ kind: "load-started" });
      this.change({ isLoading: true });
    });
    const endLoading = () => {
      this.isNavigating = false;
      this.change({ isLoading: false });
      void this.readHistory();
    };
    const loadingFrames = new Set<string>();
    session.on("Page.frameAttached", ({ frameId }) => loadingFrames.add(frameId));
    session.on("Page.frameDetached", ({ frameId }) => loadingFrames.delete(frameId));
    session.on("Page.frameStoppedLoading", ({ frameId }) => {
      loadingFrames.delete(frameId);
      if (frameId === id) endLoading();
    });
    // The other event waits for the first layout, which takes long in a long page.
    session.on("Page.lifecycleEvent", ({ loaderId, name }) => {
      const isLoaded = name === "load" && loaderId === this.loaderId && loadingFrames.size === 0;
      if (isLoaded && this.isLoading) endLoading();
    });
    session.on("Page.frameNavigated", ({ frame }) => {
      if (frame.id !== id) return;
      loadingFrames.clear();
      this.isNavigating = false;
      const address = frame.unreachableUrl ?? frame.url + (frame.urlFragment ?? "");
      this.change({ address, title: "", failure: frame.unreachableUrl ? "unreachable" : undefined });
      void this.readHistory();
    });
    session.on("Page.navigatedWithinDocument", ({ frameId, url }) => {
      if (frameId === id && !this.failure) this.change({ address: url });
      void this.readHistory();
    });
    session.on("Page.domContentEventFired", () => {
      if (this.failure === "unreachable") this.reportFailure().catch(ignoreRefusal);
      else this.frames.watchTitle().catch(ignoreRefusal);
    });
  }

  private followLife(): void {
    const { session } = this;
    session.on("Page.javascriptDialogOpening", ({ type, url, message, defaultPrompt = "" }) => {
      if (this.declined === undefined) {
        this.change({ dialog: { kind: type, address: url, message, defaultText: defaultPrompt } });
        return;
      }
      this.declined++;
      session.post("Page.handleJavaScriptDialog", { accept: false });
    });
    session.on("Page.javascriptDialogClosed", () => this.change({ dialog: undefined }));
    session.on("Inspector.targetCrashed", () => this.crash("crashed"));
    session.on("Target.detachedFromTarget", ({ sessionId }) => {
      // The same event reports the end of a frame's session.
      if (sessionId !== session.id) return;
      this.isClosed = true;
      this.events.emit({ kind: "closed" });
    });
  }

  crash(reason: string): void {
    this.isNavigating = false;
    this.change({ failure: "crashed", isLoading: false, dialog: undefined });
    this.events.emit({ kind: "crashed", reason });
  }

  /** Short of following all network traffic, only the error page itself tells why a load failed. */
  private async reportFailure(): Promise<void> {
    const { address } = this;
    const code = await this.frames.run(`document.querySelector(".error-code")?.textContent.trim() ?? ""`);
    if (this.failure !== "unreachable" || this.address !== address || this.isNavigating) return;
    const reason = String(code).replace("net::", "");
    const isFileRedirect = reason === "ERR_UNSAFE_REDIRECT";
    this.events.emit(
      isFileRedirect ? { kind: "local-file-refused" } : { kind: "load-failed", address, reason },
    );
  }

  private async readHistory(): Promise<void> {
    this.history =
      (await this.session.send("Page.getNavigationHistory").catch(ignoreRefusal)) ?? this.history;
    this.change({});
  }

  private change(
    fields: Partial<Pick<PageTarget, "address" | "title" | "isLoading" | "failure" | "dialog">>,
  ) {
    Object.assign(this, fields);
    this.events.emit({ kind: "changed" });
  }
}
