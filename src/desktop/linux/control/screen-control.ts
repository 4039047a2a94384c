import type { ScreenControl } from "../../computer-facilities.ts";
import type { X11Display } from "../x11-display.ts";
import { capture, readPrimaryDisplay } from "./capture.ts";
import { openInput } from "./input.ts";
import { selectRegion } from "./select-region.ts";

/**
 * Needs a connection of its own: captures would delay the windows' requests, and a connection that uses the
 * keyboard extension is no longer notified of layout changes.
 */
export async function createScreenControl(display: X11Display): Promise<ScreenControl> {
  return {
    primaryDisplay: () => readPrimaryDisplay(display),
    capture: (area) => capture(display, area),
    selectRegion: (signal) => selectRegion(display, signal),
    ...(await openInput(display)),
  };
}
