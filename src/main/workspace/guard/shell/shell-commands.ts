/**
 * Reads any shell text for the commands that it could run, also those in substitutions, subshells and
 * texts that are handed to another shell. It serves rules that look for something dangerous, so it
 * never gives up, and where shells differ it sees rather too much than too little.
 */
import { rememberLatest } from "../../../../shared/remember.ts";
import { codeInArguments } from "./code-in-arguments.ts";
import { ShellReader } from "./shell-reader.ts";

export interface ShellCommand {
  /** The program and its arguments, with assignments and words such as "if" or "sudo" before it. */
  readonly words: readonly ShellWord[];
  /** Files that the shell itself opens. */
  readonly redirects: readonly Redirect[];
}

export interface ShellWord {
  /** Without quotes and escapes. An expansion stays as it is written: "$HOME/a". */
  readonly text: string;
  /** Holds a wildcard that counts. */
  readonly glob: boolean;
  /** Holds an expansion. */
  readonly dynamic: boolean;
  /** The expansion stands outside of quotes: blanks in its value make several words of it. */
  readonly splits: boolean;
}

export interface Redirect {
  readonly writes: boolean;
  readonly target: ShellWord;
}

/** Deeper than anybody nests. What lies below is taken for the words of one command. */
const maxDepth = 8;

/** Several rules ask for the same text, one after another. */
export const shellCommands = rememberLatest((text: string) => readCommands(text, 0));

function readCommands(text: string, depth: number): readonly ShellCommand[] {
  if (depth > maxDepth) return [looseCommand(text)];
  const { commands, codes: substitutions, inputs } = new ShellReader(text).readAll();
  const codes = [...substitutions, ...codeInArguments(commands, inputs)];
  return codes.length === 0
    ? commands
    : [...commands, ...codes.flatMap((code) => readCommands(code, depth + 1))];
}

/** They run the program that stands somewhere behind them. */
const wrappers: ReadonlySet<string> = new Set(
  "sudo doas env command builtin exec nice nohup time timeout xargs stdbuf setsid busybox".split(" "),
);
const notYetProgram = /^(?:\w+=.*|if|then|else|elif|do|while|until|!|\{)$/s;

/**
 * Where among the words one of these programs stands and runs; -1 when it doesn't. Behind a program such as
 * "sudo" every word counts, because its options may have values.
 */
export function findProgram(
  { words }: Pick<ShellCommand, "words">,
  isOne: (name: string) => boolean,
): number {
  let isWrapped = false;
  for (const [index, { text }] of words.entries()) {
    const name = programName(text);
    if (isOne(name)) return index;
    if (wrappers.has(name)) isWrapped = true;
    else if (!isWrapped && !notYetProgram.test(text)) return -1;
  }
  return -1;
}

/** The name without its folder. */
export const programName = (word: string): string => word.slice(word.lastIndexOf("/") + 1);

function looseCommand(text: string): ShellCommand {
  const words = text.split(/[\s'"`$()|&;<>\\]+/).filter(Boolean);
  return {
    words: words.map((word) => ({ text: word, glob: false, dynamic: false, splits: false })),
    redirects: [],
  };
}
