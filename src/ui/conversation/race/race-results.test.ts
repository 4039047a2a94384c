/*
 * Checks which tasks `raceWinners` names as cheapest and fastest, including ties, missing values,
 * and races where fewer than two tasks have finished well.
 */
import { expect, test } from "vitest";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import { raceWinners } from "./race-results.ts";

/**
 * Builds only the fields that the choice reads, hence the cast. The start is 1,000 because a start
 * of 0 would count as never started; 5 seconds give a finish of 6,000.
 */
const thread = (id: string, estimatedCost: number | null, seconds: number, more: object = {}) =>
  ({
    summary: { id },
    items: [],
    usage: { estimatedCost },
    running: false,
    startedAt: 1_000,
    finishedAt: 1_000 + seconds * 1_000,
    ...more,
  }) as unknown as ThreadState;

/**
 * Spread last in `thread`, so it replaces the empty `items`.
 */
const failed = { items: [{ kind: "notice", tone: "error", id: "n", text: "" }] };

test.each([
  ["the first of equals", [thread("a", 1, 5), thread("b", 1, 5)], { cheapestId: "a", fastestId: "a" }],
  ["each its own", [thread("a", 1, 9), thread("b", 2, 5)], { cheapestId: "a", fastestId: "b" }],
  ["no price never wins", [thread("a", null, 5), thread("b", 9, 6)], { cheapestId: "b", fastestId: "a" }],
  [
    "no start never wins",
    [thread("a", 1, 5, { startedAt: undefined }), thread("b", 2, 6)],
    { cheapestId: "a", fastestId: "b" },
  ],
  ["one alone", [thread("a", 1, 5), thread("b", 1, 5, { running: true })], {}],
  ["a failed one doesn't count", [thread("a", 1, 5), thread("b", 0, 1, failed)], {}],
])("%s", (_, threads, winners) => {
  expect(raceWinners(threads)).toEqual(winners);
});
