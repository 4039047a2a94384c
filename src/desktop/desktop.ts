import type { Unsubscribe } from "../shared/emitter.ts";
import type { HiddenPage, OwnWindows, ScreenControl, ScreenReader } from "./computer-facilities.ts";
import type { WebHost, WebProfile } from "./web-pages.ts";

/**
 * What the application needs from the desktop that it runs on. The interface knows nothing of tasks or
 * agents, so that another system or shell is one more folder beside `chromium`, `linux`, `macos` and
 * `windows`. A facility that this desktop lacks reports that with `isAvailable`; the application works
 * without it.
 */
export interface Desktop {
  readonly facts: DesktopFacts;
  readonly windows: ReadonlySet<DesktopWindow>;

  /**
   * Sets the host that serves the pages of the application's windows. Call it once, before the first window.
   */
  answerPages(host: PageHost): void;
  /** Returns at once; operations on the window are deferred until it has opened. */
  createWindow(options: WindowOptions): DesktopWindow;
  /** Sends a message to windows in call order. It is serialised during the call, once for all of them. */
  push(windows: Iterable<DesktopWindow>, message: unknown, options?: PushOptions): void;

  /** For pages of the open web. Starts no process before the first page is opened. */
  openWebProfile(host: WebHost): Promise<WebProfile>;

  /** Replaces the whole application menu and with it every accelerator. */
  setMenu(menu: readonly MenuEntry[]): void;
  setTheme(theme: "system" | "light" | "dark"): void;

  /** Returns the index of the pressed button, or `cancelIndex` when the box is closed in any other way. */
  showMessage(message: MessageBox): Promise<number>;
  /** Returns the chosen paths, none when the person cancelled. */
  pickPaths(options: PickOptions): Promise<readonly string[]>;
  pickSavePath(options: SaveOptions): Promise<string | undefined>;

  /** Opens a web address in the person's browser; rejects when that fails. */
  openAddress(address: string): Promise<void>;
  /** Opens a file or folder with its usual program; rejects with the reason when that fails. */
  openPath(path: string): Promise<void>;
  revealPath(path: string): Promise<void>;
  /** Moves to the desktop's trash; rejects when it did not move, and never deletes instead. */
  trash(path: string): Promise<void>;

  /** Opens an address of any scheme, such as "mailto:", with the program that handles it. */
  openLink(address: string): Promise<void>;
  /** Starts an application that the desktop's launcher lists, optionally with a path or an address to open. */
  openApplication(name: string, target?: string): Promise<void>;

  readonly ownWindows: OwnWindows;
  /** On X11 and Windows; elsewhere it returns undefined. */
  openScreenReader(): Promise<ScreenReader | undefined>;
  /** On X11; elsewhere, as in a Wayland session, it returns undefined. */
  openScreenControl(): Promise<ScreenControl | undefined>;
  openHiddenPage(html: string): Promise<HiddenPage>;

  readonly clipboard: Clipboard;
  readonly secrets: Secrets;
  readonly notifications: Notifications;
  readonly globalShortcuts: GlobalShortcuts;
  readonly screen: Screen;
  readonly colourScheme: { readonly isDark: boolean; onChange(listener: () => void): Unsubscribe };
  readonly loginItem: { readonly isAvailable: boolean; set(isOn: boolean): Promise<void> };
  /** Prevents system sleep until the returned function is called; the display may still turn off. */
  keepAwake(reason: string): () => void;
  createTray(options: TrayOptions): Tray;
  /** These two are checked on each call: a panel or a power service can start later than the application. */
  canKeepAwake(): Promise<boolean>;
  canShowTray(): Promise<boolean>;

  /**
   * A listener can delay quitting by returning a promise. Further quit requests meanwhile wait for the same
   * shutdown.
   */
  onBeforeQuit(listener: () => Promise<void> | undefined): Unsubscribe;
  /**
   * A second instance was started and has exited; this one should show itself. It can fire before the first
   * window exists, which then opens anyway.
   */
  onSecondStart(listener: () => void): Unsubscribe;
  onAllWindowsClosed(listener: () => void): Unsubscribe;
  /** The page of a window has crashed. It is loaded again, unless the reason is "crashed-again". */
  onPageGone(listener: (window: DesktopWindow, reason: string) => void): Unsubscribe;
  /** The browser that draws the windows can't start, or keeps crashing. No window can be shown any more. */
  onBrowserFailed(listener: (reason: string) => void): Unsubscribe;
  /** Resolves when everything has ended, or when the person has chosen to keep a page's unsaved work. */
  quit(): Promise<void>;
}

export interface DesktopFacts {
  readonly name: string;
  readonly version: string;
  /** Fixed when the application is built; a person can't change it. */
  readonly isPackaged: boolean;
  readonly locale: string;
  readonly versions: { readonly shell: string; readonly browser: string; readonly runtime: string };
  readonly folders: DesktopFolders;
}

export interface DesktopFolders {
  readonly home: string;
  readonly applicationData: string;
  readonly userData: string;
  readonly temporary: string;
}

export interface WindowOptions {
  readonly title: string;
  readonly width: number;
  readonly height: number;
  readonly minWidth?: number;
  readonly minHeight?: number;
  readonly maxWidth?: number;
  readonly maxHeight?: number;
  readonly background: string;
  readonly isAlwaysOnTop?: boolean;
  readonly isMinimisable?: boolean;
  readonly canBeFullScreen?: boolean;
  /** Where the system has no global menu bar, the menu is drawn in the window unless this is false. */
  readonly hasMenuBar?: boolean;
  /** The address of the first page, in the application's own scheme or (in development) of a page server. */
  readonly address: string;
}

export interface DesktopWindow {
  readonly id: number;
  /** False from the moment that the window has closed. */
  readonly isOpen: boolean;
  readonly isVisible: boolean;
  readonly isFocused: boolean;
  readonly isMinimised: boolean;
  readonly isFullScreen: boolean;
  /** The page has subscribed to pushes; false again from a reload until the new page has. */
  readonly isListening: boolean;
  /** The page is lagging behind its messages. Senders of bulk output should pause if they can. */
  readonly isBehind: boolean;
  readonly size: { readonly width: number; readonly height: number };

  /** Queries the window system where possible; `isFocused` follows the page, which lags behind. */
  hasKeyboard(): Promise<boolean>;
  show(): void;
  hide(): void;
  focus(): void;
  restore(): void;
  reload(): void;
  /** Asks the page first, which may refuse; `destroy` does not ask. */
  close(): void;
  destroy(): void;
  moveTo(x: number, y: number): void;
  setTitle(title: string): void;
  setBackground(colour: string): void;
  setZoom(factor: number): void;
  setFullScreen(isFull: boolean): void;

  /** Ready when the page has subscribed to pushes; again after each reload. */
  on(event: WindowEvent, listener: () => void): Unsubscribe;
}

export type WindowEvent =
  | "ready-to-show"
  | "shown"
  | "started-loading"
  | "document-ready"
  | "finished-loading"
  | "listening"
  /** The page has stopped responding, or responds again. */
  | "hanging"
  | "responding"
  | "entered-full-screen"
  | "left-full-screen"
  | "focused"
  | "closed";

export interface PushOptions {
  /**
   * Replaces a message with the same key that is still queued for a slow window. Only the difference is sent,
   * so the message must not be mutated afterwards.
   */
  readonly replaces?: string;
}

/** A call from a page. Its origin is reported by the browser, never by the page. */
export interface PageCall {
  readonly window: DesktopWindow;
  readonly isMainFrame: boolean;
  /** The frame's current address in the application's own scheme, or its real one. */
  readonly frameAddress: string;
  readonly channel: string;
  readonly args: readonly unknown[];
}

export interface PageRequest {
  readonly method: string;
  readonly address: string;
}

export interface PageResponse {
  readonly status: number;
  readonly headers: Readonly<Record<string, string>>;
  readonly body: Uint8Array;
}

export interface PermissionRequest {
  readonly window: DesktopWindow | undefined;
  readonly permission: "audio" | "video" | "notifications" | "clipboard-write" | "clipboard-read" | "other";
}

/** How the application serves its pages. */
export interface PageHost {
  /** Called for each request on the application's own scheme. */
  serve(request: PageRequest): Promise<PageResponse>;
  /** Handles a call from a page. A rejection reaches the page with its message. */
  answer(call: PageCall): Promise<unknown>;
  /** Handles a one-way message from a page; those of one page arrive in order. */
  receive(call: PageCall): void;
  /** A script that runs in every page of the scheme before its own; it finds the page's `PageTransport` as `transport`. */
  readonly bridgeScript: string;
  /** Permissions that pages of the application's own windows have. Everything else is refused. */
  readonly grantedPermissions: readonly PermissionRequest["permission"][];
  /**
   * A page cancels "beforeunload" while it holds unsaved work. Returns whether to unload it anyway; without
   * this function it stays.
   */
  confirmLeave?(window: DesktopWindow, action: LeaveAction): Promise<boolean>;
}

export type LeaveAction = "close" | "reload" | "quit";

/**
 * The page's end of the bridge. Replies and pushes arrive in the order in which the main process sent them;
 * `undefined`, `null` and byte arrays are preserved.
 */
export interface PageTransport {
  request(channel: string, args: readonly unknown[]): Promise<unknown>;
  send(channel: string, args: readonly unknown[]): void;
  subscribe(listener: (message: unknown) => void): Unsubscribe;
  pathForFile(file: unknown): Promise<string>;
}

export type MenuEntry =
  | { readonly kind: "separator" }
  | { readonly kind: "submenu"; readonly label: string; readonly entries: readonly MenuEntry[] }
  | MenuCommand
  | { readonly kind: "role"; readonly role: MenuRole; readonly label: string; readonly accelerator?: string };

export interface MenuCommand {
  readonly kind: "command";
  readonly label: string;
  /** Such as "CmdOrCtrl+Shift+P". It acts only on a key press that the page did not handle. */
  readonly accelerator?: string;
  /** Not listed in the menu; only its accelerator works. */
  readonly isHidden?: boolean;
  readonly isDisabled?: boolean;
  /** Acts on what the window's page shows, and can't be chosen while a dialog lies over that. */
  readonly isForPage?: boolean;
  /** Receives the focused window, or none when the application has no focus. */
  run(window: DesktopWindow | undefined): void;
}

export type MenuRole =
  | "about"
  | "hide"
  | "hide-others"
  | "show-all"
  | "quit"
  | "minimise"
  | "close"
  | "undo"
  | "redo"
  | "cut"
  | "copy"
  | "paste"
  | "select-all"
  | "reload"
  | "developer-tools"
  | "full-screen";

export interface MessageBox {
  readonly window?: DesktopWindow;
  readonly kind: "info" | "warning" | "error";
  readonly message: string;
  /** Plain text; line breaks are kept. */
  readonly detail?: string;
  readonly buttons: readonly string[];
  readonly defaultIndex: number;
  readonly cancelIndex: number;
}

export interface FileFilter {
  readonly name: string;
  readonly extensions: readonly string[];
}

export interface PickOptions {
  readonly window?: DesktopWindow;
  readonly title?: string;
  readonly defaultPath?: string;
  readonly kind: "file" | "folder";
  /** Further files of the same folder may be added with Ctrl or Cmd. */
  readonly isMultiple?: boolean;
  readonly canCreateFolders?: boolean;
  readonly showHidden?: boolean;
  readonly filters?: readonly FileFilter[];
}

export interface SaveOptions {
  readonly window?: DesktopWindow;
  readonly title?: string;
  /** A file name, or a whole path. */
  readonly defaultPath?: string;
  readonly filters?: readonly FileFilter[];
}

export interface Clipboard {
  readText(): Promise<string>;
  writeText(text: string): Promise<void>;
  /**
   * Puts the text on the clipboard while `paste` runs, then restores the previous content in all its formats,
   * also after a failure. A second call waits for the first.
   */
  lendText(text: string, paste: () => Promise<void>): Promise<void>;
}

export interface Secrets {
  /** False without a keychain, or when the person has refused it. */
  readonly isAvailable: boolean;
  /**
   * Resolves when the keychain has been asked for the stored key. That can take as long as the person needs for its
   * password, and doesn't hold up the start.
   */
  readonly settled: Promise<void>;
  /**
   * Call this before `encrypt`. The first time, the keychain may ask the person. Returns false if it can't be used:
   * the caller then keeps its secret in memory only.
   */
  prepare(): Promise<boolean>;
  encrypt(text: string): Uint8Array;
  /** Throws when the bytes were encrypted with another key, or modified. */
  decrypt(sealed: Uint8Array): string;
}

export interface Notifications {
  readonly isAvailable: boolean;
  show(notification: {
    readonly title: string;
    readonly body: string;
    readonly isSilent: boolean;
    onClick(): void;
  }): void;
}

export interface GlobalShortcuts {
  readonly isAvailable: boolean;
  /** Returns false when the keys are taken, by this application or another one. */
  register(accelerator: string, action: () => void): Promise<boolean>;
  unregister(accelerator: string): void;
  unregisterAll(): void;
}

export interface Screen {
  pointer(): Promise<{ readonly x: number; readonly y: number } | undefined>;
  /** The part of the display nearest to the point that panels and docks leave free. */
  workAreaNear(x: number, y: number): Promise<Area | undefined>;
}

export interface Area {
  readonly x: number;
  readonly y: number;
  readonly width: number;
  readonly height: number;
}

export interface TrayOptions {
  /** A PNG, drawn at half its size in points. */
  readonly icon: Uint8Array;
  /** The icon is a black shape on transparent ground; it takes a colour that suits the panel. */
  readonly isTemplate?: boolean;
  readonly tooltip: string;
  onClick(): void;
}

export interface Tray {
  setTitle(title: string): void;
  setMenu(entries: readonly MenuEntry[]): void;
  destroy(): void;
}
