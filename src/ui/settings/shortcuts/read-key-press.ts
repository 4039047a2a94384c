/*
 * Sorts a key press into an accelerator, a cancel, or one of two reasons why it cannot be used
 * yet.
 */
import { acceleratorFromEvent, isModifierKey, type KeyPress } from "../../../shared/settings/accelerators.ts";
import type { Platform } from "../../../shared/system/platform.ts";

export type RecordedPress =
  /** The empty accelerator switches the shortcut off. */
  | { readonly kind: "accelerator"; readonly accelerator: string }
  | { readonly kind: "cancel" | "modifier-only" | "modifier-missing" };

/** What a key press means while a shortcut is being recorded. */
export function readKeyPress(press: KeyPress, platform: Platform): RecordedPress {
  // Tested first, so Escape cancels even with Ctrl held.
  if (press.key === "Escape") return { kind: "cancel" };
  // Shift is left out, so Shift+Delete still erases, while Ctrl+Delete can be recorded.
  const isPlain = !(press.metaKey || press.ctrlKey || press.altKey);
  const isErasing = isPlain && (press.key === "Backspace" || press.key === "Delete");
  const accelerator = isErasing ? "" : acceleratorFromEvent(press, platform);
  // Compared with undefined because the empty string is a valid result.
  if (accelerator !== undefined) return { kind: "accelerator", accelerator };
  return { kind: isModifierKey(press.key) ? "modifier-only" : "modifier-missing" };
}
