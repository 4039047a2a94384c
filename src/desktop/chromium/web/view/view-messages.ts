import type { Area } from "../../../desktop.ts";
import type { Modifier, Point, Size } from "../../../web-pages.ts";
import type { ListOption } from "../frame-program.ts";
import type { KeyStroke } from "../key-events.ts";

/** Everything that the view shows besides the page's picture. */
export interface ViewState {
  /** In the window's CSS pixels. */
  readonly area: Area;
  readonly zoom: number;
  readonly pageSize: Size;
  /** Names the page to a screen reader. */
  readonly label: string;
  readonly isBlank: boolean;
  readonly cursor: string;
  /** The keys that make text bold, italic or underlined are the page's. */
  readonly hasFormattingKeys: boolean;
  readonly dialog?: ShownDialog;
  readonly list?: ShownList;
}

export interface ShownDialog {
  readonly id: number;
  readonly site: string;
  readonly message: string;
  /** Present when the page asks for a text. */
  readonly defaultText?: string;
  readonly accept: string;
  readonly cancel?: string;
}

/** The options of a select. */
export interface ShownList {
  readonly id: number;
  /** The select's box, in the page's pixels. */
  readonly box: Area;
  readonly options: readonly ListOption[];
  readonly selectedIndex: number;
}

/** What the person does in the view. Points are in the page's pixels. */
export type PersonInput =
  | ({
      readonly kind: "mouse";
      readonly type: "mousePressed" | "mouseReleased" | "mouseMoved" | "mouseWheel";
      /** As in a `MouseEvent`. */
      readonly button: number;
      readonly buttons: number;
      readonly clickCount: number;
      readonly modifiers: readonly Modifier[];
      readonly deltaX?: number;
      readonly deltaY?: number;
    } & Point)
  | { readonly kind: "key"; readonly direction: "down" | "up"; readonly stroke: KeyStroke }
  | { readonly kind: "text" | "composition" | "paste"; readonly text: string }
  | { readonly kind: "copy" | "cut" };

export type ViewMessage =
  | { readonly kind: "input"; readonly input: PersonInput }
  | { readonly kind: "dialog"; readonly id: number; readonly isAccepted: boolean; readonly text?: string }
  /** Without an index the list was closed without a choice. */
  | { readonly kind: "list"; readonly id: number; readonly index?: number };

export type SendToShell = (message: ViewMessage) => void;
