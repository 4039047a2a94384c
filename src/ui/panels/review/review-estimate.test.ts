/*
 * Checks the review estimate at its edges: no characters, input beyond the cap, and a missing
 * price or model.
 */
import { expect, test } from "vitest";
import type { Model } from "../../../shared/account/models.ts";
import { estimateReviewCost } from "./review-estimate.ts";

const model = (inputPerMillion: number | null, outputPerMillion: number | null) =>
  ({ inputPerMillion, outputPerMillion }) as Model;

// With 100,000 characters, 60,000 + 1,200 are counted; divided by 3.8 and rounded up, that is
// 16,106 tokens.
test.each([
  ["nothing", 0, model(1, null), 316 / 1e6],
  ["a long diff, of which only a part is sent", 100_000, model(1, 0), 16_106 / 1e6],
  ["answers alone", 500, model(null, 10), 7_000 / 1e6],
  ["no price", 500, model(null, null), null],
  ["no model", 500, undefined, null],
])("the estimate for %s", (_name, chars, reviewer, expected) => {
  expect(estimateReviewCost(chars, reviewer)).toBe(expected);
});
