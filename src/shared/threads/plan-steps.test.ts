/*
 * Checks that untyped input becomes a plan within its limits, and that entries without a usable
 * title are dropped.
 */
import { expect, test } from "vitest";
import { normalizePlanSteps } from "./plan-steps.ts";

test("an edited plan keeps what is a step, in its limits", () => {
  const steps = [
    { title: "  Read\n the code ", status: "done", detail: "\r\n  one\r\ntwo \r\n", extra: 1 },
    { title: "Write", status: "half", detail: "  \n" },
    { title: " " },
    "no step",
  ];
  // Blank lines before the detail go, but the indent of its first line stays. An unknown status
  // becomes "pending".
  expect(normalizePlanSteps(steps)).toEqual([
    { title: "Read the code", status: "done", detail: "  one\ntwo" },
    { title: "Write", status: "pending" },
  ]);
  const many = Array.from({ length: 30 }, () => ({ title: "x".repeat(300) }));
  expect(normalizePlanSteps(many)).toHaveLength(24);
  expect(normalizePlanSteps(many)[0]?.title).toHaveLength(240);
  expect(normalizePlanSteps("text")).toEqual([]);
});
