/*
 * Renders the shared brand mark afresh and compares it with the stored tray icon, so a change to
 * one without the other fails.
 */
import sharp, { type Sharp } from "sharp";
import { expect, test } from "vitest";
import { brandMark } from "../../../shared/brand-mark.ts";
import { trayIcon } from "./tray-icon.ts";

test("the icon in the panel shows the mark of the interface", async () => {
  const { path, strokeWidth } = brandMark;
  const drawing = `<svg xmlns="http://www.w3.org/2000/svg" width="36" height="36" viewBox="0 0 24 24">
    <path d="${path}" fill="none" stroke="black" stroke-width="${strokeWidth}" stroke-linecap="round"/>
  </svg>`;
  // Only opacity is compared; the icon's colour is ignored.
  const alpha = (image: Sharp) => image.ensureAlpha().extractChannel("alpha").raw().toBuffer();
  const expected = await alpha(sharp(Buffer.from(drawing)));
  const icon = await alpha(sharp(trayIcon));
  expect(icon).toHaveLength(36 * 36);
  // Small differences at smoothed edges pass: each pixel may be off by up to 15 of 255.
  expect(Math.max(...icon.map((value, index) => Math.abs(value - (expected[index] ?? 0))))).toBeLessThan(16);
});
