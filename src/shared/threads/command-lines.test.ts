/*
 * Checks which command lines are read from the many shapes that a tool's input can take, and how
 * arguments are quoted.
 */
import { expect, test } from "vitest";
import { commandsOfInput } from "./command-lines.ts";

// `null` counts as present, since only `undefined` is passed over; the `command` beside it is
// therefore not read.
test.each<[string, unknown, string[]]>([
  ["a text", "ls", ["ls"]],
  ["a list of texts and records", { commands: ["a", { cmd: "b", args: ["c d"] }, 5, ""] }, ["a", "b 'c d'"]],
  ["program and arguments", { command: "git", args: ["commit", "-m", "it's"] }, ["git commit -m 'it'\\''s'"]],
  ["the first field that is present", { commands: null, command: "rm -rf x" }, []],
  ["a list of inputs", [{ cmd: "a" }, "b"], ["a", "b"]],
  ["an argument that is no text", { command: { command: "head", args: ["-n", 5] } }, ["head -n 5"]],
  ["no command", { path: "a" }, []],
  ["nothing", undefined, []],
])("the command lines of %s", (_name, input, expected) => {
  expect(commandsOfInput(input)).toEqual(expected);
});
