import { expect, test } from "vitest";
import { isInlinedPicture, linkUrlPolicy } from "./link-url-policy.ts";
import { fileUrlToPath, isTarget } from "./open-target.ts";

test.each([
  [" HTTPS://example.org/a ", "HTTPS://example.org/a"],
  ["mailto:ada@example.org", "mailto:ada@example.org"],
  ["file:///tmp/a%20b", "file:///tmp/a%20b"],
  ["~/a.txt", "~/a.txt"],
  ["#part", "#part"],
  ["docs/notes.md", "docs/notes.md"],
  ["javascript:alert(1)", ""],
  ["data:text/html,x", ""],
  ["ftp://example.org", ""],
  ["vscode://file/x", ""],
])("the address %j of a link becomes %j", (address, expected) => {
  expect(linkUrlPolicy(address)).toBe(expected);
});

test.each([
  ["~/Desktop/report.pdf", true],
  ["/tmp/out.png", true],
  ["https://example.org", true],
  ["file:///var/a", true],
  ["/etc/hosts", false],
  ["./out.png", false],
  ["~", false],
  ["/users/ada/a", false],
  ["/tmp/a and more", false],
])("code that says only %j can be opened: %s", (text, expected) => {
  expect(isTarget(text)).toBe(expected);
});

test("the path of a file address is shown decoded", () => {
  expect(fileUrlToPath("file:///tmp/a%20b.txt")).toBe("/tmp/a b.txt");
  expect(fileUrlToPath("file:///tmp/100%")).toBe("file:///tmp/100%");
  expect(fileUrlToPath("/tmp/a%20b")).toBe("/tmp/a%20b");
});

test("only pictures are inlined", () => {
  expect(isInlinedPicture("data:image/png;base64,AA==")).toBe(true);
  expect(isInlinedPicture("data:text/html,<script>")).toBe(false);
});
