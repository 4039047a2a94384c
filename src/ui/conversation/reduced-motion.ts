let ofSystem: MediaQueryList | undefined;

/** The person has asked for less motion, in the system or in the application. */
export function prefersReducedMotion(): boolean {
  ofSystem ??= matchMedia("(prefers-reduced-motion: reduce)");
  return ofSystem.matches || document.documentElement.classList.contains("motion-reduce");
}
