import type { Area } from "./desktop.ts";

/**
 * What the windows need of a system's own window service, because the browser that draws them has no
 * such operation. Each system's folder implements it; where it is missing, windows open all the same,
 * but can't be hidden, kept on top or limited in size.
 */
export interface WindowSystem {
  /**
   * Catches the next ordinary window that the process opens, before it becomes visible, and keeps it off the
   * screen until it is shown: a window appears with its page complete, never as an empty frame. Watching
   * begins within the call; returns undefined when the signal aborts.
   *
   * On X11 the root window's CreateNotify comes some 50 ms before the new window is mapped. Reparented
   * meanwhile into an unmapped window, it lives and draws like any other, and reparented back to the root it
   * is mapped and managed at once. Its process is known from the X-Resource extension, because its properties
   * are not set that early.
   */
  catchNext(processId: number, signal: AbortSignal): Promise<SystemWindow | undefined>;
}

/**
 * One window on the screen. Operations take effect in call order. Asked of a window that has closed
 * meanwhile, they do nothing. The optional ones exist only on X11.
 */
export interface SystemWindow {
  /** Puts the window on the screen; where it was before, unless it is shown for the first time. */
  show(): Promise<void>;
  /** Takes the window off the screen and out of task bars. Its page keeps running, as a hidden page. */
  hide(): Promise<void>;
  /** Hides the window so that `show` brings it back as it was: maximised, full screen, on its workspace. */
  putAway(): Promise<void>;
  /** With the frame, in screen pixels. */
  readOuterArea(): Promise<Area | undefined>;
  /** Restores the window if it is minimised, raises it and requests focus, which arrives some time later. */
  activate(): Promise<void>;
  hasKeyboard(): Promise<boolean>;
  setAlwaysOnTop(isOnTop: boolean): Promise<void>;
  /** Sizes count the page's area in screen pixels. What is missing has no limit. */
  setSizeLimits?(limits: SizeLimits): Promise<void>;
  setActions(actions: { readonly isMinimisable: boolean; readonly canBeFullScreen: boolean }): Promise<void>;
  /** Keeps the window in front of its owner, as dialogs are. */
  setOwner(owner: SystemWindow): Promise<void>;
  /** The colour, such as "#1b1b1a", that shows where the page has not drawn yet. */
  setBackground?(colour: string): Promise<void>;
}

export interface SizeLimits {
  readonly minWidth?: number;
  readonly minHeight?: number;
  readonly maxWidth?: number;
  readonly maxHeight?: number;
}
