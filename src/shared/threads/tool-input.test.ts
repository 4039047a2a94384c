/*
 * Checks the paths and addresses found in tool inputs of various shapes, including the order of
 * the results. One entry that can't be understood makes the whole answer undefined, not a shorter
 * list.
 */
import { expect, test } from "vitest";
import { addressesToFetch, pathsToRead } from "./tool-input.ts";

/**
 * nested(2) is [["a"]]. A string four lists deep is still found; a fifth level is refused.
 */
const nested = (levels: number): unknown => (levels === 0 ? "a" : [nested(levels - 1)]);

test.each<[unknown, readonly string[] | undefined]>([
  ["a", ["a"]],
  [{ files: [{ path: "a" }, { file: "b" }], path: "c" }, ["c", "a", "b"]],
  [{ files: [{ path: "a" }, { name: "b" }] }, undefined],
  [{ path: "a", paths: null }, undefined],
  [{ paths: [] }, undefined],
  [nested(4), ["a"]],
  [nested(5), undefined],
])("the paths read by %j", (input, expected) => {
  expect(pathsToRead(input)).toEqual(expected);
});

test.each<[unknown, readonly string[] | undefined]>([
  [{ requests: [{ url: "a" }, "b"] }, ["a", "b"]],
  [{ url: "a" }, ["a"]],
  [["a", {}], undefined],
  [{ requests: [] }, undefined],
  ["a", undefined],
])("the addresses fetched by %j", (input, expected) => {
  expect(addressesToFetch(input)).toEqual(expected);
});
