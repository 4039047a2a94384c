import type { KeyboardEvent } from "react";

/** Spread on the entries of a menu made by hand. */
export const menuItem = { "data-menu-item": "" };

const enabledItems = "[data-menu-item]:not(:disabled)";

/** Moves the focus through a menu made by hand, around its ends. */
export function handleMenuArrowKeys(event: KeyboardEvent<HTMLElement>): void {
  if (event.key !== "ArrowDown" && event.key !== "ArrowUp") return;
  const items = [...event.currentTarget.querySelectorAll<HTMLElement>(enabledItems)];
  if (items.length === 0) return;
  event.preventDefault();
  const focused = items.indexOf(document.activeElement as HTMLElement);
  const step = event.key === "ArrowDown" ? 1 : -1;
  const next =
    focused < 0 ? (step > 0 ? 0 : items.length - 1) : (focused + step + items.length) % items.length;
  items[next]?.focus();
}

export function focusFirstMenuItem(container: HTMLElement | null): void {
  requestAnimationFrame(() => {
    container?.querySelector<HTMLElement>(`input, ${enabledItems}`)?.focus();
  });
}
