/*
 * Checks both formatters at the unit boundaries, and that five gigabytes stay in megabytes for a
 * file but not for a folder.
 */
import { expect, test } from "vitest";
import { formatByteSize, formatStorageSize } from "./format-size.ts";

test.each([
  [1023, "1023 B", "1023 B"],
  [1024, "1.0 KB", "1.0 KB"],
  [1024 ** 2, "1.0 MB", "1.0 MB"],
  [5 * 1024 ** 3, "5120.0 MB", "5.00 GB"],
])("%d bytes are a file of %s and a folder of %s", (bytes, file, folder) => {
  expect([formatByteSize(bytes), formatStorageSize(bytes)]).toEqual([file, folder]);
});
