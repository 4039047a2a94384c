import { dirname, resolve } from "node:path";
import { hasWildcard } from "../paths/path-pattern.ts";
import { fullPath, type Place } from "../place.ts";
import { findProgram, programName, type ShellCommand } from "./command-words.ts";

/** Where a command leaves its shell. */
interface Whereabouts {
  /** The most likely one first. */
  readonly places: readonly Place[];
  /** Where it is instead if a "cd" failed. What follows after "&&" doesn't run then. */
  readonly afterFailure: readonly Place[];
  /** For "cd -". */
  readonly last?: Whereabouts;
  /** For "popd". */
  readonly pushed?: Whereabouts;
}

/** With more unknown outcomes of "cd", those where some succeed and others fail are left out. */
const maxPlaces = 8;

/** After so many changes to folders that aren't there, more of them are taken to fail. */
const maxUnknown = 8;

/** Follows the shells of a command line from folder to folder. The commands have to be given in their order. */
export class ShellFolders {
  private readonly start: Whereabouts;
  private readonly place: Place;
  private readonly afterCommand = new Map<ShellCommand, Whereabouts>();
  private readonly made = new Set<string>();
  private unknownCount = 0;

  constructor(place: Place) {
    this.place = place;
    this.start = { places: [place], afterFailure: [] };
  }

  /** Where the shell can be when it runs the command. */
  before(command: ShellCommand): readonly Place[] {
    const { places, afterFailure } = this.whereaboutsBefore(command);
    return command.needsSuccess || afterFailure.length === 0
      ? places
      : distinct([...places, ...afterFailure]);
  }

  /** `filled` is the command with its variables substituted. */
  follow(command: ShellCommand, filled: ShellCommand): void {
    const before = this.whereaboutsBefore(command);
    const places = this.before(command);
    const here = places === before.places ? before : { ...before, places, afterFailure: [] };
    this.afterCommand.set(command, this.moved(filled, here));
  }

  private whereaboutsBefore({ previous }: ShellCommand): Whereabouts {
    return (previous && this.afterCommand.get(previous)) ?? this.start;
  }

  private moved(command: ShellCommand, here: Whereabouts): Whereabouts {
    const at = findProgram(command, (name) => /^(?:cd|chdir|pushd|popd|mkdir)$/.test(name));
    if (at < 0) return here;
    const name = programName(command.words[at]?.text ?? "");
    const args = command.words.slice(at + 1).map(({ text }) => text);
    if (name === "mkdir") {
      for (const arg of args) if (!arg.startsWith("-")) this.rememberMade(arg, here.places[0]);
      return here;
    }
    const target = args.find((text) => !/^(?:-[a-zA-Z@]+|--|\/d)$/.test(text));
    if (name === "popd" || (name === "pushd" && target === undefined)) {
      return here.pushed ? { ...here.pushed, last: here } : here;
    }
    const pushed = name === "pushd" ? here : here.pushed;
    if (target === "-") return here.last ? { ...here.last, last: here, pushed } : here;
    // By default the shell takes ".." away before it follows links.
    const normal = args.includes("-P") ? (path: string) => path : resolve;
    const reached: Place[] = [];
    const failed: Place[] = [];
    for (const from of here.places) {
      const cwd = normal(fullPath(target ?? "~", from));
      const isThere = this.isThere(cwd);
      if (!isThere) failed.push(from);
      reached.push(isThere || this.unknownCount < maxUnknown ? { ...from, cwd } : from);
    }
    if (failed.length > 0) this.unknownCount++;
    return {
      places: distinct(reached),
      afterFailure: distinct([...here.afterFailure, ...failed]),
      last: here,
      pushed,
    };
  }

  private rememberMade(folder: string, place = this.place): void {
    for (let path = resolve(fullPath(folder, place)); !this.made.has(path); path = dirname(path)) {
      this.made.add(path);
    }
  }

  private isThere(folder: string): boolean {
    return hasWildcard(folder) || this.made.has(folder) || this.place.disk.entry(folder)?.kind === "folder";
  }
}

function distinct(places: readonly Place[]): readonly Place[] {
  const different = [...new Map(places.map((place) => [place.cwd, place])).values()];
  return different.length <= maxPlaces
    ? different
    : [...different.slice(0, maxPlaces / 2), ...different.slice(-maxPlaces / 2)];
}
