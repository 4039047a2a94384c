/*
 * Turns unknown input into a lint loop configuration within fixed limits, or undefined when it is
 * no record. Unusable parts are dropped or replaced by defaults instead of failing the whole.
 */
import { isRecord } from "../is-record.ts";
import type { LintLoopConfig } from "./project.ts";

export const lintLoopLimits = {
  commands: 8,
  commandLength: 1_000,
  maxRounds: { min: 1, max: 5, default: 3 },
  timeoutSec: { min: 10, max: 300, default: 60 },
};

/** The useful part of what a page or a settings file says about a project's checks. */
export function normalizeLintLoop(input: unknown): LintLoopConfig | undefined {
  if (!isRecord(input)) return undefined;
  // Empty commands go before the count is cut, so blanks don't use up the eight places.
  const commands = (Array.isArray(input.commands) ? input.commands : [])
    .filter((command): command is string => typeof command === "string" && !command.includes("\0"))
    .map((command) => command.trim().slice(0, lintLoopLimits.commandLength))
    .filter((command) => command !== "")
    .slice(0, lintLoopLimits.commands);
  return {
    enabled: input.enabled === true && commands.length > 0,
    commands,
    maxRounds: wholeNumber(input.maxRounds, lintLoopLimits.maxRounds),
    timeoutSec: wholeNumber(input.timeoutSec, lintLoopLimits.timeoutSec),
  };
}

function wholeNumber(value: unknown, range: { min: number; max: number; default: number }): number {
  // NaN fails both comparisons below, so the text "5" gives the default. So does a number out of
  // range: 7 rounds become 3, not 5.
  const number = Number.isInteger(value) ? Number(value) : Number.NaN;
  return number >= range.min && number <= range.max ? number : range.default;
}
