/**
 * Models drifting particles as plain values, without drawing them. scatterParticles fills a field
 * once, and moveParticle then takes one particle a step further and returns a new object. Both
 * make fresh particles through createParticle and differ only in the height they start them at.
 */
export type Effect = "snow" | "confetti";

export interface Field {
  readonly effect: Effect;
  readonly width: number;
  readonly height: number;
  readonly colours: readonly string[];
}

export interface Particle {
  readonly x: number;
  readonly y: number;
  readonly size: number;
  readonly speedX: number;
  readonly speedY: number;
  readonly phase: number;
  readonly colour: string;
}

/** Sizes and speeds are a least value and a range above it. */
const looks = {
  snow: { maxCount: 40, size: [1, 2.2], speedX: [-0.15, 0.3], speedY: [0.35, 0.7] },
  confetti: { maxCount: 28, size: [4, 3], speedX: [-0.5, 1], speedY: [0.9, 1.2] },
} as const;

/**
 * Square pixels of field for one particle: 1200 × 800 gives 960000 / 30000 = 32, which is under
 * snow's limit of 40 but is cut to 28 for confetti.
 */
const areaPerParticle = 30_000;

export function scatterParticles(field: Field): Particle[] {
  const count = Math.min(
    looks[field.effect].maxCount,
    Math.round((field.width * field.height) / areaPerParticle),
  );
  return Array.from({ length: count }, () => createParticle(field, Math.random() * field.height));
}

/** A particle that has left the field enters again at the top. */
export function moveParticle(particle: Particle, field: Field): Particle {
  const phase = particle.phase + 0.02;
  const x = particle.x + particle.speedX + Math.sin(phase) * 0.25;
  const y = particle.y + particle.speedY;
  // The margins let a particle pass fully out of sight before a new one replaces it at y = -10.
  const hasLeft = y > field.height + 10 || x < -20 || x > field.width + 20;
  return hasLeft ? createParticle(field, -10) : { ...particle, x, y, phase };
}

function createParticle({ effect, width, colours }: Field, y: number): Particle {
  const { size, speedX, speedY } = looks[effect];
  // Math.random() stays below 1, so with five colours the index taken from this runs from 0 to 4.
  const random = ([least, range]: readonly [number, number]) => least + Math.random() * range;
  return {
    x: random([0, width]),
    y,
    size: random(size),
    speedX: random(speedX),
    speedY: random(speedY),
    phase: random([0, 2 * Math.PI]),
    colour: colours[Math.floor(random([0, colours.length]))] ?? "",
  };
}
