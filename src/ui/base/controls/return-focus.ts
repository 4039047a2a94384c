import { useEffect, useRef } from "react";

export const focusable =
  'button:not(:disabled), [href], input:not(:disabled), select:not(:disabled), textarea:not(:disabled), [contenteditable="true"], [tabindex]:not([tabindex="-1"])';

/** Restores the focus when the component unmounts. */
export function useReturnFocus(): void {
  // Read during rendering, before whatever is opening has taken the focus.
  const giveBack = useRef<() => void>(undefined);
  giveBack.current ??= rememberFocus();
  useEffect(
    () => () => {
      const { activeElement, body } = document;
      // Something that opened at the same time may have it.
      if (activeElement === null || activeElement === body) giveBack.current?.();
    },
    [],
  );
}

/**
 * Returns a function that restores the focus. If its element is gone by then, such as the row of a deleted
 * task, the element now in its place gets the focus.
 */
export function rememberFocus(): () => void {
  const focused = document.activeElement;
  if (!(focused instanceof HTMLElement) || focused === document.body) return () => {};
  const places: { readonly parent: Element; readonly index: number }[] = [];
  for (let element: Element = focused; element.parentElement; element = element.parentElement) {
    const parent = element.parentElement;
    places.push({ parent, index: [...parent.children].indexOf(element) });
  }
  return () => {
    if (focused.isConnected) return focused.focus();
    for (const { parent, index } of places) {
      if (!parent.isConnected) continue;
      const children = [...parent.children];
      const nearest = [...children.slice(index), ...children.slice(0, index).reverse()];
      const next = nearest.map(firstStop).find((stop) => stop !== null);
      if (next) return next.focus();
    }
  };
}

const firstStop = (element: Element): HTMLElement | null =>
  element.matches(focusable) ? (element as HTMLElement) : element.querySelector<HTMLElement>(focusable);
