import { flushSync } from "react-dom";

/* What lies over the window, for those who act on the window as a whole. */

/** Palettes do not count, as they close when the person does something else. */
export const isDialogOpen = (): boolean =>
  document.querySelector('[aria-modal="true"]:not(.palette)') !== null;

/** Closes open menus, lists and palettes. The focus is back where it was when this returns. */
export function closeMenus(): void {
  press(document.body);
  for (const palette of document.querySelectorAll(".modal-backdrop:has(> .palette)")) press(palette);
}

/** Closes the dialogs too, as far as they can be cancelled now. */
export function closeDialogs(): void {
  closeMenus();
  for (const backdrop of [...document.querySelectorAll(".modal-backdrop")].reverse()) press(backdrop);
}

/** All of them close when the person presses beside them. */
const press = (element: Element) =>
  flushSync(() => void element.dispatchEvent(new MouseEvent("mousedown", { bubbles: true })));
