import { findProgram, programName } from "../shell/command-words.ts";
import type { LocatedCommand } from "../shell/located-commands.ts";
import { pathsInCommand } from "./paths-in-command.ts";

const names = (text: string): ReadonlySet<string> => new Set(text.split(" "));

const whenRecursive = names("grep egrep fgrep zgrep diff cp scp");
const recursive = /^(?:-[a-zA-Z]*[rRa][a-zA-Z]*|--(?:r|archive|deref|directories=recurse).*)$/;
const programs = names(
  `${[...whenRecursive].join(" ")} tar bsdtar zip unzip 7z 7za rg ripgrep ag ack rsync rclone ditto ln mv`,
);
/** Programs whose last argument is the destination. */
const toLast = names("cp scp rsync ditto ln mv");

/**
 * Returns the real paths of the folders that the command reads, moves or links to as a whole, and so
 * including files that it doesn't name.
 */
export function wholeFolders(command: LocatedCommand): readonly string[] {
  const at = findProgram(command, (name) => programs.has(name));
  if (at < 0) return [];
  const { words, places } = command;
  const name = programName(words[at]?.text ?? "");
  const args = words.slice(at + 1);
  if (whenRecursive.has(name) && !args.some(({ text }) => recursive.test(text))) return [];
  const count = args.filter(({ text }) => !text.startsWith("-")).length;
  const hasTarget = toLast.has(name) && count > 1 && !args.some(({ text }) => /^(?:-t|--t)/.test(text));
  const taken = { ...command, words: hasTarget ? args.slice(0, -1) : args };
  const named = pathsInCommand(taken).flatMap(({ path, isPattern }) => (isPattern ? [] : path));
  // Search programs search the current folder if no other is named.
  const changedTo = count < 2 ? places.slice(1).map(({ cwd }) => cwd) : [];
  return [...named, ...changedTo].map((path) => places[0]?.disk.realPath(path) ?? path);
}

/** Whether the command makes the folders' content reachable under another name. */
export const renamesFolders = (command: LocatedCommand): boolean =>
  findProgram(command, (name) => name === "ln" || name === "mv") >= 0;
