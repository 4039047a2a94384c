/** In milliseconds. */
export async function timeOf(run: () => Promise<unknown> | undefined): Promise<number> {
  const start = performance.now();
  // If run returns undefined, only its synchronous part is timed.
  await run();
  return performance.now() - start;
}
