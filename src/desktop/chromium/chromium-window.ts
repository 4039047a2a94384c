import { Emitter, type Unsubscribe } from "../../shared/emitter.ts";
import type { KeyPress } from "../../shared/settings/accelerators.ts";
import type { DesktopWindow, LeaveAction, PageHost, WindowEvent, WindowOptions } from "../desktop.ts";
import { ignoreRefusal } from "./devtools-pipe.ts";
import type { PageConnection, PageEvent, PageListener } from "./page-connection.ts";
import type { ReplacingPush } from "./page-stream.ts";
import { PreparedMessage } from "./prepared-message.ts";
import type { WindowFrame } from "./window-frame.ts";

/** What a window needs from the shell. */
export interface WindowOwner {
  colourScheme(): "light" | "dark";
  /** The message that describes the menu to a page. */
  menu(): PreparedMessage;
  onKey(press: KeyPress): void;
  onMenu(id: number): void;
  onNewWindow(address: string): void;
  pickFiles(isMultiple: boolean): Promise<readonly string[]>;
  onPageGone(reason: string): void;
  onClosed(): void;
}

/** A window's page and frame in the running browser. */
export interface Surface {
  readonly page: PageConnection;
  readonly frame: WindowFrame;
}

/** A page that crashes again within this time is not reloaded, to avoid a crash loop. */
const crashPauseMs = 10_000;
const stateRereadsMs = [200, 2_000];

/**
 * The desired state of a window. Requests are recorded and applied once the browser has opened the window,
 * and again after a browser restart.
 */
export class ChromiumWindow implements DesktopWindow, PageListener {
  readonly id: number;
  readonly host: PageHost;
  readonly options: WindowOptions;
  private readonly owner: WindowOwner;
  private readonly listeners = new Map<WindowEvent, Emitter>();
  private surface: Surface | undefined;
  private position: readonly [left: number, top: number] | undefined;
  private title: string;
  private background: string;
  private zoom = 1;
  private wantsFocus = false;
  private wantsFullScreen = false;
  private hasPainted = false;
  /** The focus state as the page reports it, even while the window is hidden. */
  private pageHasFocus = false;
  private blockers = 0;
  private stateTimers: readonly NodeJS.Timeout[] = [];
  private lastCrashAt = Number.NEGATIVE_INFINITY;

  isOpen = true;
  isVisible = false;
  isFocused = false;
  isMinimised = false;
  isFullScreen = false;
  isListening = false;
  size: { readonly width: number; readonly height: number };
  private isAskingToLeave = false;

  constructor(id: number, options: WindowOptions, host: PageHost, owner: WindowOwner) {
    this.id = id;
    this.options = options;
    this.host = host;
    this.owner = owner;
    this.title = options.title;
    this.background = options.background;
    this.size = { width: options.width, height: options.height };
  }

  /** Call it while the page is still paused, so that colours and zoom apply before the first paint. */
  open(surface: Surface): void {
    this.surface = surface;
    const { frame, page } = surface;
    this.applyColours();
    if (this.zoom !== 1) this.applyZoom();
    if (this.blockers > 0) this.applyBlocking();
    if (this.position) frame.moveTo(...this.position);
    if (this.wantsFullScreen) frame.setState("fullscreen");
    if (this.isVisible) frame.show();
    if (this.wantsFocus) void this.activate(frame);
    page.start();
    this.emit("started-loading");
  }

  /** The browser has exited. The window waits to be reopened in the next one. */
  lose(): void {
    this.surface = undefined;
    this.wantsFocus = this.isFocused;
    this.wantsFullScreen = this.isFullScreen;
    this.isFocused = false;
    this.isListening = false;
  }

  show(): void {
    if (!this.isOpen || this.isVisible) return;
    this.isVisible = true;
    this.surface?.frame.show();
    this.emit("shown");
  }

  hide(): void {
    if (this.markHidden()) this.surface?.frame.hide();
  }

  /** Hides the window temporarily. Unlike after `hide`, it comes back in its previous state. */
  putAway(): void {
    if (this.markHidden()) this.surface?.frame.putAway();
  }

  async hasKeyboard(): Promise<boolean> {
    return (await this.surface?.frame.hasKeyboard()) ?? this.isFocused;
  }

  focus(): void {
    this.show();
    this.wantsFocus = true;
    if (this.surface) void this.activate(this.surface.frame);
  }

  minimise(): void {
    if (this.options.isMinimisable !== false) this.surface?.frame.setState("minimized");
  }

  restore(): void {
    if (this.isMinimised) this.surface?.frame.setState("normal");
  }

  reload(): void {
    this.surface?.page.reload();
  }

  /** Asks the person first when the page holds unsaved work. */
  async requestReload(): Promise<void> {
    if (await this.mayLeave("reload")) this.reload();
  }

  /** Lets the page save what it can without the person, before it ends whatever it holds. */
  async letPageSave(): Promise<void> {
    await this.surface?.page.holdsUnsavedWork();
  }

  async mayLeave(action: LeaveAction): Promise<boolean> {
    return !(await this.surface?.page.holdsUnsavedWork()) || this.confirmLeave(action);
  }

  /** A further attempt while the question is open is refused. */
  private async confirmLeave(action: LeaveAction): Promise<boolean> {
    if (this.isAskingToLeave) return false;
    this.isAskingToLeave = true;
    try {
      return (await this.host.confirmLeave?.(this, action)) ?? false;
    } finally {
      this.isAskingToLeave = false;
    }
  }

  close(): void {
    if (this.surface) this.surface.page.close();
    else this.onClosed();
  }

  destroy(): void {
    this.surface?.page.destroy();
    this.onClosed();
  }

  moveTo(left: number, top: number): void {
    this.position = [left, top];
    this.surface?.frame.moveTo(left, top);
  }

  /** For dialogs, whose size depends on their content. */
  resize(width: number, height: number): void {
    this.surface?.frame.resize({ width, height });
  }

  setTitle(title: string): void {
    this.title = title;
    this.surface?.page.post(new PreparedMessage({ kind: "title", title }));
  }

  setBackground(colour: string): void {
    this.background = colour;
    this.applyColours();
  }

  setZoom(factor: number): void {
    this.zoom = factor;
    this.applyZoom();
  }

  setFullScreen(isFull: boolean): void {
    if (this.options.canBeFullScreen === false) return;
    this.wantsFullScreen = isFull;
    this.surface?.frame.setState(isFull ? "fullscreen" : "normal");
  }

  on(event: WindowEvent, listener: () => void): Unsubscribe {
    // Subscriptions are independent, even when they share a listener function.
    const emitter = this.listeners.get(event) ?? new Emitter();
    this.listeners.set(event, emitter);
    return emitter.subscribe(listener);
  }

  /** A message for the page's subscribers; it is dropped until the page has any. */
  push(message: PreparedMessage | ReplacingPush): void {
    if (this.isListening) this.surface?.page.post(message);
  }

  get isBehind(): boolean {
    return this.surface?.page.isBehind ?? false;
  }

  /** The page itself, for menu actions. */
  get page(): PageConnection | undefined {
    return this.surface?.page;
  }

  /** The frame that this window's dialogs are placed over. */
  get frame(): WindowFrame | undefined {
    return this.isVisible ? this.surface?.frame : undefined;
  }

  /** While a dialog is open, its window takes neither keys nor clicks. */
  block(): Unsubscribe {
    this.blockers++;
    this.applyBlocking();
    return () => {
      this.blockers--;
      this.applyBlocking();
    };
  }

  /** After a change of the menu. */
  refreshMenu(): void {
    this.surface?.page.post(this.owner.menu());
  }

  firstMessages(): readonly PreparedMessage[] {
    return [new PreparedMessage({ kind: "title", title: this.title }), this.owner.menu()];
  }

  onEvent(event: PageEvent): void {
    if (event === "painted") {
      if (!this.hasPainted) this.emit("ready-to-show");
      this.hasPainted = true;
      return;
    }
    if (event === "started-loading") this.isListening = false;
    if (event === "listening") this.isListening = true;
    this.emit(event);
  }

  onFocus(hasFocus: boolean): void {
    this.pageHasFocus = hasFocus;
    if (this.isFocused === hasFocus || !this.isVisible) return;
    this.isFocused = hasFocus;
    this.wantsFocus = hasFocus;
    if (hasFocus) this.emit("focused");
  }

  /** The page can report a change before the browser has recorded the window's new state, so it is read again. */
  onChanged(): void {
    void this.readState();
    for (const timer of this.stateTimers) clearTimeout(timer);
    this.stateTimers = stateRereadsMs.map((ms) => setTimeout(() => void this.readState(), ms).unref());
  }

  private async readState(): Promise<void> {
    const state = await this.surface?.frame.readState().catch(ignoreRefusal);
    if (!state || !this.isOpen) return;
    this.size = { width: state.width, height: state.height };
    const wasMinimised = this.isMinimised;
    this.isMinimised = state.state === "minimized";
    if (wasMinimised && !this.isMinimised) {
      this.surface?.frame.noticeKeyboard();
      // The person has restored it from the Dock or the task bar.
      if (this.surface?.frame.isHiddenByMinimising) this.focus();
    }
    const isFullScreen = state.state === "fullscreen";
    if (isFullScreen === this.isFullScreen) return;
    this.isFullScreen = isFullScreen;
    this.wantsFullScreen = isFullScreen;
    this.emit(isFullScreen ? "entered-full-screen" : "left-full-screen");
  }

  onKey(press: KeyPress): void {
    this.owner.onKey(press);
  }

  onMenu(id: number): void {
    this.owner.onMenu(id);
  }

  pickFiles(isMultiple: boolean): Promise<readonly string[]> {
    return this.owner.pickFiles(isMultiple);
  }

  onNewWindow(address: string): void {
    this.owner.onNewWindow(address);
  }

  onOutOfStep(): void {
    void this.requestReload();
  }

  async onCloseRefused(): Promise<void> {
    if (await this.confirmLeave("close")) this.destroy();
  }

  onCrashed(): void {
    this.isListening = false;
    const now = performance.now();
    const isRepeated = now - this.lastCrashAt < crashPauseMs;
    this.lastCrashAt = now;
    this.owner.onPageGone(isRepeated ? "crashed-again" : "crashed");
    if (!isRepeated) this.reload();
  }

  onClosed(): void {
    if (!this.isOpen) return;
    this.isOpen = false;
    this.isVisible = false;
    this.isFocused = false;
    this.isListening = false;
    this.surface = undefined;
    this.owner.onClosed();
    this.emit("closed");
    this.listeners.clear();
  }

  /**
   * A new window can have keyboard focus briefly before it is hidden. If the browser misses that blur, as
   * Chromium 150 can, it reports no focus event later.
   */
  private async activate(frame: WindowFrame): Promise<void> {
    const hasKeyboard = await frame.activate();
    if (hasKeyboard && this.pageHasFocus && this.surface?.frame === frame) this.onFocus(true);
  }

  /** Returns false when the window was hidden already. */
  private markHidden(): boolean {
    if (!this.isVisible) return false;
    this.isVisible = false;
    this.isFocused = false;
    this.wantsFocus = false;
    return true;
  }

  private emit(event: WindowEvent): void {
    this.listeners.get(event)?.emit();
  }

  /** Also after a change of the theme or the system's colours. */
  applyColours(): void {
    this.surface?.page.setColours(this.owner.colourScheme(), this.background);
    this.surface?.frame.setBackground(this.background);
  }

  private applyBlocking(): void {
    this.surface?.page.setInputIgnored(this.blockers > 0);
  }

  private applyZoom(): void {
    this.surface?.page.setZoom(this.zoom);
  }
}
