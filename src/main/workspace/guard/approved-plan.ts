/*
 * Decides whether one tool call falls under the agreement a person gives to a plan. Kinds that are
 * never covered are turned away first, then commands, edits and openings each get their own test,
 * and what is left counts as covered. Every command and every edited path has to pass, so a single
 * bad one decides for the whole call.
 */
import { isRecord } from "../../../shared/is-record.ts";
import { isMcpToolName } from "../../../shared/settings/mcp-names.ts";
import { commandTools, editTools, scriptTools } from "../../../shared/threads/tool-names.ts";
import { couldRunRepositoryProgram, isRiskyIn, readsSensitiveFile } from "./check-commands.ts";
import { isTerminalApp } from "./computer-steps.ts";
import { toolCallIntents } from "./intents.ts";
import { isReallyInside } from "./place.ts";
import { isAutoRunFile } from "./special-files.ts";
import type { ToolCall } from "./tool-call.ts";

/** The call is of the kind that a person agrees to together with a plan. */
export function isSafeUnderPlan({ tool, input, commands, edited, place }: ToolCall): boolean {
  if (tool === "propose_plan" || scriptTools.has(tool) || isMcpToolName(tool)) return false;
  if (toolCallIntents(tool, input).includes("delete")) return false;
  if (commandTools.has(tool)) {
    return !commands.some(
      (command) =>
        isRiskyIn(command, place) ||
        readsSensitiveFile(command, place) ||
        couldRunRepositoryProgram(command, place),
    );
  }
  if (editTools.has(tool)) {
    const isSafe = (path: string) =>
      isReallyInside(place.cwd, path, place.disk) && !isAutoRunFile(path, place);
    // The length is tested because `every` is true for an empty list, and an edit with no known
    // target must not be covered.
    return edited.length > 0 && edited.every(isSafe);
  }
  if (tool !== "computer_apps" && tool !== "open_on_computer") return true;
  const { open, app, target } = isRecord(input) ? input : {};
  // "/Applications/Utilities/Terminal.app" is cut to "Terminal" before the comparison.
  return ![open, app, target].some((text) => typeof text === "string" && isTerminalApp(appNameIn(text)));
}

/** The last part of a path, without ".app". */
const appNameIn = (text: string): string =>
  text
    .trim()
    .replace(/\.app\/?$/i, "")
    .split("/")
    .at(-1) ?? "";
