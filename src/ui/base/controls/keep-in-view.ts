/** A ref for the active item of a row that scrolls. It stays in view when the row becomes narrower. */
export function keepInView(item: HTMLElement | null): (() => void) | undefined {
  const row = item?.parentElement;
  if (!row) return undefined;
  // It also calls back right after `observe`.
  const observer = new ResizeObserver(() => item.scrollIntoView({ block: "nearest", inline: "nearest" }));
  observer.observe(row);
  return () => observer.disconnect();
}
