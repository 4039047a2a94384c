/*
 * Draws the falling particles on a canvas. The component starts animate with the 2D context and
 * hands its stop function to React as the cleanup, so a changed effect or accent ends the old loop
 * before a new one begins. Each drawn frame clears the canvas, moves the particles and paints them
 * with draw.
 */
import { useEffect, useRef } from "react";
import { type Effect, type Field, moveParticle, type Particle, scatterParticles } from "./particles.ts";
import styles from "./seasonal-effect.module.css";

const confettiColours = ["#f59e0b", "#10b981", "#3b82f6", "#ec4899", "#a855f7"];
const frameMs = 40;

export function SeasonalEffect({
  effect,
  accent,
}: {
  readonly effect: Effect;
  readonly accent: string | null;
}) {
  const canvas = useRef<HTMLCanvasElement>(null);
  useEffect(() => {
    const context = canvas.current?.getContext("2d");
    return context ? animate(context, effect, coloursOf(effect, accent)) : undefined;
  }, [effect, accent]);
  // biome-ignore lint/a11y/noAriaHiddenOnFocusable: a canvas without a tab index takes no focus
  return <canvas ref={canvas} className={styles.effect} aria-hidden="true" />;
}

function coloursOf(effect: Effect, accent: string | null): readonly string[] {
  // The accent joins the five fixed colours as a sixth. Snow does not use it.
  if (effect === "confetti") return accent ? [accent, ...confettiColours] : confettiColours;
  const isDark = matchMedia("(prefers-color-scheme: dark)").matches;
  return [isDark ? "rgba(255,255,255,0.75)" : "rgba(148,163,184,0.7)"];
}

/** Returns the function that stops it. The browser gives a hidden page no frames, which pauses the loop. */
function animate(context: CanvasRenderingContext2D, effect: Effect, colours: readonly string[]): () => void {
  let field: Field;
  let particles: Particle[];
  let drawnAt = 0;

  const resize = () => {
    const scale = Math.min(devicePixelRatio || 1, 2);
    field = { effect, colours, width: innerWidth, height: innerHeight };
    context.canvas.width = Math.round(field.width * scale);
    context.canvas.height = Math.round(field.height * scale);
    // Setting the canvas size above has reset the context, so the scale starts afresh here and
    // does not pile up over several resizes. Drawing can then use CSS pixels.
    context.scale(scale, scale);
    particles = scatterParticles(field);
  };

  const onFrame = (now: number) => {
    frame = requestAnimationFrame(onFrame);
    // Skips frames that come less than 40 ms after the last drawn one. Particles move once per
    // drawn frame, so this keeps them to 25 steps a second at most, even on a fast screen.
    if (now - drawnAt < frameMs) return;
    drawnAt = now;
    context.clearRect(0, 0, field.width, field.height);
    particles = particles.map((particle) => moveParticle(particle, field));
    for (const particle of particles) draw(context, effect, particle);
  };

  // Sets field and particles, which onFrame reads, so it has to run before the first frame.
  resize();
  let frame = requestAnimationFrame(onFrame);
  window.addEventListener("resize", resize);
  return () => {
    cancelAnimationFrame(frame);
    window.removeEventListener("resize", resize);
  };
}

function draw(
  context: CanvasRenderingContext2D,
  effect: Effect,
  { x, y, size, phase, colour }: Particle,
): void {
  context.save();
  context.translate(x, y);
  context.fillStyle = colour;
  if (effect === "snow") {
    context.beginPath();
    context.arc(0, 0, size, 0, 2 * Math.PI);
    context.fill();
  } else {
    // The phase grows by 0.02 a step, so a piece turns by 0.06 radians each time.
    context.rotate(phase * 3);
    context.fillRect(-size / 2, -size / 4, size, size / 2);
  }
  context.restore();
}
