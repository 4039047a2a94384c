/*
 * Tells where the pointer is and which area near a point is free, by asking the X server. For the
 * free area, the monitors and the desktop's work area are read side by side, and the work area is
 * then cut to the monitor nearest to the point. Without a display both questions are answered with
 * undefined.
 */
import type { Monitor, Monitors } from "x11";
import type { Area, Screen } from "../desktop.ts";
import { nearestArea } from "../nearest-area.ts";
import { ignoreRefusal, type X11Display } from "./x11-display.ts";

export function openScreen(display: X11Display | undefined): Screen {
  if (display === undefined) return { pointer: async () => undefined, workAreaNear: async () => undefined };
  const { client, root } = display;
  return {
    async pointer() {
      const found = await display
        .ask<{ rootX: number; rootY: number }>((reply) => client.QueryPointer(root, reply))
        .catch(ignoreRefusal);
      return found && { x: found.rootX, y: found.rootY };
    },
    workAreaNear: (x, y) =>
      Promise.all([readMonitors(display), readDesktopArea(display)]).then(
        ([monitors, desktop]) => workArea(monitors, desktop, { x, y }),
        ignoreRefusal,
      ),
  };
}

/** The work area is reported only for all monitors together, so it is intersected with each monitor. */
export function workArea(
  monitors: readonly Area[],
  desktop: Area | undefined,
  point: { readonly x: number; readonly y: number },
): Area | undefined {
  const nearest = nearestArea(monitors, point);
  // If only one of the two is known, it is the answer as it stands; if neither is, the result is
  // undefined.
  if (nearest === undefined || desktop === undefined) return nearest ?? desktop;
  const x = Math.max(nearest.x, desktop.x);
  const y = Math.max(nearest.y, desktop.y);
  // The size is the nearer far edge minus the start found above. A monitor from 0 to 800 and a
  // desktop from 30 to 800 give y 30 and height 800 - 30 = 770.
  const width = Math.min(nearest.x + nearest.width, desktop.x + desktop.width) - x;
  const height = Math.min(nearest.y + nearest.height, desktop.y + desktop.height) - y;
  // Areas that don't overlap give a size of zero or less; then the whole monitor is used.
  return width > 0 && height > 0 ? { x, y, width, height } : nearest;
}

export async function readMonitors(display: X11Display): Promise<Monitor[]> {
  const { client, root } = display;
  // The extension's requests exist only on the object that this call delivers, so it comes first.
  const monitors = await display.ask<Monitors>((reply) => client.require("randr", reply));
  const { crtcs } = await display.ask<{ crtcs: readonly number[] }>((reply) =>
    monitors.GetScreenResourcesCurrent(root, reply),
  );
  const areas = await Promise.all(
    crtcs.map((crtc) => display.ask<Monitor>((reply) => monitors.GetCrtcInfo(crtc, 0, reply))),
  );
  // A controller that drives no monitor reports a width of 0.
  return areas.filter(({ width }) => width > 0);
}

async function readDesktopArea(display: X11Display): Promise<Area | undefined> {
  const [desktop = 0] = await display.readNumbers(display.root, "_NET_CURRENT_DESKTOP", 1);
  // The property has four numbers for each desktop, one desktop after the other. For desktop 1,
  // eight are requested and the last four are its area. An empty answer leaves the width at 0,
  // which counts as unknown.
  const numbers = await display.readNumbers(display.root, "_NET_WORKAREA", 4 * (desktop + 1));
  const [x = 0, y = 0, width = 0, height = 0] = numbers.slice(-4);
  return width > 0 ? { x, y, width, height } : undefined;
}
