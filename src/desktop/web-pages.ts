import type { Unsubscribe } from "../shared/emitter.ts";
import type { Area, DesktopWindow } from "./desktop.ts";

/**
 * Pages of the open web with their own cookies and storage, kept apart from the application's windows.
 * The browser behind them runs only while a page is open.
 */
export interface WebProfile {
  /** Returns a blank page at once; operations on it wait until the browser has started. */
  openPage(): WebPage;
  /** Draws one page into a window, where the person can use it. Without a placement no page is shown. */
  show(placement: WebPlacement | undefined): void;
  /** Removes cookies, storage and the cache. Open pages stay open. */
  clearData(): Promise<void>;
  /** A page that a service worker provides is never requested, so `WebHost.mayLoad` can't stop it in time. */
  removeServiceWorkers(matches: (scope: string) => boolean): Promise<void>;
  dispose(): Promise<void>;
}

export interface WebPlacement {
  readonly page: WebPage;
  readonly window: DesktopWindow;
  /** In the window's CSS pixels. */
  readonly area: Area;
  /** The window's zoom. The page itself is not zoomed: it has this many pixels for each one of the area. */
  readonly zoom: number;
}

/** What the application decides and provides for its web pages. */
export interface WebHost {
  /** The folder for cookies and storage, inside the user-data folder. */
  readonly partition: string;
  /** Runs first in the isolated world of every frame, the one in which `WebPage.run` evaluates. */
  readonly frameScript: string;
  /** Called before a document or a local file is requested. */
  mayLoad(load: WebLoad): Promise<boolean>;
  /** Called before a pop-up requests anything. A refused one is closed. */
  acceptPopUp(popUp: WebPage, opener: WebPage, address: string): Promise<boolean>;
  /** The person has clicked a file input. Returns no paths when they cancel. */
  pickFiles(isMultiple: boolean): Promise<readonly string[]>;
  pickDownloadPath(suggestedName: string): Promise<string | undefined>;
  /** Without a reason the server or the connection has ended it. */
  onDownloadFailed(name: string, reason: string | undefined): void;
  dialogTexts(): PageDialogTexts;
}

export interface PageDialogTexts {
  readonly accept: string;
  readonly cancel: string;
  /** Asks whether to leave a page that objects to it. */
  readonly leaveQuestion: string;
}

export interface WebLoad {
  readonly page: WebPage;
  readonly address: string;
  readonly kind: "page" | "frame" | "resource";
  /** "application" stands for `load`, `reload` and `go`. */
  readonly cause: "application" | "page" | "redirect";
  /** The address of the page that asks; for the first load of a pop-up, that of its opener. */
  readonly from: string;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

/** In the pixels of the page as it is shown, whatever the page's own scale. */
export interface Point {
  readonly x: number;
  readonly y: number;
}

export const defaultPageSize: Size = { width: 1280, height: 820 };

/** Operations wait for as long as the page takes, which may be for ever; see `interrupt`. */
export interface WebPage {
  /** After a failed load, the address that failed. */
  readonly address: string;
  readonly title: string;
  readonly isLoading: boolean;
  readonly isClosed: boolean;
  /** The page has crashed or could not be loaded. It shows nothing and takes no input until the next load. */
  readonly hasFailed: boolean;
  /** While a dialog is open, the page responds to nothing else. */
  readonly dialog: PageDialog | undefined;
  /** Without any emulation. */
  readonly size: Size;
  onEvent(listener: (event: WebPageEvent) => void): Unsubscribe;

  /**
   * Resolves when the new document has begun; with false when the load was aborted, as for a download. Rejects
   * when it failed.
   */
  load(address: string): Promise<boolean>;
  reload(): Promise<void>;
  /** Returns the address one step back or forward, if there is one. */
  historyAddress(step: -1 | 1): string | undefined;
  go(step: -1 | 1): Promise<void>;
  stop(): void;
  /** Ends what keeps the page from responding: a pending navigation or an endless script. */
  interrupt(): Promise<void>;
  /** Makes the page ready to be left, also when it keeps asking questions. */
  release(): Promise<void>;
  answerDialog(isAccepted: boolean, text?: string): void;

  /** Evaluates in the main frame's isolated world, which shares the document but not the page's variables. */
  run(script: string): Promise<unknown>;
  runInEveryFrame(script: string): Promise<readonly unknown[]>;
  /** Runs code once among the page's own scripts. Returns its value as JSON, or undefined without one. */
  evaluate(code: string, maxLength: number): Promise<string | undefined>;

  hover(point: Point): Promise<void>;
  click(point: Point, button: MouseButton, count: number): Promise<void>;
  insertText(text: string): Promise<void>;
  /** The key is a character or a name such as "Enter"; an unknown name rejects. */
  press(key: string, modifiers: readonly Modifier[]): Promise<void>;
  /** A wider page is scaled down. */
  screenshot(maxWidth: number): Promise<Screenshot>;

  resize(size: Size): void;
  emulate(device: EmulatedDevice | undefined): Promise<void>;
  openDeveloperTools(): Promise<void>;
  close(): void;
}

export type WebPageEvent =
  /** Address, title, history, dialog or loading state. */
  | { readonly kind: "changed" }
  | { readonly kind: "load-started" }
  /** The reason is empty when the browser gives none. */
  | { readonly kind: "load-failed"; readonly address: string; readonly reason: string }
  /** The browser itself has kept a web page from loading a local file. */
  | { readonly kind: "local-file-refused" }
  | { readonly kind: "crashed"; readonly reason: string }
  /** The page wants a file in response to the application's own input, for which no dialog opens. */
  | { readonly kind: "file-requested" }
  | { readonly kind: "download-started"; readonly name: string }
  | { readonly kind: "console"; readonly message: ConsoleMessage }
  | { readonly kind: "closed" };

export interface ConsoleMessage {
  readonly level: "debug" | "info" | "warning" | "error";
  readonly text: string;
  /** Address and line, joined by a colon. */
  readonly source: string;
}

export interface PageDialog {
  readonly kind: "alert" | "confirm" | "prompt" | "beforeunload";
  /** The address of the frame that asks. */
  readonly address: string;
  readonly message: string;
  readonly defaultText: string;
}

export type MouseButton = "left" | "right" | "middle";
export type Modifier = "alt" | "control" | "meta" | "shift";

export interface EmulatedDevice extends Size {
  /** Present for a phone or tablet, which also has a touch screen. Receives the browser's version. */
  readonly mobileUserAgent?: (chromeVersion: string) => string;
}

export interface Screenshot extends Size {
  readonly png: Uint8Array;
}
