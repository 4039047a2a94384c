/*
 * Implements `Desktop` in memory: requests end up in public fields, and the test's own methods
 * supply answers and events. Answers to message boxes and file dialogs are queued before the
 * application asks, and each request takes the oldest one. Windows and trays leave the desktop's
 * sets through callbacks they receive on creation. Only `trash` touches the disk.
 */
import { randomUUID } from "node:crypto";
import { rename } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { Emitter } from "../../shared/emitter.ts";
import type { ScreenControl } from "../computer-facilities.ts";
import type {
  Desktop,
  DesktopFacts,
  DesktopWindow,
  MenuEntry,
  MessageBox,
  Notifications,
  Tray,
  TrayOptions,
  WindowEvent,
  WindowOptions,
} from "../desktop.ts";
import { StandInOwnWindows } from "./stand-in-own-windows.ts";

/**
 * An in-memory desktop for tests. Nothing is drawn: the application's requests can be inspected here, and the
 * test acts as the person, such as by pressing keys and answering dialogs.
 */
export class StandInDesktop implements Desktop {
  readonly facts: DesktopFacts;
  readonly windows = new Set<StandInWindow>();
  readonly trays = new Set<StandInTray>();
  readonly messages: MessageBox[] = [];
  readonly openedAddresses: string[] = [];
  readonly openedApplications: { readonly name: string; readonly target?: string }[] = [];
  readonly openedPaths: string[] = [];
  readonly revealedPaths: string[] = [];
  readonly trashedPaths: string[] = [];
  readonly shownNotifications: Parameters<Notifications["show"]>[0][] = [];
  /** The reasons of the active `keepAwake` calls. */
  readonly awakeReasons = new Set<string>();
  readonly shortcuts = new Map<string, () => void>();
  /** Accelerators that another application has. */
  readonly takenShortcuts = new Set<string>();
  menu: readonly MenuEntry[] = [];
  theme: "system" | "light" | "dark" = "system";
  opensAtLogin = false;
  clipboardText = "";
  screenControl: ScreenControl | undefined;
  hasKeychain = true;
  hasQuit = false;

  private lastWindowId = 0;
  private readonly buttons: string[] = [];
  /**
   * One entry for each dialog, shared by `pickPaths` and `pickSavePath`.
   */
  private readonly picks: (readonly string[])[] = [];
  private readonly schemeListeners = new Emitter();
  /**
   * Listeners may return a promise, for which `quit` waits.
   */
  private readonly quitListeners = new Emitter<[], Promise<void> | undefined>();
  private readonly startListeners = new Emitter();
  private readonly closedListeners = new Emitter();
  private readonly goneListeners = new Emitter<[DesktopWindow, string]>();

  constructor(facts: Partial<DesktopFacts> = {}) {
    // Only a path: nothing creates the folder here.
    const home = join(tmpdir(), "home-of-nobody");
    const applicationData = join(home, ".config");
    // Given facts replace defaults one level deep. Passing `folders` replaces all four folders,
    // and passing only a name leaves `userData` ending in "App".
    this.facts = {
      name: "App",
      version: "1.0.0",
      isPackaged: false,
      locale: "en",
      versions: { shell: "1.0.0", browser: "1.0.0", runtime: process.versions.node },
      folders: { home, applicationData, userData: join(applicationData, "App"), temporary: tmpdir() },
      ...facts,
    };
  }

  // Controls for the test.

  /** The person presses this button of the next message box; without an answer they close it. */
  answerMessage(button: string): void {
    // Whether the box has such a button is checked only when `showMessage` takes the answer.
    this.buttons.push(button);
  }

  /** The person picks these paths in the next file dialog; without an answer they cancel it. */
  answerPick(...paths: readonly string[]): void {
    this.picks.push(paths);
  }

  /** In the application's menu, or in one of the tray. */
  chooseFromMenu(label: string, menu = this.menu): void {
    // Submenus give way to their entries, so a label is found at any depth but a submenu itself
    // can't be chosen.
    const flatten = (entries: readonly MenuEntry[]): readonly MenuEntry[] =>
      entries.flatMap((entry) => (entry.kind === "submenu" ? flatten(entry.entries) : [entry]));
    // The first command with this label counts. If it is disabled the call throws, even when a
    // later one with the same label is enabled.
    const entry = flatten(menu).find((one) => one.kind === "command" && one.label === label);
    if (entry?.kind !== "command" || entry.isDisabled) throw new Error(`"${label}" can't be chosen`);
    // The command gets undefined when no window has the focus. When several have it, the one
    // created first is passed.
    entry.run([...this.windows].find((window) => window.isFocused));
  }

  pressShortcut(accelerator: string): void {
    // An accelerator that nobody has registered does nothing.
    this.shortcuts.get(accelerator)?.();
  }

  changeColours(isDark: boolean): void {
    // Set before the event, so that listeners read the new value.
    this.colourScheme.isDark = isDark;
    this.schemeListeners.emit();
  }

  /** The page of a window goes away, as when its process crashes. */
  losePage(window: DesktopWindow, reason: string): void {
    this.goneListeners.emit(window, reason);
  }

  // The `Desktop` interface.

  answerPages(): void {}

  createWindow(options: WindowOptions): StandInWindow {
    // Ids start at 1 and are not used again. The callback refers to `window` before it is
    // assigned, which works because it runs only once the window is destroyed.
    const window = new StandInWindow(++this.lastWindowId, options, () => {
      // Removed first, so that the size below no longer counts this window and listeners find an
      // empty set.
      this.windows.delete(window);
      if (this.windows.size === 0) this.closedListeners.emit();
    });
    this.windows.add(window);
    return window;
  }

  push(windows: Iterable<DesktopWindow>, message: unknown): void {
    // An iterable may be good for one pass only, while membership is asked for every open window.
    const receivers = new Set(windows);
    for (const window of this.windows) {
      // A window that isn't listening yet misses the message; nothing is kept for later. Each
      // receiver gets its own copy, so changes to one don't show in another, and a message that
      // can't be cloned, such as one with a function, throws.
      if (receivers.has(window) && window.isListening) window.received.push(structuredClone(message));
    }
  }

  async openWebProfile(): Promise<never> {
    throw new Error("Web pages are tested in a real browser: see headless-profile.ts");
  }

  setMenu(menu: readonly MenuEntry[]): void {
    this.menu = menu;
  }

  setTheme(theme: "system" | "light" | "dark"): void {
    this.theme = theme;
  }

  async showMessage(message: MessageBox): Promise<number> {
    // Recorded before the answer is looked up, so a box whose answer is wrong can be inspected
    // too.
    this.messages.push(message);
    const button = this.buttons.shift();
    if (button === undefined) return message.cancelIndex;
    const index = message.buttons.indexOf(button);
    // The unsuitable answer has already left the queue and won't disturb the next box.
    if (index < 0) throw new Error(`"${message.message}" has no button "${button}"`);
    return index;
  }

  async pickPaths(): Promise<readonly string[]> {
    return this.picks.shift() ?? [];
  }

  async pickSavePath(): Promise<string | undefined> {
    // Takes a whole answer but uses its first path: after `answerPick("a", "b")` this returns "a",
    // and "b" is dropped.
    return this.picks.shift()?.[0];
  }

  async openAddress(address: string): Promise<void> {
    this.openedAddresses.push(address);
  }

  async openLink(address: string): Promise<void> {
    // Shares its list with `openAddress`, so a test can't tell the two apart there.
    this.openedAddresses.push(address);
  }

  async openApplication(name: string, target?: string): Promise<void> {
    this.openedApplications.push({ name, target });
  }

  readonly ownWindows = new StandInOwnWindows();

  openScreenReader(): Promise<ScreenControl | undefined> {
    // Both ways yield the same `screenControl`, which is undefined until a test sets it.
    return this.openScreenControl();
  }

  async openScreenControl(): Promise<ScreenControl | undefined> {
    return this.screenControl;
  }

  async openHiddenPage(): Promise<never> {
    throw new Error("This desktop has no browser");
  }

  async openPath(path: string): Promise<void> {
    this.openedPaths.push(path);
  }

  async revealPath(path: string): Promise<void> {
    this.revealedPaths.push(path);
  }

  /** Really moves the file away. */
  async trash(path: string): Promise<void> {
    // The random name keeps files of the same name apart. A failed move rejects, and the path is
    // then not recorded.
    await rename(path, join(this.facts.folders.temporary, `trashed-${randomUUID()}`));
    this.trashedPaths.push(path);
  }

  readonly clipboard: Desktop["clipboard"] = {
    readText: async () => this.clipboardText,
    writeText: async (text) => {
      this.clipboardText = text;
    },
    lendText: async (text, paste) => {
      const before = this.clipboardText;
      this.clipboardText = text;
      // The former text returns whether the paste succeeds or rejects, and a rejection is passed
      // on. Whatever was written to the clipboard during the paste is overwritten.
      await paste().finally(() => {
        this.clipboardText = before;
      });
    },
  };

  readonly secrets: Desktop["secrets"] = (() => {
    // The getter and `decrypt` have a `this` of their own, so they reach the desktop through this
    // constant.
    const desktop = this;
    const mark = "sealed:";
    return {
      get isAvailable() {
        // Read at each access, so a test can change `hasKeychain` at any time.
        return desktop.hasKeychain;
      },
      settled: Promise.resolve(),
      prepare: async () => desktop.hasKeychain,
      // Merely a reversible encoding for tests: "hi" becomes "sealed:6869". The text differs from
      // its sealed form, so a test can notice when one is used for the other.
      encrypt: (text) => Buffer.from(mark + Buffer.from(text).toString("hex")),
      decrypt(sealed) {
        const text = Buffer.from(sealed).toString();
        // Bytes without the mark are rejected instead of being decoded into nonsense.
        if (!text.startsWith(mark)) throw new Error("These bytes were sealed with another key");
        return Buffer.from(text.slice(mark.length), "hex").toString();
      },
    };
  })();

  readonly notifications: Notifications = {
    isAvailable: true,
    show: (notification) => void this.shownNotifications.push(notification),
  };

  readonly globalShortcuts: Desktop["globalShortcuts"] = {
    isAvailable: true,
    register: async (accelerator, action) => {
      // An accelerator held by another application or registered here before is refused, and the
      // earlier action stays in place.
      if (this.takenShortcuts.has(accelerator) || this.shortcuts.has(accelerator)) return false;
      this.shortcuts.set(accelerator, action);
      return true;
    },
    unregister: (accelerator) => void this.shortcuts.delete(accelerator),
    unregisterAll: () => this.shortcuts.clear(),
  };

  readonly screen: Desktop["screen"] = {
    pointer: async () => ({ x: 0, y: 0 }),
    workAreaNear: async () => ({ x: 0, y: 0, width: 1600, height: 1000 }),
  };

  readonly colourScheme = {
    isDark: false,
    onChange: (listener: () => void) => this.schemeListeners.subscribe(listener),
  };

  readonly loginItem: Desktop["loginItem"] = {
    isAvailable: true,
    set: async (isOn) => {
      this.opensAtLogin = isOn;
    },
  };

  keepAwake(reason: string): () => void {
    this.awakeReasons.add(reason);
    // Equal reasons share one entry, so the first release removes it.
    return () => this.awakeReasons.delete(reason);
  }

  /**
   * These two are writable fields, so a test can replace them with other answers.
   */
  canKeepAwake = async () => true;
  canShowTray = async () => true;

  createTray(options: TrayOptions): StandInTray {
    const tray = new StandInTray(options, () => this.trays.delete(tray));
    this.trays.add(tray);
    return tray;
  }

  onBeforeQuit = this.quitListeners.subscribe;
  onSecondStart = this.startListeners.subscribe;
  onAllWindowsClosed = this.closedListeners.subscribe;
  /**
   * No reference to this emitter is kept, so subscribing works but the event never comes.
   */
  onBrowserFailed = new Emitter<[reason: string]>().subscribe;
  onPageGone = this.goneListeners.subscribe;

  async quit(): Promise<void> {
    // `hasQuit` stays false until every promise from the listeners has resolved. If one rejects,
    // so does `quit`, and the flag remains false.
    await Promise.all(this.quitListeners.emit());
    this.hasQuit = true;
  }
}

/**
 * A window that consists of its state. Methods change the fields and emit the matching events at
 * once, before they return; `emit` lets the test add those that a page or the system would cause.
 */
export class StandInWindow implements DesktopWindow {
  readonly id: number;
  readonly options: WindowOptions;
  /** What was pushed to the page. */
  readonly received: unknown[] = [];
  isOpen = true;
  isVisible = false;
  isFocused = false;
  isMinimised = false;
  isFullScreen = false;
  isListening = false;
  isBehind = false;
  size: { width: number; height: number };
  position: { x: number; y: number } | undefined;
  title: string;
  background: string;
  zoom = 1;
  /**
   * Filled by `on`, with an emitter for each event that somebody has subscribed to.
   */
  private readonly listeners = new Map<WindowEvent, Emitter>();
  private readonly onClosed: () => void;

  constructor(id: number, options: WindowOptions, onClosed: () => void) {
    this.id = id;
    this.options = options;
    this.size = { width: options.width, height: options.height };
    this.title = options.title;
    this.background = options.background;
    this.onClosed = onClosed;
  }

  /** Lets the test emit a window event. */
  emit(event: WindowEvent): void {
    // `StandInDesktop.push` skips the window until this event has been emitted. The flag is set
    // before listeners run, so they can already push to it.
    if (event === "listening") this.isListening = true;
    this.listeners.get(event)?.emit();
  }

  on(event: WindowEvent, listener: () => void): () => void {
    const listeners = this.listeners.get(event) ?? new Emitter();
    // Stores the emitter again when it existed before, which changes nothing.
    this.listeners.set(event, listeners);
    return listeners.subscribe(listener);
  }

  show(): void {
    this.isVisible = true;
    this.emit("shown");
  }

  async hasKeyboard(): Promise<boolean> {
    return this.isFocused;
  }

  hide(): void {
    this.isVisible = false;
    this.isFocused = false;
  }

  /** Also shows the window. */
  focus(): void {
    // Becomes visible without a "shown" event; only "focused" follows.
    this.isVisible = true;
    this.isFocused = true;
    this.emit("focused");
  }

  reload(): void {
    // Only announces the loading. `isListening` and the received messages stay as they are.
    this.emit("started-loading");
  }

  restore(): void {
    this.isMinimised = false;
  }

  close(): void {
    // Closes at once: there is no event through which a listener could prevent it.
    this.destroy();
  }

  destroy(): void {
    // Makes a second call harmless: "closed" and the desktop's callback come once.
    if (!this.isOpen) return;
    // The flags change before the event, so listeners see a closed window. It leaves the desktop's
    // set only afterwards, in `onClosed`.
    Object.assign(this, { isOpen: false, isVisible: false, isFocused: false, isListening: false });
    this.emit("closed");
    this.onClosed();
  }

  moveTo(x: number, y: number): void {
    this.position = { x, y };
  }

  setTitle(title: string): void {
    this.title = title;
  }

  setBackground(colour: string): void {
    this.background = colour;
  }

  setZoom(factor: number): void {
    this.zoom = factor;
  }

  setFullScreen(isFull: boolean): void {
    this.isFullScreen = isFull;
    this.emit(isFull ? "entered-full-screen" : "left-full-screen");
  }
}

/**
 * A tray icon as data. Its `menu` can be handed to `chooseFromMenu` to pick an entry from it.
 */
export class StandInTray implements Tray {
  readonly options: TrayOptions;
  title = "";
  menu: readonly MenuEntry[] = [];
  readonly destroy: () => void;

  constructor(options: TrayOptions, onDestroyed: () => void) {
    this.options = options;
    // Destroying does no more than call this, which takes the tray out of the desktop's set.
    this.destroy = onDestroyed;
  }

  setTitle(title: string): void {
    this.title = title;
  }

  setMenu(menu: readonly MenuEntry[]): void {
    this.menu = menu;
  }
}
