/*
 * Checks which advice a failure text leads to, with "none" standing for null. The rows cover JSON
 * and plain details, repeated advice, and texts without the expected opening or entries.
 */
import { expect, test } from "vitest";
import { summarizeToolFailures } from "./tool-failures.ts";

/**
 * Contains both a code and a word that knownCauses looks for, so the rows using it fail if the
 * hint is not cut off first.
 */
const hint = "If this failed with an authorization error (-1743): Automation / Accessibility";

test.each([
  [
    'Error: 2 tool call(s) failed: [computer_act] {"error":"[x] is not allowed to send keystrokes"} [browser_click] {"message":"gone"}',
    /^Tavrino can't control the mouse.* The browser step did not work\.$/,
  ],
  [
    `1 tool call(s) failed: [computer_screenshot] Screen Recording is off. ${hint}`,
    /^Tavrino can't see the screen/,
  ],
  [
    `1 tool call(s) failed: [run_applescript] syntax error\n${hint}`,
    /^Tavrino could not complete that action/,
  ],
  ["hata: 2 tool call(s) failed: [editor] {} [apply_patch] {}", /^The file change could not be applied\.$/],
  ["1 tool call(s) failed: nothing", /^none$/],
  ["The call failed: [editor] {}", /^none$/],
])("%s", (text, expected) => {
  expect(summarizeToolFailures(text) ?? "none").toMatch(expected);
});
