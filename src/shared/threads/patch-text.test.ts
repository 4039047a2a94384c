import { expect, test } from "vitest";
import { editedPaths, patchHeaders, patchText } from "./patch-text.ts";

test("a patch names its files, moved ones last, then the input's own fields follow", () => {
  const patch = "*** Add File: a\r\n+x\n*** Update File:  b c \n*** Move to: d\n*** Delete File: e";
  expect(patchHeaders(patch)).toEqual([
    { action: "Add", path: "a" },
    { action: "Update", path: "b c" },
    { action: "Move", path: "d" },
    { action: "Delete", path: "e" },
  ]);
  expect(editedPaths({ patch, path: "f", file_path: "g", target_file: 1 })).toEqual([
    ..."a,b c,e,d,f,g".split(","),
  ]);
  // The system ends a file name at no other character than the one that ends the line.
  expect(editedPaths("*** Add File: a\r/../../b\u2028c")).toEqual(["a\r/../../b\u2028c"]);
  expect(patchText({ input: "one", patch: "two" })).toBe("one");
});
