/*
 * Pins down with tables of addresses how links in an answer are read: which addresses survive the
 * URL policy, which text counts as openable, and which links name a project file. The functions
 * under test take strings and keep no state, so each row stands alone.
 */
import { expect, test } from "vitest";
import { isInlinedPicture, linkUrlPolicy } from "./link-url-policy.ts";
import { fileUrlToPath, isTarget, projectFileOf } from "./open-target.ts";

// Web, mail, file and "#" addresses come back trimmed but still encoded; the others are decoded
// first and judged after. That order is why "%6Aavascript:alert(1)" ends up empty: its scheme
// shows only once decoded. "/tmp/100%" can't be decoded and stays as written.
test.each([
  [" HTTPS://example.org/a ", "HTTPS://example.org/a"],
  ["mailto:ada@example.org", "mailto:ada@example.org"],
  ["file:///tmp/a%20b", "file:///tmp/a%20b"],
  ["~/a.txt", "~/a.txt"],
  ["/tmp/r%C3%A9sum%C3%A9%202.pdf", "/tmp/résumé 2.pdf"],
  ["/tmp/100%", "/tmp/100%"],
  ["%6Aavascript:alert(1)", ""],
  ["#part", "#part"],
  ["docs/notes.md", "docs/notes.md"],
  ["javascript:alert(1)", ""],
  ["data:text/html,x", ""],
  ["ftp://example.org", ""],
  ["vscode://file/x", ""],
  ["main.test.ts:12", "main.test.ts:12"],
  ["tel:12", ""],
  ["example.com:8080", ""],
  ["192.168.0.1:8080/status", ""],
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

test.each([
  ["src/a.ts", { path: "src/a.ts" }],
  ["./src/a.ts#L12-L20", { path: "src/a.ts", line: 12 }],
  ["docs/my notes.md#usage", { path: "docs/my notes.md" }],
  ["src/a.ts:12", { path: "src/a.ts", line: 12 }],
  ["a.ts:12:5", { path: "a.ts", line: 12 }],
  ["/home/ada/app/src/a.ts:12-20", { path: "src/a.ts", line: 12 }],
  ["/home/ada/app/src/a.ts", undefined],
  ["/tmp/a.ts", undefined],
  ["~/a.ts", undefined],
  ["file:///tmp/a.ts", undefined],
  ["mailto:ada@example.org", undefined],
])("the link %j names the project file %j", (address, expected) => {
  expect(projectFileOf(address, "/home/ada/app")).toEqual(expected);
});

test("the path of a file address is shown decoded", () => {
  expect(fileUrlToPath("file:///tmp/a%20b.txt")).toBe("/tmp/a b.txt");
  // A lone "%" makes decoding throw, so the whole address comes back, scheme included.
  expect(fileUrlToPath("file:///tmp/100%")).toBe("file:///tmp/100%");
  expect(fileUrlToPath("/tmp/a%20b")).toBe("/tmp/a%20b");
});

test("only pictures are inlined", () => {
  expect(isInlinedPicture("data:image/png;base64,AA==")).toBe(true);
  expect(isInlinedPicture("data:text/html,<script>")).toBe(false);
  expect(isInlinedPicture("data:image/svg+xml,<svg/>")).toBe(false);
});
