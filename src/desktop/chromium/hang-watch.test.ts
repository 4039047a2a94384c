/*
 * Runs the watch on fake timers, with answers that the test gives by hand, to follow one page from
 * idle to hanging and back.
 */
import { expect, onTestFinished, test, vi } from "vitest";
import { HangWatch, hangingMs } from "./hang-watch.ts";

test("a page that stops responding after a message is noticed, and so is that it responds again", async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const changes: boolean[] = [];
  const answers: ((hasResponded: boolean) => void)[] = [];
  const watch = new HangWatch({
    ask: () => new Promise((resolve) => answers.push(resolve)),
    onChange: (isHanging) => changes.push(isHanging),
  });
  // Ten seconds, which is more than the quiet second and the five-second limit together.
  const pass = () => vi.advanceTimersByTimeAsync(2 * hangingMs);

  await pass();
  expect(answers).toHaveLength(0);
  watch.notice();
  await vi.advanceTimersByTimeAsync(hangingMs / 2);
  // The first question is still open after 2.5 seconds, so this notice leads to a second one once
  // the first is answered.
  watch.notice();
  answers[0]?.(true);
  await pass();
  expect([answers.length, ...changes]).toEqual([2, true]);
  answers[1]?.(true);
  await pass();
  expect([answers.length, ...changes]).toEqual([2, true, false]);
});
