/*
 * Checks the text that approvalDetail makes of an input: a line for each command, joined paths, a
 * bare address, nothing, or indented JSON.
 */
import { expect, test } from "vitest";
import { approvalDetail } from "./approval-detail.ts";

test.each([
  ["run_commands", { commands: ["ls", "rm a"] }, "$ ls\n$ rm a"],
  ["read_files", { paths: ["/a", "/b"] }, "/a, /b"],
  ["browser_navigate", { url: "https://example.com" }, "https://example.com"],
  ["computer_screenshot", {}, ""],
  ["upload", { path: "a", to: "b" }, '{\n  "path": "a",\n  "to": "b"\n}'],
])("%s with %j is shown as %j", (toolName, input, detail) => {
  expect(approvalDetail({ toolName, input })).toBe(detail);
});
