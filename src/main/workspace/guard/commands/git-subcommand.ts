/*
 * Finds the first word after "git" that is neither an option nor an option's value, which tells
 * "git -C src clean" from "git commit -m clean".
 */
import { programName, type ShellWord } from "../shell/command-words.ts";

const withValue: ReadonlySet<string> = new Set(
  "-c -C --git-dir --work-tree --namespace --exec-path".split(" "),
);

/** Returns the git subcommand that a command's words name, or undefined. */
export function gitSubcommand(words: readonly ShellWord[]): string | undefined {
  const git = words.findIndex((word) => programName(word.text) === "git");
  if (git < 0) return undefined;
  for (let index = git + 1; index < words.length; index++) {
    const word = words[index]?.text ?? "";
    if (!word.startsWith("-")) return word;
    // Without this skip, "git -C src clean" would give "src".
    if (withValue.has(word)) index++;
  }
  return undefined;
}
