/*
 * Checks the mode a plan is carried out in and the text the agent gets for it.
 */
import { expect, test } from "vitest";
import type { AgentMode } from "../../../shared/settings/preferences.ts";
import { modeAfterPlan, planExecutionPrompt } from "./plan-execution.ts";

// The rows cover a usable preference, a preference that only plans, full access, which falls back
// to "ask", and two current modes that are kept whatever is preferred.
test.each<[AgentMode, AgentMode, AgentMode]>([
  ["plan", "edits", "edits"],
  ["plan", "plan", "ask"],
  ["question", "full", "ask"],
  ["debug", "auto", "debug"],
  ["full", "ask", "full"],
])("a plan made in %s mode, with %s preferred, is carried out in %s mode", (current, preferred, mode) => {
  expect(modeAfterPlan(current, preferred)).toBe(mode);
});

test("the agent gets the steps with what is done and with their details", () => {
  const lines = planExecutionPrompt([
    { title: "Read the code", status: "done" },
    { title: "Change it", status: "pending", detail: "Only the parser.\r\nKeep its tests." },
  ]).split("\n");
  // The first and last line are the translated intro and outro, so their wording is left out of
  // the check.
  expect(lines.slice(1, -1)).toEqual([
    "",
    "1. [x] Read the code",
    "2. [ ] Change it",
    "   Only the parser.",
    "   Keep its tests.",
    "",
  ]);
});
