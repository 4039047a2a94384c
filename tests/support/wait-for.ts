import { setTimeout as wait } from "node:timers/promises";

const waitingMs = 30_000;

/** Polls until there is a value. For conditions that have no event. */
export async function waitFor<T>(
  what: string,
  look: () => Promise<T | undefined> | T | undefined,
): Promise<T> {
  const deadline = Date.now() + waitingMs;
  while (Date.now() < deadline) {
    const found = await look();
    if (found) return found;
    await wait(10);
  }
  throw new Error(`Waited ${waitingMs / 1000} s in vain for ${what}.`);
}
