/*
 * Guards what the compiler doesn't check in the table of operations: that no function name or
 * channel occurs twice across its groups.
 */
import { expect, test } from "vitest";
import { operationGroups } from "./operations.ts";

test("each function has a name and a channel of its own", () => {
  const rows = Object.values(operationGroups).flatMap((group) => Object.entries(group));
  // `indexOf` finds the first place of a name, so a later occurrence differs from its own index
  // and is kept: a, b, a gives a. The failure then shows the repeated name itself.
  const repeated = (names: readonly string[]) => names.filter((name, index) => names.indexOf(name) !== index);
  expect(repeated(rows.map(([name]) => name))).toEqual([]);
  expect(repeated(rows.map(([, { channel }]) => channel))).toEqual([]);
});
