import { type RefObject, useEffect, useEffectEvent } from "react";
import { matchesShortcut } from "../../../shared/settings/accelerators.ts";
import { detectPlatform } from "../../../shared/system/platform.ts";

const platform = detectPlatform();

/** In the page and the bars around it the usual keys reload the page. Elsewhere they reload the whole window. */
export function useReloadKeys(bars: RefObject<HTMLElement | null>, reload: () => void): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const { target } = event;
    // The shell draws the page outside of the interface's own elements.
    const isInBrowser =
      target instanceof Element && (target.localName === "shell-web-view" || bars.current?.contains(target));
    const isReload = ["F5", "CmdOrCtrl+R"].some((keys) => matchesShortcut(event, keys, platform));
    if (event.defaultPrevented || !isInBrowser || !isReload) return;
    event.preventDefault();
    reload();
  });
  useEffect(() => {
    window.addEventListener("keydown", onKeyDown, true);
    return () => window.removeEventListener("keydown", onKeyDown, true);
  }, []);
}
