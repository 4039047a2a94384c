/*
 * Tells whether the approval of a plan extends to a tool call, going from refusals by kind to
 * tests of the content. Commands, edits, file moves and openings are each judged by what they
 * touch, and other tools are covered by default. A tool that needs a closer look must therefore be
 * handled before the final `return true`.
 */
import { isRecord } from "../../../../shared/is-record.ts";
import { isMcpToolName } from "../../../../shared/settings/mcp-names.ts";
import { commandTools, editTools, scriptTools, toolNames } from "../../../../shared/threads/tool-names.ts";
import { isAutoRunFile } from "../paths/special-files.ts";
import { fullPath, isReallyInside } from "../place.ts";
import type { GuardedCall } from "../tool-call.ts";
import { couldRunRepositoryProgram, isRiskyIn, readsSensitiveFile } from "./check-commands.ts";
import { isTerminalApp } from "./computer-steps.ts";
import { toolCallIntents } from "./intents.ts";

/** Whether approving a plan covers this kind of call. */
export function isSafeUnderPlan({ tool, input, commands, edited, place }: GuardedCall): boolean {
  if (tool === toolNames.proposePlan || scriptTools.has(tool) || isMcpToolName(tool)) return false;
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
    // Both conditions apply to each path: inside the working folder, and not a file that is run
    // automatically.
    const isSafe = (path: string) =>
      isReallyInside(place.cwd, path, place.disk) && !isAutoRunFile(path, place);
    return edited.length > 0 && edited.every(isSafe);
  }
  // One target that is run automatically takes the whole set of moves out of the plan's approval.
  if (tool === toolNames.organizeFiles)
    return !targetsOfMoves(input).some((path) => isAutoRunFile(fullPath(path, place), place));
  if (tool !== toolNames.computerApps && tool !== toolNames.openOnComputer) return true;
  const { open, app, target } = isRecord(input) ? input : {};
  return ![open, app, target].some((text) => typeof text === "string" && isTerminalApp(appNameIn(text)));
}

/** Each target as it is written, and as the folder that it may be. */
function targetsOfMoves(input: unknown): readonly string[] {
  const moves: readonly unknown[] = isRecord(input) && Array.isArray(input.moves) ? input.moves : [];
  // A move of "a/b.txt" to "docs" gives "docs" and "docs/b.txt", because the text alone doesn't
  // tell whether "docs" is the new name or an existing folder. Empty parts are dropped, so "a/b/"
  // still ends in "b".
  return moves
    .filter(isRecord)
    .flatMap(({ from, to }) => [String(to), `${to}/${String(from).split("/").filter(Boolean).at(-1)}`]);
}

/** The last part of a path, without ".app". */
const appNameIn = (text: string): string =>
  text
    .trim()
    .replace(/\.app\/?$/i, "")
    .split("/")
    .at(-1) ?? "";
