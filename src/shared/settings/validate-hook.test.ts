/*
 * Checks that `validateHook` returns either a cleaned hook or one reason for refusal. Each wrong
 * case changes a single part of a valid hook, except the list, which is no hook at all.
 */
import { expect, test } from "vitest";
import { validateHook } from "./validate-hook.ts";

const hook = {
  projectPath: " /project ",
  event: "after_edit",
  command: " npm test ",
  timeoutSec: 30,
  enabled: true,
};

test("a hook is stored with its texts trimmed and nothing else", () => {
  // The unknown key `more` is dropped instead of being refused.
  expect(validateHook({ ...hook, id: " a ", more: 1 })).toEqual({
    ok: true,
    value: { ...hook, id: "a", projectPath: "/project", command: "npm test" },
  });
});

// 1001 characters and 301 seconds are each one over the limit. The text "30" isn't converted to a
// number.
test.each([
  [[], "Invalid hook configuration."],
  [{ ...hook, event: "on_start" }, "Invalid hook event selected."],
  [{ ...hook, projectPath: "project" }, "Select a valid project."],
  [{ ...hook, command: " " }, "Command to run cannot be empty."],
  [{ ...hook, command: "x".repeat(1001) }, "Command is invalid or too long (maximum 1000 characters)."],
  [{ ...hook, timeoutSec: 301 }, "Timeout must be an integer between 1 and 300 seconds."],
  [{ ...hook, timeoutSec: "30" }, "Timeout must be an integer between 1 and 300 seconds."],
])("a wrong hook is refused with its reason %#", (input, error) => {
  expect(validateHook(input)).toEqual({ ok: false, error });
});
