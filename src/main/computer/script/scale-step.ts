/** Turns a step's coordinates from pixels of a window's picture into points of that window. */
export function scaleStepCoordinates<Step extends object>(step: Step, scale: number | undefined): Step {
  if (scale === undefined || scale <= 0 || scale === 1) return step;
  const scaled = Object.entries(step)
    .filter(([name, value]) => ["x", "y", "to_x", "to_y"].includes(name) && typeof value === "number")
    .map(([name, value]) => [name, Math.round(value / scale)]);
  return { ...step, ...Object.fromEntries(scaled) };
}
