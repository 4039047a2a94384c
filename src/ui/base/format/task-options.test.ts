/*
 * Checks the rows offered for a budget and the hint that describes a model.
 */
import { expect, test } from "vitest";
import type { Model } from "../../../shared/account/models.ts";
import { budgetOptions, modelOptions } from "./task-options.ts";

// 2 is a preset already and adds no row; 3 is not, and is sorted in between 2 and 5.
test.each([
  [null, ["none", "0.25", "0.5", "1", "2", "5", "10", "25"]],
  [2, ["none", "0.25", "0.5", "1", "2", "5", "10", "25"]],
  [3, ["none", "0.25", "0.5", "1", "2", "3", "5", "10", "25"]],
])("a budget of %s is among the choices", (current, values) => {
  expect(budgetOptions(current).map(({ value }) => value)).toEqual(values);
});

test("only the person's own amount is called so", () => {
  const own = budgetOptions(3).filter(({ hint }) => hint === "Custom amount");
  expect(own).toMatchObject([{ value: "3", label: "$3.00" }]);
});

// The last row shows that a local model's hint leaves out the context size even when its capacity
// is known.
test.each<[Partial<Model>, string]>([
  [{ provider: "Acme", capacity: 200_000 }, "Acme · 200K context"],
  [{ provider: "Acme" }, "Acme"],
  [{}, ""],
  [{ provider: "Acme", capacity: 200_000, local: true }, "Your subscription · Acme"],
])("a model tells what it is: %o", (model, hint) => {
  // Starts from a model with nothing known, so each hint comes from the fields of its row alone.
  const unknown = { id: "m", name: "M", provider: "", context: null, capacity: null };
  expect(modelOptions([{ ...unknown, ...model } as Model])[0]?.hint).toBe(hint);
});
