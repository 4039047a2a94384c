/*
 * Starts a browser profile whose shell has no windows, dialogs or clipboard. Lookups in that shell
 * find nothing, while copying text or creating a dialog throws, so a test that strays there fails
 * visibly.
 */
import { findBrowser } from "../chromium/find-browser.ts";
import { ChromiumWebProfile, type WebProfileOptions } from "../chromium/web/chromium-web-profile.ts";
import type { WebHost } from "../web-pages.ts";

/** Web pages in a real browser, without any window to show them in. */
export function openHeadlessProfile(
  host: WebHost,
  userData: string,
  options: Partial<WebProfileOptions> = {},
): ChromiumWebProfile {
  const refuse = () => {
    throw new Error("There are no windows here.");
  };
  // The caller's options come last and replace whole entries, `shell` included.
  return new ChromiumWebProfile({
    program: findBrowser() ?? "chromium",
    applicationName: "Sample",
    userData,
    locale: "en",
    host,
    copyText: refuse,
    shell: {
      windows: new Set(),
      feeds: new Map(),
      browserVersion: "Chrome/150.0.1.2",
      findWindow: () => undefined,
      isMenuKey: () => false,
      createDialog: refuse,
    },
    ...options,
  });
}
