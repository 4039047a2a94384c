import { unknown } from "./path-pattern.ts";
import { fullPath, type Place } from "./place.ts";
import { type ShellCommand, type ShellWord, shellCommands } from "./shell-commands.ts";

/** A command with what the text tells of its variables and of the folder that it runs in. */
export interface LocatedCommand extends ShellCommand {
  /**
   * The working folder, then each folder that the line has changed to so far. Whether the command gets
   * there isn't certain, so its names count in all of them.
   */
  readonly places: readonly Place[];
}

/** More folders than anybody changes to in one command. */
const maxPlaces = 8;

export function locatedCommands(text: string, place: Place): readonly LocatedCommand[] {
  const values = new Map([
    ["HOME", place.home],
    ["PWD", place.cwd],
  ]);
  let places = [place];
  return shellCommands(text).map((command) => {
    const words = command.words.map((word) => withValues(word, values));
    const redirects = command.redirects.map(({ writes, target }) => ({
      writes,
      target: withValues(target, values),
    }));
    const folder = changedFolder(words);
    const last = places.at(-1) ?? place;
    if (folder !== undefined && places.length < maxPlaces) {
      places = [...places, { ...last, cwd: fullPath(folder, last) }];
    }
    return { words, redirects, places };
  });
}

/** Where "cd a" or "git -C a" goes. */
function changedFolder(words: readonly ShellWord[]): string | undefined {
  const at = words.findIndex(({ text }) => text === "cd" || text === "pushd" || text === "-C");
  if (at < 0) return undefined;
  return words.slice(at + 1).find(({ text }) => !text.startsWith("-"))?.text ?? "~";
}

/** Puts in the variables whose values are known, `unknown` for the others, and notes the one that the word sets. */
function withValues(word: ShellWord, values: Map<string, string>): ShellWord {
  const text = word.dynamic ? filled(word.text, values) : word.text;
  const assignment = /^(\w+)=(.*)$/s.exec(text);
  if (assignment) values.set(assignment[1] ?? "", assignment[2] ?? "");
  return text === word.text ? word : { text, glob: word.glob, dynamic: text.includes(unknown) };
}

function filled(text: string, values: ReadonlyMap<string, string>): string {
  const result = text.replace(
    /\$(?:(\w+)|\{(\w+)\}|\{[^{}]*\}|\(\)|[^\s\w])/g,
    (_all, plain?: string, braced?: string) => values.get(plain ?? braced ?? "") ?? unknown,
  );
  // Values that are put together from themselves double with each step.
  return result.length > text.length + 4_096 ? unknown : result;
}
