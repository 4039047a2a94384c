import { commandsWithValues } from "./known-values.ts";
import { fullPath, type Place } from "./place.ts";
import type { ShellCommand, ShellWord } from "./shell-commands.ts";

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
  let places = [place];
  return commandsWithValues(text, { HOME: place.home, PWD: place.cwd }).map((command) => {
    const folder = changedFolder(command.words);
    const last = places.at(-1) ?? place;
    if (folder !== undefined && places.length < maxPlaces) {
      places = [...places, { ...last, cwd: fullPath(folder, last) }];
    }
    return { ...command, places };
  });
}

/** Where "cd a" or "git -C a" goes. */
function changedFolder(words: readonly ShellWord[]): string | undefined {
  const at = words.findIndex(({ text }) => text === "cd" || text === "pushd" || text === "-C");
  if (at < 0) return undefined;
  return words.slice(at + 1).find(({ text }) => !text.startsWith("-"))?.text ?? "~";
}
