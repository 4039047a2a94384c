/*
 * Feeds three NUL-terminated names through inWholeNames at every chunk size, from single bytes to
 * the whole buffer, and expects toNames to give the same list.
 */
import { expect, test } from "vitest";
import { inWholeNames, toNames } from "./file-names.ts";

test("names stay whole wherever the output is cut into chunks", () => {
  const output = Buffer.from("a.txt\0a long name\0b\0");
  for (let size = 1; size <= output.length; size++) {
    const names: string[] = [];
    const read = inWholeNames((portion) => names.push(...toNames(portion)));
    for (let at = 0; at < output.length; at += size) read(output.subarray(at, at + size));
    expect(names).toEqual(["a.txt", "a long name", "b"]);
  }
});
