/** Finds what the input of a tool call says. Models nest it in unexpected ways. */
import { isRecord } from "../../../shared/is-record.ts";
import type { ToolItem } from "../../../shared/threads/thread-items.ts";
import { commandTools, toolNames } from "../../../shared/threads/tool-names.ts";

const maxDepth = 4;

/** The texts that stand under one of the keys, anywhere in the input. */
export function collectInputStrings(input: unknown, keys: readonly string[], depth = 0): readonly string[] {
  if (depth > maxDepth) return [];
  if (Array.isArray(input)) return input.flatMap((element) => collectInputStrings(element, keys, depth + 1));
  if (!isRecord(input)) return [];
  return Object.entries(input).flatMap(([key, value]) => {
    if (!keys.includes(key)) return collectInputStrings(value, keys, depth + 1);
    if (typeof value === "string") return [value];
    if (!Array.isArray(value)) return collectInputStrings(value, keys, depth + 1);
    return value.flatMap((element) =>
      typeof element === "string" ? [element] : collectInputStrings(element, keys, depth + 1),
    );
  });
}

export const firstInputString = (input: unknown, keys: readonly string[]): string =>
  collectInputStrings(input, keys)[0] ?? "";

/** The whole command of a call, one line for each of several. */
export function commandText({ input }: Pick<ToolItem, "input">): string {
  if (typeof input === "string") return input;
  if (!isRecord(input)) return "";
  const { commands, command } = input;
  if (Array.isArray(commands)) return commands.filter((line) => typeof line === "string").join("\n");
  return typeof command === "string" ? command : "";
}

/** The input for a person to read, whole. */
export function toolInputText(input: unknown, toolName = ""): string {
  if (typeof input === "string") return input;
  if (commandTools.has(toolName)) {
    const commands = collectInputStrings(input, ["command", "commands"]);
    if (commands.length > 0) return commands.map((command) => `$ ${command}`).join("\n");
  }
  if (toolName === toolNames.computerScript) {
    const code = firstInputString(input, ["code"]);
    if (code) return code;
  }
  const steps = toolName === toolNames.computerAct && isRecord(input) ? input.steps : undefined;
  if (Array.isArray(steps) && steps.length === 1) return JSON.stringify(steps[0], null, 2);
  return firstInputString(input, ["input", "patch"]) || (JSON.stringify(input, null, 2) ?? "");
}
