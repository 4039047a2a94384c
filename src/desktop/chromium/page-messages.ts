import type { KeyPress } from "../../shared/settings/accelerators.ts";
import type { ShownMenu } from "./menu-bar.ts";

/** What a page tells the shell. The shell checks who sent it; the page can't say that. */
export type FromPage =
  | { readonly kind: "request"; readonly id: number; readonly channel: string; readonly args: Packed }
  | { readonly kind: "message"; readonly channel: string; readonly args: Packed }
  | { readonly kind: "path"; readonly id: number }
  | { readonly kind: "listening" }
  | { readonly kind: "focus"; readonly hasFocus: boolean }
  | { readonly kind: "changed" }
  | { readonly kind: "key"; readonly press: KeyPress }
  /** An entry of the menu was chosen. */
  | { readonly kind: "menu"; readonly id: number }
  | { readonly kind: "link"; readonly address: string };

/** What the shell tells a page, in one ordered stream. */
export type ToPage =
  | { readonly kind: "answer"; readonly id: number; readonly value: Packed }
  | { readonly kind: "failure"; readonly id: number; readonly message: string }
  | { readonly kind: "push"; readonly value: Packed }
  /** The push that was last sent with this key, with a change. Another key may be forgotten. */
  | {
      readonly kind: "changed-push";
      readonly key: string;
      readonly change: Packed;
      readonly forget?: string | undefined;
    }
  | { readonly kind: "title"; readonly title: string }
  /** The key presses that the menu wants, and what its bar shows. */
  | {
      readonly kind: "menu";
      readonly keys: readonly string[];
      readonly menus: readonly ShownMenu[];
      readonly editing: ShownMenu;
    };

export interface Packed {
  readonly value: unknown;
  /** Whether the value has marks for what JSON can't say. */
  readonly isMarked: boolean;
}
