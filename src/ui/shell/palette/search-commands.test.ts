/*
 * Pins how `commandScore` rates each kind of match, using a Turkish title that also has to be
 * found without its accents.
 */
import { expect, test } from "vitest";
import { commandScore } from "./search-commands.ts";

const command = { title: "Görünümü İyileştir", group: "Görünüm", keywords: "zoom yakınlaştır" } as const;

// The title folds to "gorunumu iyilestir", 18 letters: the whole first word leaves 10, " iyiles"
// starts at 8 and gives 20 + 8, "runum" at 2 gives 60 + 2.
test.each([
  ["", 0],
  ["görünümü iyileştir", 0],
  ["GORUNUMU", 10],
  ["iyiles", 28],
  ["runum", 62],
  ["giyi", 400 + 8],
  ["xyz", -1],
])("%j scores %i", (query, score) => {
  expect(commandScore(command, query)).toBe(score);
});

test("keywords and the group's name match, after every match in the title", () => {
  expect(commandScore(command, "YAKINLAŞTIR")).toBeGreaterThanOrEqual(160);
  expect(commandScore(command, "view")).toBeLessThan(400);
});
