/*
 * Checks the order of fallbacks in the banner text, and that particles keep their number and stay
 * near the field over many steps.
 */
import { expect, test } from "vitest";
import { seasonalBannerText } from "./banner-text.ts";
import { moveParticle, scatterParticles } from "./particles.ts";

// The last row has neither a German nor an English text, and a custom preset has no greeting of
// its own to fall back on, hence null.
test.each([
  ["newYear", { de: "Prosit!", en: "Cheers!" }, "Prosit!"],
  ["newYear", { en: "Cheers!" }, "Happy New Year from Tavrino!"],
  ["custom", { de: "", en: "Cheers!" }, "Cheers!"],
  ["custom", { tr: "Şerefe!" }, null],
] as const)("the preset %s with %j greets a German reader with %j", (preset, banner, text) => {
  expect(seasonalBannerText({ preset, banner }, "de")).toBe(text);
});

test.each([
  ["snow", 32],
  ["confetti", 28],
] as const)("%s fills the window with %i particles, which stay in it", (effect, count) => {
  const field = { effect, width: 1200, height: 800, colours: ["red"] };
  let particles = scatterParticles(field);
  for (let frame = 0; frame < 3000; frame++)
    particles = particles.map((particle) => moveParticle(particle, field));
  // The bounds are the margins at which moveParticle replaces a particle.
  expect(particles.filter(({ x, y }) => x >= -20 && x <= 1220 && y <= 810)).toHaveLength(count);
});
