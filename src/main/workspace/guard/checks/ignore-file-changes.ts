/*
 * Decides whether a command line may alter an ignore file. It first looks for such a name anywhere
 * in the line, then goes through the parts one by one. A part counts if it redirects output into
 * the file, or if it names the file and its program is not known to only read. Names are found by
 * spelling, by resolved path, or by a wildcard that is compared with the disk.
 */
import { gitSubcommand } from "../commands/git-subcommand.ts";
import { isReadOnlySegment } from "../commands/read-only.ts";
import { ignoreFileNames } from "../paths/ignore-files.ts";
import { couldBe, hasWildcard } from "../paths/path-pattern.ts";
import { pathsInCommand } from "../paths/paths-in-command.ts";
import { isIgnoreFile } from "../paths/special-files.ts";
import { fullPath, type Place } from "../place.ts";
import { programName, type ShellWord } from "../shell/command-words.ts";
import type { LocatedCommand } from "../shell/located-commands.ts";
import type { CommandLine } from "../tool-call.ts";

/** Whether a command names a file that lists what is hidden from the agent, and does more than read it. */
export function couldChangeIgnoreFile({ parts, paths }: CommandLine, place: Place): boolean {
  const isNamed =
    paths.some(({ path, isPattern }) => !isPattern && isIgnoreFile(path, place)) || parts.some(couldNameOne);
  if (!isNamed) return false;
  // The caller blanks the words or the redirects, so that each is judged alone.
  const names = (part: LocatedCommand) =>
    couldNameOne(part) ||
    pathsInCommand(part).some(({ path, isPattern }) => !isPattern && isIgnoreFile(path, place));
  return parts.some(
    (part) =>
      names({ ...part, words: [], redirects: part.redirects.filter(({ writes }) => writes) }) ||
      (!onlyReads(part.words, place) && names({ ...part, redirects: [] })),
  );
}

/**
 * The name may follow a folder, a `=` or `:`, or a short option, as in `-o.orvaneignore`.
 */
const couldNameOne = ({ words, redirects, places }: LocatedCommand): boolean =>
  [...words, ...redirects.map(({ target }) => target)].some(
    (word) =>
      /(?:^|[/=:\0]|^-\w+)\.(?:tavrino|orvane)ignore$/i.test(word.text) ||
      (word.glob && places.some((place) => findsOne(word.text, place))),
  );

/** A wildcard only finds what is there. */
function findsOne(pattern: string, place: Place): boolean {
  const name = programName(pattern);
  // Nothing is read from disk unless the last part of the pattern fits an ignore file.
  const possible = ignoreFileNames.filter((each) => couldBe(each, name));
  if (possible.length === 0) return false;
  const folder = pattern.slice(0, -name.length) || ".";
  // A folder with a wildcard is not looked up, so each fitting name counts as found.
  const names = hasWildcard(folder) ? possible : place.disk.names(fullPath(folder, place));
  return possible.some((each) => names.includes(each));
}

const keyword = /^(?:if|then|else|elif|do|while|until|!|\{)$/;

function onlyReads(words: readonly ShellWord[], place: Place): boolean {
  // Skips shell keywords: `then rm x` is judged as `rm x`.
  const command = words.slice(words.findIndex(({ text }) => !keyword.test(text)));
  const program = command[0]?.text ?? "";
  if (/^(?:test|\[\[?)$/.test(program)) return true;
  // Git only takes the file's present content.
  if (program === "git" && /^(?:add|commit)$/.test(gitSubcommand(command) ?? "")) return true;
  return (
    !command.some(({ dynamic }) => dynamic) && isReadOnlySegment({ words: command, text: program }, place)
  );
}
