/*
 * Pins the limits at which relative times and durations change their unit, mostly with values on
 * either side of a limit.
 */
import { expect, test } from "vitest";
import { formatDuration, formatRelativeTime } from "./times.ts";

const now = new Date(2026, 2, 10, 12).getTime();
const hour = 3600;

// Halves round upwards, so -44.5 minutes gives 44 and +44.5 gives 45.
test.each([
  [-44, "now"],
  [-45, "1 minute ago"],
  [-44.5 * 60, "44 minutes ago"],
  [44.5 * 60, "in 45 minutes"],
  [-45 * 60, "1 hour ago"],
  [-22 * hour + 60, "22 hours ago"],
  [-22 * hour, "yesterday"],
  [-143 * hour, "6 days ago"],
  [-144 * hour, "Mar 4"],
  [-90 * 24 * hour, "Dec 10, 2025"],
])("%d seconds from now reads %j", (seconds, expected) => {
  expect(formatRelativeTime(now + seconds * 1000, now, "en-US")).toBe(expected);
});

// The second moment is 34 hours back, which rounds to one day, but it lies two calendar days back,
// so "gestern" would be wrong.
test.each([
  [new Date(2026, 2, 9, 1), "gestern"],
  [new Date(2026, 2, 8, 23), "vor 1 Tag"],
  [new Date(2026, 2, 7, 23), "vor 2 Tagen"],
])("a word such as yesterday is used only for that day: %s reads %j", (moment, expected) => {
  expect(formatRelativeTime(moment.getTime(), new Date(2026, 2, 10, 9).getTime(), "de")).toBe(expected);
});

test.each([
  [400, "0s"],
  [59_499, "59s"],
  [59_500, "1m"],
  [59.5 * 60_000, "1h"],
  [125 * 60_000, "2h 5m"],
])("%d milliseconds read %j", (ms, expected) => {
  expect(formatDuration(ms)).toBe(expected);
});
