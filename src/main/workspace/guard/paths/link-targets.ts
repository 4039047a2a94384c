/*
 * Rewrites the targets of symbolic `ln` commands with more than one operand, and hands the words
 * of other commands back as they came.
 */
import { dirname } from "node:path";
import { fullPath } from "../place.ts";
import { findProgram, type ShellWord } from "../shell/command-words.ts";
import type { LocatedCommand } from "../shell/located-commands.ts";

/** Returns the words of `ln -s ../a b/c` with "b/../a", because a link's target counts from the link's folder. */
export function withLinkTargets(command: LocatedCommand): readonly ShellWord[] {
  const { words, programPlaces } = command;
  const at = findProgram(command, (name) => name === "ln");
  const args = at < 0 ? [] : words.slice(at + 1);
  const operands = args.filter(({ text }) => !text.startsWith("-"));
  const link = operands.length > 1 ? operands.at(-1) : undefined;
  if (!link || !args.some(({ text }) => /^(?:-[a-zA-Z]*s|--symbolic$)/.test(text))) return words;
  // An existing folder gets the link inside it: with folder b, `ln -s ../a b` yields "b/../a".
  // Otherwise b is the link's own name, its folder is ".", and the target becomes "./../a".
  const isFolder = programPlaces.some(
    (place) => place.disk.entry(fullPath(link.text, place))?.kind === "folder",
  );
  const folder = isFolder ? link.text : dirname(link.text);
  const isRelative = ({ text }: ShellWord) => /^[^~/\0]/.test(text);
  return words.map((word) =>
    word !== link && operands.includes(word) && isRelative(word)
      ? { ...word, text: `${folder}/${word.text}` }
      : word,
  );
}
