/*
 * Checks that reviewModelId takes the first usable id in the order review model, default, listed
 * ones, passing over null and local agents; with none left it is undefined.
 */
import { expect, test } from "vitest";
import { reviewModelId } from "./review-model.ts";

test.each([
  ["careful", "usual", "first", "careful"],
  [null, "usual", "first", "usual"],
  [null, "local:claude", "first", "first"],
  ["local:codex", "usual", "first", "usual"],
  [null, null, "local:claude", undefined],
])("review model %s, default %s and first listed %s choose %s", (reviewModel, defaultModel, id, expected) => {
  expect(reviewModelId({ reviewModel, defaultModel }, [{ id }])).toBe(expected);
});
