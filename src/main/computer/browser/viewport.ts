/*
 * Turns a request for a preset or custom size into the viewport to emulate, and builds the user
 * agent for a mobile one. Requests are checked for name, completeness and range before they are
 * cut to the available room.
 */
import type { Size } from "../../../desktop/web-pages.ts";

export interface ViewportRequest {
  readonly preset?: string;
  readonly width?: number;
  readonly height?: number;
}

export interface EmulatedViewport extends Size {
  /** With touch and the mobile user agent. */
  readonly mobile: boolean;
  /** The requested size was cut to that of the view. */
  readonly clamped: boolean;
}

const viewportPresets = new Map<string, Size>([
  ["mobile", { width: 390, height: 844 }],
  ["tablet", { width: 768, height: 1024 }],
]);

export const minViewportSide = 200;
const maxViewportSide = 4000;
const minDesktopWidth = 1024;

/** Returns null for the panel's own size. The errors are read by the model. */
export function resolveViewport(
  request: ViewportRequest,
  limit: Size,
): EmulatedViewport | null | { readonly error: string } {
  // "Mobile " and "mobile" are the same preset, and a missing one becomes the empty name.
  const name = request.preset?.trim().toLowerCase() ?? "";
  const preset = viewportPresets.get(name);
  const isCustom = request.width !== undefined || request.height !== undefined;
  if (name === "desktop" && !isCustom) return null;
  if (name !== "" && name !== "desktop" && !preset) {
    return { error: `Bilinmeyen hazır ayar "${request.preset}". mobile, tablet veya desktop kullanın.` };
  }
  if (!preset && !isCustom) return { error: "preset ya da width ve height verin." };
  // Explicit sides override those of the preset. NaN marks a side that neither gives, so a width
  // of 800 alone fails the next check.
  const { width = preset?.width ?? Number.NaN, height = preset?.height ?? Number.NaN } = request;
  if (![width, height].every(Number.isFinite))
    return { error: "Özel boyut için width ve height birlikte gerekli." };
  if ([width, height].some((side) => side < minViewportSide || side > maxViewportSide)) {
    return { error: `Boyut ${minViewportSide}–${maxViewportSide} piksel arasında olmalı.` };
  }
  // The room is raised to 200 if it is smaller, so a side can exceed a very small view.
  const cut = (side: number, room: number) =>
    Math.min(Math.round(side), Math.max(minViewportSide, Math.floor(room)));
  const size = { width: cut(width, limit.width), height: cut(height, limit.height) };
  // mobile follows the requested width, not the cut one: 1500 in a view of 1000 stays a desktop
  // page, though 1000 is below 1024.
  return {
    ...size,
    mobile: preset !== undefined || (name !== "desktop" && Math.round(width) < minDesktopWidth),
    clamped: size.width < Math.round(width) || size.height < Math.round(height),
  };
}

export function mobileUserAgent(chromeVersion: string): string {
  const version = /^\d+(?:\.\d+)*$/.test(chromeVersion) ? chromeVersion : "140.0.0.0";
  return `Mozilla/5.0 (Linux; Android 14; Pixel 8) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${version} Mobile Safari/537.36`;
}
