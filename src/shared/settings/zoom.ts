/** The interface's zoom in percent. */
export const zoom = { min: 75, max: 150, usual: 100, step: 10 } as const;

export type ZoomStep = "in" | "out" | "reset";

export function nextZoom(current: number, step: ZoomStep): number {
  if (step === "reset") return zoom.usual;
  // Clamped at both ends: 80 zoomed out gives 75, not 70, and 145 zoomed in gives 150.
  return Math.min(Math.max(current + (step === "in" ? zoom.step : -zoom.step), zoom.min), zoom.max);
}
