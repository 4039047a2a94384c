/*
 * Checks how the cheapest model is chosen: by weighted price, then by preference, then by order in
 * the list.
 */
import { expect, test } from "vitest";
import { cheapestModel } from "./cheapest-model.ts";
import type { Model } from "./models.ts";

const model = (id: string, inputPerMillion: number | null, outputPerMillion: number | null): Model => ({
  id,
  name: id,
  provider: "",
  context: null,
  capacity: null,
  inputPerMillion,
  outputPerMillion,
  cachedInputPerMillion: null,
});

// With input counted three times, "a" costs 2 * 3 + 1 = 7 and "b" 1 * 3 + 3 = 6. The equal pairs
// both come to 6. In the last row one model lacks a price and two are ruled out by their ids.
test.each<[string, readonly Model[], string | undefined]>([
  ["reading counts three times", [model("a", 2, 1), model("b", 1, 3)], "b"],
  ["a free one is the cheapest", [model("a", 1, 1), model("free", 0, 0)], "free"],
  ["of equal ones the preferred", [model("a", 1, 3), model("mine", 2, 0)], "mine"],
  ["of equal ones the first", [model("a", 1, 3), model("b", 2, 0)], "a"],
  [
    "only priced models that chat",
    [model("a", null, 1), model("Text-Embed", 0, 0), model("dalle", 0, 0)],
    undefined,
  ],
])("%s", (_, models, expected) => {
  expect(cheapestModel(models, "mine")?.id).toBe(expected);
});
