/**
 * Parses any shell text for the commands that it could run, including those in substitutions, subshells and
 * texts passed to another shell. It serves rules that look for danger, so it never fails, and where shells
 * differ it reports too much rather than too little.
 */

import { memoizeLatest } from "../../../../shared/memoize.ts";
import { codeInArguments } from "./code-in-arguments.ts";
import type { ShellCommand } from "./command-words.ts";
import { type ShellCode, ShellReader } from "./shell-reader.ts";

/** Beyond this nesting depth the text is read as the words of one command. */
const maxDepth = 8;

/** Several rules ask for the same text, one after another. */
export const shellCommands = memoizeLatest((text: string) => readCommands({ text, previous: undefined }, 0));

function readCommands({ text, previous }: ShellCode, depth: number): readonly ShellCommand[] {
  if (depth > maxDepth) return [looseCommand(text)];
  const { commands, codes: substitutions, inputs } = new ShellReader(text, { previous }).readAll();
  const codes = [...substitutions, ...codeInArguments(commands, inputs)];
  return codes.length === 0
    ? commands
    : [...commands, ...codes.flatMap((code) => readCommands(code, depth + 1))];
}

function looseCommand(text: string): ShellCommand {
  const words = text.split(/[\s'"`$()|&;<>\\]+/).filter(Boolean);
  return {
    words: words.map((word) => ({ text: word, glob: false, dynamic: false, splits: false })),
    redirects: [],
  };
}
