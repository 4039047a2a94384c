import { setImmediate } from "node:timers/promises";

/** For long loops: a function that lets everything else have its turn whenever this one took its share. */
export function takingPauses(everyMs = 8): () => Promise<void> {
  let since = performance.now();
  return async () => {
    if (performance.now() - since < everyMs) return;
    await setImmediate();
    since = performance.now();
  };
}
