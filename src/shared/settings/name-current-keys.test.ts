import { expect, test } from "vitest";
import { nameCurrentKeys } from "./name-current-keys.ts";

test.each([
  ["Hide (Ctrl+J)", {}, "Hide (Ctrl+J)"],
  ["Hide (Ctrl+J)", { "toggle-terminal": "CmdOrCtrl+Alt+T" }, "Hide (Ctrl+Alt+T)"],
  ["Hide (Ctrl+J)", { "toggle-terminal": "" }, "Hide"],
  ["隠す（Ctrl+J）", { "toggle-terminal": "" }, "隠す"],
])("%s with %o reads %s", (text, overrides, expected) => {
  expect(nameCurrentKeys(text, "toggle-terminal", overrides, "linux")).toBe(expected);
});
