/*
 * Checks how resolveViewport turns presets and custom sizes into a viewport, null or an error, and
 * how mobileUserAgent treats a malformed version.
 */
import { expect, test } from "vitest";
import { mobileUserAgent, resolveViewport } from "./viewport.ts";

/**
 * Lower than the tablet's 1024 px and narrower than the custom 1500 px, so those two rows come out
 * clamped while the others fit.
 */
const view = { width: 1000, height: 900 };

test.each([
  [{ preset: "Mobile " }, { width: 390, height: 844, mobile: true, clamped: false }],
  [{ preset: "tablet" }, { width: 768, height: 900, mobile: true, clamped: true }],
  [
    { width: 800, height: 600 },
    { width: 800, height: 600, mobile: true, clamped: false },
  ],
  [
    { preset: "desktop", width: 800, height: 600 },
    { width: 800, height: 600, mobile: false, clamped: false },
  ],
  [
    { width: 1500, height: 900 },
    { width: 1000, height: 900, mobile: false, clamped: true },
  ],
  [{ preset: "desktop" }, null],
  [{}, { error: "preset ya da width ve height verin." }],
  [{ width: 800 }, { error: "Özel boyut için width ve height birlikte gerekli." }],
  [{ width: 5000, height: 600 }, { error: "Boyut 200–4000 piksel arasında olmalı." }],
  [{ preset: "Watch" }, { error: 'Bilinmeyen hazır ayar "Watch". mobile, tablet veya desktop kullanın.' }],
])("%j resolves to %j", (request, viewport) => {
  expect(resolveViewport(request, view)).toEqual(viewport);
});

// The empty string fails the digits-and-dots pattern, so the fallback version appears in its
// place.
test("the mobile user agent takes only a well-formed version", () => {
  expect(mobileUserAgent("120.0.6099.71")).toContain("Chrome/120.0.6099.71 Mobile");
  expect(mobileUserAgent("")).toContain("Chrome/140.0.0.0 Mobile");
});
