import { type RefObject, useEffect } from "react";
import type { BrowserBounds } from "../../../shared/system/browser.ts";

const minSide = 40;
const overlays = '[aria-modal="true"], .popover, [role="menu"], [role="listbox"]';

/** Tells the main process where the page belongs: at most once a frame, after a change or on focus. */
export function usePageBounds(
  pageArea: RefObject<HTMLElement | null>,
  hasTab: boolean,
  send: (bounds: BrowserBounds | null) => void,
): void {
  useEffect(() => {
    const area = pageArea.current;
    if (!area || !hasTab) return undefined;
    let sent = "null";
    let frame: number | undefined;
    const report = () => {
      frame = undefined;
      const bounds = measure(area);
      if (JSON.stringify(bounds) === sent) return;
      sent = JSON.stringify(bounds);
      send(bounds);
    };
    const schedule = () => {
      frame ??= requestAnimationFrame(report);
    };
    // Another window may have taken the page meanwhile.
    const reclaim = () => {
      sent = "";
      schedule();
    };
    const sizes = new ResizeObserver(schedule);
    sizes.observe(area);
    const changes = new MutationObserver(schedule);
    changes.observe(document.body, {
      childList: true,
      subtree: true,
      attributeFilter: ["class", "hidden", "aria-modal"],
    });
    window.addEventListener("resize", schedule);
    window.addEventListener("focus", reclaim);
    report();
    return () => {
      sizes.disconnect();
      changes.disconnect();
      window.removeEventListener("resize", schedule);
      window.removeEventListener("focus", reclaim);
      if (frame !== undefined) cancelAnimationFrame(frame);
      send(null);
    };
  }, [pageArea, hasTab, send]);
}

/** Returns null while an overlay covers the area, so that the page is hidden. */
function measure(area: HTMLElement): BrowserBounds | null {
  const { left, top, right, bottom, width, height } = area.getBoundingClientRect();
  const covers = (overlay: Element) => {
    if (area.contains(overlay) || overlay.getClientRects().length === 0) return false;
    // A modal dialog's backdrop covers the whole window.
    if (overlay.ariaModal === "true") return true;
    const box = overlay.getBoundingClientRect();
    return box.left < right && box.right > left && box.top < bottom && box.bottom > top;
  };
  if (width < minSide || height < minSide || [...document.querySelectorAll(overlays)].some(covers))
    return null;
  return { x: Math.round(left), y: Math.round(top), width: Math.round(width), height: Math.round(height) };
}
