import type { ScreenControl } from "../../computer-facilities.ts";
import type { X11Display } from "../x11-display.ts";
import { capture, readPrimaryDisplay } from "./capture.ts";
import { openInput } from "./input.ts";
import { selectRegion } from "./select-region.ts";

/**
 * Needs a connection of its own: pictures would hold up the windows' requests, and a connection that uses
 * the keyboard extension is no longer told of a new layout.
 */
export async function createScreenControl(display: X11Display): Promise<ScreenControl> {
  return {
    primaryDisplay: () => readPrimaryDisplay(display),
    capture: (area) => capture(display, area),
    selectRegion: (signal) => selectRegion(display, signal),
    ...(await openInput(display)),
  };
}
