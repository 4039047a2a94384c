/**
 * What the windows need of a system's own window service, because the browser that draws them has no
 * such operation. Each system's folder implements it; where it is missing, windows open all the same,
 * but can't be hidden, kept on top or limited in size.
 */
export interface WindowSystem {
  /**
   * Finds a window on the screen by its exact title, waiting for it to appear.
   * Answers none when the signal ends the search.
   */
  find(
    wanted: { readonly title: string; readonly processId?: number },
    signal: AbortSignal,
  ): Promise<SystemWindow | undefined>;
}

/**
 * One window on the screen. Operations take effect in call order. Asked of a window that has closed
 * meanwhile, they do nothing.
 */
export interface SystemWindow {
  /** Puts the window on the screen without taking the keyboard from the window that has it. */
  show(): Promise<void>;
  /** Takes the window off the screen and out of task bars. Its page lives on. */
  hide(): Promise<void>;
  /** Restores the window when it is minimised, brings it forward and gives it the keyboard. */
  activate(): Promise<void>;
  setAlwaysOnTop(isOnTop: boolean): Promise<void>;
  /** Sizes count the page's area in screen pixels. What is missing has no limit. */
  setSizeLimits(limits: SizeLimits): Promise<void>;
  setActions(actions: { readonly isMinimisable: boolean; readonly canBeFullScreen: boolean }): Promise<void>;
  /** Keeps the window in front of its owner, and the owner from taking input while it is open. */
  setOwner(owner: SystemWindow): Promise<void>;
  /** The colour, such as "#1b1b1a", that shows where the page has not drawn yet. */
  setBackground(colour: string): Promise<void>;
}

export interface SizeLimits {
  readonly minWidth?: number;
  readonly minHeight?: number;
  readonly maxWidth?: number;
  readonly maxHeight?: number;
}
