/*
 * Treats all windows and dialogs of a shell as one group that leaves the screen and returns
 * together. putAway records in a shared set what it hides; bringBack empties the set and shows
 * them again, either when asked or as soon as one of them is shown by other means.
 */
import type { OwnWindows } from "../computer-facilities.ts";
import type { ChromiumShell } from "./chromium-shell.ts";
import type { ChromiumWindow } from "./chromium-window.ts";

export function createOwnWindows(shell: ChromiumShell): OwnWindows {
  const away = new Set<ChromiumWindow>();
  const showing = () =>
    [...shell.windows, ...shell.dialogs.keys()].filter((window) => window.isVisible && !window.isMinimised);
  const bringBack = () => {
    const windows = [...away];
    // Emptied before showing, so that the listener below finds nothing to bring back when these
    // windows report that they are shown.
    away.clear();
    for (const window of windows) window.show();
  };
  // A window must not come back without the dialog that blocks it.
  shell.onWindowShown((window) => {
    if (away.has(window)) bringBack();
  });

  return {
    get areShowing() {
      return showing().length > 0;
    },
    putAway() {
      // The focused window comes back last, and so is in front again.
      for (const window of showing().sort((one, other) => Number(one.isFocused) - Number(other.isFocused))) {
        away.add(window);
        window.putAway();
      }
    },
    bringBack,
    onShown: (listener) => shell.onWindowShown(() => listener()),
    async readAreas() {
      const areas = await Promise.all(showing().map((window) => window.frame?.readOuterArea()));
      // A window without a frame yields undefined and is left out.
      return areas.filter((area) => area !== undefined);
    },
    async hasKeyboard() {
      const windows = [...shell.windows, ...shell.dialogs.keys()];
      return (await Promise.all(windows.map((window) => window.hasKeyboard()))).includes(true);
    },
    processIds: () => [process.pid, ...(shell.browserProcessId ? [shell.browserProcessId] : [])],
  };
}
