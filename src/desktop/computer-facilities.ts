/** The desktop's facilities for computer use: the screen, input, and the application's own windows. */
import type { Unsubscribe } from "../shared/emitter.ts";

export interface Point {
  readonly x: number;
  readonly y: number;
}

interface Rectangle extends Point {
  readonly width: number;
  readonly height: number;
}

/** Every window of the application, including its message boxes and file dialogs. */
export interface OwnWindows {
  /** True while any of them is visible and not minimised. */
  readonly areShowing: boolean;
  /** Hides those that are showing. Showing one of them in any way brings all of them back. */
  putAway(): void;
  bringBack(): void;
  onShown(listener: () => void): Unsubscribe;
  /** The areas of the visible windows, frames included, in the coordinates of `ScreenControl`. */
  readAreas(): Promise<readonly Rectangle[]>;
  hasKeyboard(): Promise<boolean>;
  /** This process, and the browser that draws the windows, whose id changes when it is restarted. */
  processIds(): readonly number[];
}

export interface ScreenReader {
  primaryDisplay(): Promise<Rectangle>;
  /** On a scaled display the picture has more pixels than the area has points. */
  capture(area: Rectangle): Promise<RawPicture>;
}

/** Reads the screen, and sends input as if it came from the person's mouse and keyboard. */
export interface ScreenControl extends ScreenReader {
  /** Lets the person drag a rectangle. Returns undefined when they cancel, or the signal aborts. */
  selectRegion(signal: AbortSignal): Promise<Rectangle | undefined>;
  /**
   * Requests run one after the other. Whatever a request has pressed is released when it ends, also when it
   * fails or is aborted. A key that the keyboard lacks fails the request before anything is sent.
   */
  sendInput(steps: readonly InputStep[], signal: AbortSignal): Promise<void>;
  /** Types the text if each character has a key that needs no modifier. Otherwise types nothing and returns false. */
  typePlain(text: string, signal: AbortSignal): Promise<boolean>;
}

export interface RawPicture {
  readonly width: number;
  readonly height: number;
  /** Three bytes for each pixel, rows from the top. */
  readonly rgb: Uint8Array;
}

export type InputStep =
  | ({ readonly kind: "move" } & Point)
  | { readonly kind: "button"; readonly button: "left" | "right"; readonly isDown: boolean }
  /** One notch. */
  | { readonly kind: "wheel"; readonly direction: "up" | "down" | "left" | "right" }
  /** A character, or a name such as "Enter", "PageUp", "F5", "Control", "Shift", "Alt" or "Super". */
  | { readonly kind: "key"; readonly key: string; readonly isDown: boolean }
  | { readonly kind: "wait"; readonly ms: number };

/** A page without a window, with storage of its own in memory. It has no bridge to the application. */
export interface HiddenPage {
  /** Runs an expression. A page that has gone ignores it. */
  run(expression: string): void;
  /** Texts that the page passes to its global function `sendToHost`. */
  onMessage(listener: (text: string) => void): Unsubscribe;
  /** Resolves when the page was closed or has crashed. */
  readonly gone: Promise<void>;
  close(): void;
}
