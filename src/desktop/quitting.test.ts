/*
 * Checks that quitting calls its listeners once, waits for them and then ends, even when one of
 * them throws.
 */
import { setTimeout as wait } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { Quitting } from "./quitting.ts";

test("everybody who saves something is waited for, once, and a failure does not keep the application open", async () => {
  const say = vi.spyOn(console, "error").mockImplementation(() => {});
  const steps: string[] = [];
  const quitting = new Quitting(async () => void steps.push("ended"));
  quitting.onBefore(async () => {
    steps.push("saving");
    await wait(20);
    steps.push("saved");
  });
  quitting.onBefore(() => {
    throw new Error("The disk is full");
  });
  quitting.onBefore(() => undefined);

  // The second request comes after 5 ms, while the first listener is still saving for 20 ms, and
  // has to join the shutdown under way.
  await Promise.all([quitting.quit(), wait(5).then(quitting.quit)]);
  expect(steps).toEqual(["saving", "saved", "ended"]);
  expect(say).toHaveBeenCalledOnce();
});
