/*
 * Checks which intents are found in tool calls, and in which order. The first table sends shell
 * commands through the tool that runs them, the second covers patches and steps in programs.
 */
import { expect, test } from "vitest";
import { type Intent, toolCallIntents } from "./intents.ts";

// Most rows hide a removal behind a wrapper, a variable, a function or another shell. The last
// ones hold the same words as mere data, such as a commit message, and must give nothing.
test.each<[string, readonly Intent[]]>([
  ["sudo rm x", ["delete"]],
  ["sudo -u root rm x", ["delete"]],
  ["ls | xargs -0 rm", ["delete"]],
  ["a && /bin/rm b", ["delete"]],
  ["'rm' x", ["delete"]],
  ["A=b rm x", ["delete"]],
  ["A=rm; $A x", ["delete"]],
  ["function tidy { rm x; }; tidy", ["delete"]],
  ["coproc rm x", ["delete"]],
  ["eval 'A=b rm x'", ["delete"]],
  ["if true; then rm x; fi", ["delete"]],
  ["bash -c 'rm x'", ["delete"]],
  ["find . -name x -delete", ["delete"]],
  ["find . -exec rm {} +", ["delete"]],
  ["git clean -fd", ["delete"]],
  ["rd /s /q x & DEL y", ["delete"]],
  ["git -C a rm b", ["delete"]],
  ["mv a ~/.Trash/", ["delete"]],
  ["git commit -m x && git push", ["push"]],
  ["git --no-pager -C a push", ["push"]],
  ["rm x; git push; rm y", ["delete", "push"]],
  ["echo rm x", []],
  ["git commit -m 'rm x'", []],
  ["farm x", []],
])("%s intends %j", (command, expected) => {
  // Deleting is looked for before pushing within a command, and repeated intents are dropped.
  expect(toolCallIntents("run_commands", { commands: [command] })).toEqual(expected);
});

const step = (app: string, ...steps: readonly object[]) => ({ app, steps });
const key = (text: string) => ({ action: "key", key: text });
/**
 * The outer spaces show that the text is trimmed before it is taken for an address.
 */
const address = { action: "type", text: " https://a.example/b " };

// The rows with Return differ in one detail each: the program, a modifier, the typed text or the
// label of its field. The "computer_action" row has no program, so its Return counts as sending.
test.each<[string, unknown, readonly Intent[]]>([
  ["apply_patch", { patch: "*** Add File: a\n*** Delete File: b" }, ["delete"]],
  ["computer_act", step("Finder", { action: "menu", path: ["File", "Çöp Sepetine Taşı"] }), ["delete"]],
  ["computer_act", step("Finder", { label: "SİL" }), ["delete"]],
  ["computer_act", step("Finder", key("cmd + delete")), ["delete"]],
  ["computer_act", step("Mail", { label: "Send" }, { label: "Delete" }), ["send", "delete"]],
  ["computer_act", step("Mail", { label: "Sendmail" }), []],
  ["computer_act", step("Mail", key("Return")), ["send"]],
  ["computer_act", step("Notes", key(" return ")), []],
  ["computer_act", step("Notes", key("cmd+return")), ["send"]],
  ["computer_act", step("Safari", key("cmd+l"), address, key("return")), []],
  ["computer_act", step("Safari", { ...address, label: "Search bar" }, key("return")), []],
  ["computer_act", step("Safari", { ...address, label: "Message" }, key("return")), ["send"]],
  ["computer_act", step("Safari", key("cmd+l"), { action: "type", text: "hi" }, key("return")), ["send"]],
  ["computer_action", { action: "key", keys: "enter" }, ["send"]],
  ["computer_act", { steps: "x" }, []],
  ["read_file", "rm x", []],
])("%s with %j intends %j", (tool, input, expected) => {
  expect(toolCallIntents(tool, input)).toEqual(expected);
});
