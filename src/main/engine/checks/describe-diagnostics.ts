/*
 * Turns diagnostics into a text list of bounded length and sets it between an intro and an outro
 * to form the prompt for another round of fixing.
 */
import { translate } from "../../../shared/texts/translate.ts";
import type { Diagnostic } from "./read-diagnostics.ts";

const longestText = 6_000;
const longestMessage = 400;
const mostInPrompt = 60;

/** One line for each, as many as fit; the last line counts the rest. */
export function listDiagnostics(diagnostics: readonly Diagnostic[], most: number): string {
  const lines: string[] = [];
  let length = 0;
  for (const { file, line, column, code, message } of diagnostics.slice(0, most)) {
    const place = `${file}:${line}${column === undefined ? "" : `:${column}`}`;
    const text = `- ${place}${code === undefined ? "" : ` [${code}]`}: ${message.slice(0, longestMessage)}`;
    length += text.length + 1;
    // The first line goes in whatever its length, so a long path can't leave a list that holds
    // nothing but the count.
    if (lines.length > 0 && length > longestText) break;
    lines.push(text);
  }
  // Counts what either limit left out: of 100 short diagnostics with `most` at 60, the last line
  // speaks of 40.
  const count = diagnostics.length - lines.length;
  if (count > 0) lines.push(`- ${translate("core.lintLoop.moreErrors", { count })}`);
  return lines.join("\n");
}

/** The prompt that asks the agent to fix the errors. */
export const fixPrompt = (diagnostics: readonly Diagnostic[], round: number, maxRounds: number): string =>
  [
    translate("core.lintLoop.fixPromptIntro", { round, maxRounds }),
    "",
    listDiagnostics(diagnostics, mostInPrompt),
    "",
    translate("core.lintLoop.fixPromptOutro"),
  ].join("\n");
