import { setImmediate } from "node:timers/promises";
import type { Monitors } from "x11";
import type { RawPicture } from "../../computer-facilities.ts";
import type { Area } from "../../desktop.ts";
import { readMonitors } from "../screen.ts";
import type { X11Display } from "../x11-display.ts";

const pixelsPerStrip = 250_000;
const [zPixmap, allPlanes] = [2, 0xffffffff];

/** The monitor that is marked as primary, else the first one, else the whole screen. */
export async function readPrimaryDisplay(display: X11Display): Promise<Area> {
  const { client, root } = display;
  const randr = await display.ask<Monitors>((reply) => client.require("randr", reply));
  const primary = await display.ask<number>((reply) => randr.GetOutputPrimary(root, reply));
  const monitors = await readMonitors(display);
  const monitor = monitors.find(({ output }) => output.includes(primary)) ?? monitors[0];
  if (monitor) return { x: monitor.x, y: monitor.y, width: monitor.width, height: monitor.height };
  const { width, height } = await display.readGeometry(root);
  return { x: 0, y: 0, width, height };
}

/** In strips: to receive and convert a large screen at once would block the event loop. */
export async function capture(display: X11Display, { x, y, width, height }: Area): Promise<RawPicture> {
  const rgb = Buffer.allocUnsafe(3 * width * height);
  const stripHeight = Math.ceil(pixelsPerStrip / width);
  for (let top = 0; top < height; top += stripHeight) {
    const rows = Math.min(stripHeight, height - top);
    const { depth, data } = await display.ask<{ depth: number; data: Buffer }>((reply) =>
      display.client.GetImage(zPixmap, display.root, x, y + top, width, rows, allPlanes, reply),
    );
    if (depth !== 24 && depth !== 32) throw new Error(`A screen with a depth of ${depth} bits can't be read`);
    copyAsRgb(data, rgb.subarray(3 * width * top));
    await setImmediate();
  }
  return { width, height, rgb };
}

/** The server's bytes are blue, green, red and one that is unused. */
function copyAsRgb(source: Buffer, target: Buffer): void {
  for (let from = 0, to = 0; from < source.length; from += 4, to += 3) {
    target[to] = source[from + 2] as number;
    target[to + 1] = source[from + 1] as number;
    target[to + 2] = source[from] as number;
  }
}
