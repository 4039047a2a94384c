/*
 * Checks which text of a tool call's update is shown as its result: a fence around the whole
 * output goes, separate blocks keep theirs, and a terminal entry adds nothing.
 */
import { expect, test } from "vitest";
import { resultText } from "./agent-call.ts";

test.each([
  ["a command of Claude Code", "```console\na.txt\n```js\n```", "a.txt\n```js"],
  ["a file of Claude Code", "````\n```js\nx\n```\n````", "```js\nx\n```"],
  ["Markdown of an MCP server", "```\na\n```\nor\n```\nb\n```", "```\na\n```\nor\n```\nb\n```"],
])("the output of %s is shown as it was", (_, sent, shown) => {
  expect(
    resultText({ toolCallId: "a", content: [{ type: "content", content: { type: "text", text: sent } }] }),
  ).toBe(shown);
});

test("a command of Codex that prints nothing has no output", () => {
  expect(resultText({ toolCallId: "a", content: [{ type: "terminal", terminalId: "call_3" }] })).toBe("");
});
