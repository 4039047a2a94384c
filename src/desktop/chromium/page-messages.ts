import type { KeyPress } from "../../shared/settings/accelerators.ts";
import type { ShownMenu } from "./menu-bar.ts";

/** Messages from a page to the shell. The shell determines the sender; the page can't claim one. */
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

/** Messages from the shell to a page, in one ordered stream. */
export type ToPage =
  | { readonly kind: "answer"; readonly id: number; readonly value: Packed }
  | { readonly kind: "failure"; readonly id: number; readonly message: string }
  | { readonly kind: "push"; readonly value: Packed }
  /**
   * A change to the push that was last sent with this key. It may also evict another key from the page's
   * cache.
   */
  | {
      readonly kind: "changed-push";
      readonly key: string;
      readonly change: Packed;
      readonly forget?: string | undefined;
    }
  | { readonly kind: "title"; readonly title: string }
  /** The menu's shortcuts, and what its bar shows. */
  | {
      readonly kind: "menu";
      readonly keys: readonly string[];
      readonly menus: readonly ShownMenu[];
      readonly editing: ShownMenu;
    };

export interface Packed {
  readonly value: unknown;
  /** Whether the value has markers for what JSON can't represent. */
  readonly isMarked: boolean;
}
