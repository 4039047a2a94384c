/*
 * Checks how tool calls are put into words, with two tables of cases. The first passes a tool name
 * and an input to describeToolCall and compares the finished wording, the running wording and the
 * detail. Those are translated texts, so a change of wording breaks the cases as surely as a
 * change of logic. The second compares the text that toolInputText makes of an input.
 */
import { expect, test } from "vitest";
import type { ToolItem } from "../../../shared/threads/thread-items.ts";
import { describeToolCall } from "./describe-tool-call.ts";
import { toolInputText } from "./tool-input.ts";

/**
 * Paths below this folder lose it in the details.
 */
const root = "/home/ada/app";
/**
 * A finished call by default; more is spread last, so it can override any of the fields.
 */
const call = (toolName: string, input: unknown, more: Partial<ToolItem> = {}): ToolItem => ({
  kind: "tool",
  id: "1",
  toolName,
  input,
  status: "done",
  ...more,
});

/**
 * One file lies inside root and one outside, hence a shortened and a whole path in the expected
 * detail.
 */
const patch = `*** Update File: ${root}/src/a.ts\n+x\n*** Add File: /elsewhere/b.ts`;
/**
 * Wraps an object in depth arrays: nested(2) is [[{ path }]]. Four layers still yield deep.ts
 * while five give the fallback word, which pins how deep the search for strings goes.
 */
const nested = (depth: number): unknown => (depth === 0 ? { path: "deep.ts" } : [nested(depth - 1)]);

test.each([
  ["computer_screenshot", {}, "Looked at the screen", "Looking at the screen", ""],
  [
    "open_on_computer",
    { target: "https://www.example.org/x" },
    "Opened example.org",
    "Opening example.org",
    "",
  ],
  ["use_skill", { skillName: "testing" }, "Skill: testing", "Loading skill: testing", "testing"],
  ["read_files", { files: [{ path: `${root}/a.ts` }, "b.ts"] }, "Read", "Reading files", "a.ts, b.ts"],
  ["read_files", nested(4), "Read", "Reading files", "deep.ts"],
  ["read_files", nested(5), "Read", "Reading files", "files"],
  ["read_file", { path: "a.ts" }, "read_file", "read_file running", ""],
  ["search_codebase", { queries: ["a", "b"] }, "Searched", "Searching codebase", "a, b"],
  ["run_commands", { commands: ["a", "b"] }, "Command", "Running command", "a && b"],
  ["run_commands", undefined, "Command", "Running command", "shell command"],
  [
    "execute_command",
    { command: "python plot.py > chart.png" },
    "Created an image with code",
    "Running command",
    "chart.png",
  ],
  ["apply_patch", { input: patch }, "Edited", "Editing files", "src/a.ts, /elsewhere/b.ts"],
  ["write_to_file", { path: `${root}/c.ts` }, "Edited", "Editing files", "c.ts"],
  ["organize_files", { moves: [1, 2] }, "Moved files", "Moving files", "2 moves"],
  ["browser_type", { ref: "e4", text: "hello" }, "Typed", "Typing", 'e4 · "hello"'],
  ["browser_click", { x: 10, y: 20 }, "Clicked", "Clicking", "(10, 20)"],
  ["browser_viewport", { width: 390, height: 844 }, "Changed page size", "Changing page size", "390×844"],
  ["browser_unknown", {}, "browser_unknown", "browser_unknown running", ""],
  ["mcp__a__b__c", {}, "MCP · a", "Running MCP (a)", "b__c"],
  ["mcp____x", {}, "MCP · mcp", "Running MCP (mcp)", "mcp____x"],
])("%s with %j", (toolName, input, verb, active, detail) => {
  // toMatchObject passes over fields that aren't listed, so the icon isn't compared.
  expect(describeToolCall(call(toolName, input), root)).toMatchObject({ verb, active, detail });
});

test.each([
  ["run_commands", { commands: ["a", "b"] }, "$ a\n$ b"],
  ["computer_script", { title: "t", code: "app('Notes')" }, "app('Notes')"],
  ["computer_act", { steps: [{ action: "click" }] }, '{\n  "action": "click"\n}'],
  ["apply_patch", { patch: "+x" }, "+x"],
  ["other", { a: 1 }, '{\n  "a": 1\n}'],
  ["other", undefined, ""],
])("the input of %s is read as text", (toolName, input, expected) => {
  expect(toolInputText(input, toolName)).toBe(expected);
});
