/** Node does not declare that it knows of scaled displays, so Windows gives it coordinates in points. */
import { setImmediate } from "node:timers/promises";
import type { Point, RawPicture, ScreenReader } from "../computer-facilities.ts";
import type { Area, Screen } from "../desktop.ts";
import type { Win32 } from "./win32/win32.ts";

export function openScreen(win32: Win32): Screen {
  const { call } = win32;
  return {
    pointer: async () => readPointer(win32),
    async workAreaNear(x, y) {
      const nearest = 2;
      const monitor = call.MonitorFromRect(Int32Array.of(x, y, x + 1, y + 1), nearest);
      // MONITORINFO: its size, the whole area, the work area and flags.
      const info = Int32Array.of(40, 0, 0, 0, 0, 0, 0, 0, 0, 0);
      return call.GetMonitorInfoW(monitor, info) ? toArea(info.subarray(5)) : undefined;
    },
  };
}

/** Returns undefined while the screen is locked. */
export function readPointer({ call }: Win32): Point | undefined {
  const point = new Int32Array(2);
  return call.GetCursorPos(point) ? { x: point[0] ?? 0, y: point[1] ?? 0 } : undefined;
}

/** From a RECT. */
export function toArea([left = 0, top = 0, right = 0, bottom = 0]: Int32Array): Area {
  return { x: left, y: top, width: right - left, height: bottom - top };
}

export function createScreenReader(win32: Win32): ScreenReader {
  const { call } = win32;
  return {
    primaryDisplay: async () => ({
      x: 0,
      y: 0,
      width: call.GetSystemMetrics(0),
      height: call.GetSystemMetrics(1),
    }),
    capture: (area) => capture(area, win32),
  };
}

const widthInPixels = 118;
/** SRCCOPY with CAPTUREBLT, which includes menus and other layered windows. */
const copyEverything = 0x40cc0020;

async function capture(area: Area, { call, callAsync }: Win32): Promise<RawPicture> {
  const screen = call.GetDC(0);
  // The screen's device context counts real pixels all the same.
  const scale = Math.max(1, call.GetDeviceCaps(screen, widthInPixels) / call.GetSystemMetrics(0));
  const toPixels = (points: number) => Math.round(points * scale);
  const [width, height] = [toPixels(area.width), toPixels(area.height)];
  const copy = call.CreateCompatibleDC(screen);
  const bitmap = call.CreateCompatibleBitmap(screen, width, height);
  try {
    const before = call.SelectObject(copy, bitmap);
    const [x, y] = [toPixels(area.x), toPixels(area.y)];
    const isCopied = await callAsync.BitBlt(copy, 0, 0, width, height, screen, x, y, copyEverything);
    call.SelectObject(copy, before);
    // BITMAPINFOHEADER: one plane of 32 bits, with rows from the top.
    const header = Int32Array.of(40, width, -height, 1 | (32 << 16), 0, 0, 0, 0, 0, 0);
    const pixels = Buffer.allocUnsafe(4 * width * height);
    if (!isCopied || (await callAsync.GetDIBits(copy, bitmap, 0, height, pixels, header, 0)) !== height) {
      throw new Error("The screen could not be read. It may be locked.");
    }
    return { width, height, rgb: await toRgb(pixels) };
  } finally {
    call.DeleteObject(bitmap);
    call.DeleteDC(copy);
    call.ReleaseDC(0, screen);
  }
}

const bytesPerTurn = 2 ** 22;

/** From blue, green, red and an unused byte. In pieces, to keep the event loop turning. */
async function toRgb(pixels: Buffer): Promise<Uint8Array> {
  const rgb = new Uint8Array((pixels.length / 4) * 3);
  for (let from = 0, to = 0; from < pixels.length; from += 4) {
    rgb[to++] = pixels[from + 2] ?? 0;
    rgb[to++] = pixels[from + 1] ?? 0;
    rgb[to++] = pixels[from] ?? 0;
    if (from % bytesPerTurn === 0) await setImmediate();
  }
  return rgb;
}
