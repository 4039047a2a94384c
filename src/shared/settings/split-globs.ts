/** Splits a comma-separated list of globs. A comma inside braces, as in "*.{ts,tsx}", belongs to its glob. */
export function splitGlobs(text: string): string[] {
  const globs = text.match(/(?:\{[^{}]*\}|[^,])+/g) ?? [];
  return globs.map((glob) => glob.trim()).filter((glob) => glob !== "");
}
