/** The paths that a command names, as far as its text tells. */

import { fullPath, type Place } from "../place.ts";
import type { LocatedCommand } from "../shell/located-commands.ts";
import { pathInAddress } from "./file-address.ts";
import { couldBe, hasWildcard, unknown } from "./path-pattern.ts";

export interface NamedPath {
  /** Absolute, with ".." not yet resolved. */
  readonly path: string;
  /** Holds wildcards or `unknown`. */
  readonly isPattern: boolean;
}

export function pathsInCommand(command: LocatedCommand): readonly NamedPath[] {
  const { words, redirects, places } = command;
  const staysHere = plainNames(command);
  const paths: NamedPath[] = [];
  // For thousands of words, nested `flatMap` takes several times as long as these loops.
  for (const word of [...words, ...redirects.map((redirect) => redirect.target)]) {
    if (staysHere(word.text)) continue;
    for (const text of pathTexts(word.text)) {
      for (const place of places) paths.push(...pathsOf(text, word.glob, place, place === places[0]));
    }
  }
  return paths;
}

/** The same for where the command really runs, but without the other folders that the line changes to. */
export function pathsNamedThere(command: LocatedCommand): readonly NamedPath[] {
  const { shellPlaces, programPlaces } = command;
  return [
    // Plain names need no look if the folder itself may be used.
    ...[...shellPlaces, ...programPlaces].map(({ cwd }) => ({ path: cwd, isPattern: false })),
    ...pathsInCommand({ ...command, redirects: [], places: programPlaces }),
    ...pathsInCommand({ ...command, words: [], places: shellPlaces }),
  ];
}

/**
 * Returns a test for words that can only name a direct entry of the working folder: nearly all words of a
 * long command.
 */
export function plainNames({ places }: LocatedCommand): (word: string) => boolean {
  const isElsewhere = places.some(({ cwd, disk }, index) => index > 0 || disk.links(cwd).length > 0);
  return (word) => !isElsewhere && /^[\w-]+$/.test(word);
}

/** Each part of the word that could be a path: "-fa", "--file=a", "name=@a", "host:a". */
export function pathTexts(word: string): readonly string[] {
  // Longer than any path, or a multi-line text.
  if (word.length > 4_096 || word.includes("\n") || /^https?:\/\//i.test(word)) return [];
  if (!/^-|[=@:,<]/.test(word)) return [word];
  const attached = attachedValues(word);
  const value = word.slice(word.indexOf("=") + 1);
  // Programs such as curl have wildcards of their own: "file:///a/[b-c]", "file:///a/{b,c}".
  const inAddress = pathInAddress(value)?.replace(/[[{][^\]}]*[\]}]/g, unknown) ?? [];
  const parts = [word, ...attached, ...word.split(/[=@:,<]/), value].concat(inAddress);
  return [...new Set(parts)].filter((part) => part !== "" && !part.startsWith("-") && !pathList.test(part));
}

/** In "-uf.env" the value follows after the last letter that is an option, but only the program knows which it is. */
function attachedValues(word: string): readonly string[] {
  const letters = /^-([a-z\d]{1,6})/i.exec(word)?.[1] ?? "";
  return Array.from(letters, (_, index) => word.slice(index + 2));
}

/** "/a:/b", as in `docker run -v` and PATH. Each of its paths is a part of its own. */
const pathList = /^[/~][^:,]*[:,]/;

function pathsOf(text: string, glob: boolean, place: Place, isWorkingFolder: boolean): readonly NamedPath[] {
  const isPlain = !text.includes("/") && text !== ".." && text !== "~";
  // A plain name stays in the working folder, unless it is a link.
  if (isPlain && isWorkingFolder) return linksLike(text, place.cwd, place);
  // An unknown folder is usually not the home folder. If it were, the rest of the path would show whether it
  // is sensitive.
  const inUnknown = text.startsWith(`${unknown}/`)
    ? text.slice(1).replace(/^(?:\/\.{0,2}(?=\/))+/, "")
    : undefined;
  if (inUnknown !== undefined && /^[/*?\0]*$/.test(inUnknown)) return [];
  const path =
    inUnknown === undefined ? fullPath(text, place) : place.home + inUnknown.replaceAll(unknown, "*");
  const isPattern = (glob && hasWildcard(text)) || text.includes(unknown);
  if (!isPattern) return [{ path, isPattern }];
  const slash = path.lastIndexOf("/");
  return [{ path, isPattern }, ...linksLike(path.slice(slash + 1), path.slice(0, slash), place)];
}

function linksLike(name: string, folder: string, { disk }: Place): readonly NamedPath[] {
  if (hasWildcard(folder)) return [];
  return disk
    .links(folder)
    .filter((link) => couldBe(link, name))
    .map((link) => ({ path: `${folder}/${link}`, isPattern: false }));
}
