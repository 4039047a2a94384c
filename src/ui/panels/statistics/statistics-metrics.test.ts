/*
 * Checks that each daily metric reads its own figure from a day and words it, in display order.
 */
import { expect, test } from "vitest";
import { type DaySpend, dayMetrics } from "./statistics-metrics.ts";

const day: DaySpend = { cost: 1.5, requests: 1_200, tokens: 45_300, ms: 65 * 60_000 };

test("a day's figures are read out of it and told in words", () => {
  const told = Object.values(dayMetrics).map(({ read, format }) => format(read(day)));
  expect(told).toEqual(["$1.50", "1,200 requests", "45.3K tokens", "1h 5m"]);
});
