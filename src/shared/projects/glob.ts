export interface GlobOptions {
  /** "{ts,tsx}" stands for either of its words. Otherwise braces are ordinary characters. */
  readonly hasChoices?: boolean;
  /** What matches a folder also matches everything below it. */
  readonly matchesBelow?: boolean;
}

/**
 * Matches whole paths against a glob. "*" stands for any part of a name, "?" for one character of it,
 * "**" for anything, and "**" with a slash behind it for any number of folders, none included.
 *
 * The time grows only with the length of the path. Patterns come with every cloned repository, and
 * as a regular expression one like "*a*a*a*a*a*b" takes half a minute on a long name. So all ways
 * through the pattern are followed side by side, character by character.
 */
export function compileGlob(glob: string, options: GlobOptions = {}): (path: string) => boolean {
  const tokens = parse(glob, options.hasChoices ?? false);
  const start = tokens.reduceRight(stateBefore, state(nothing));
  // A quick rejection: nearly every path lacks the pattern's longest literal.
  const fixed = tokens.map((token) => (token.kind === "text" ? token.text : ""));
  const longest = fixed.reduce((one, other) => (other.length > one.length ? other : one), "");
  const matchesBelow = options.matchesBelow ?? false;
  return (path) => path.includes(longest) && leadsToEnd(start, path, matchesBelow);
}

type Token =
  | { readonly kind: "text"; readonly text: string }
  | { readonly kind: "choice"; readonly words: readonly string[] }
  | { readonly kind: "character" | "name" | "anything" | "folders" };

const wildcards = { "?": "character", "*": "name", "**": "anything", "**/": "folders" } as const;

function parse(glob: string, hasChoices: boolean): readonly Token[] {
  const pieces = glob.match(hasChoices ? /\*\*\/?|[*?]|\{[^}]+\}|[^*?{]+|\{/g : /\*\*\/?|[*?]|[^*?]+/g) ?? [];
  return pieces.map((piece) => {
    const kind = wildcards[piece as keyof typeof wildcards];
    if (kind) return { kind };
    if (!hasChoices || !/^\{.+\}$/s.test(piece)) return { kind: "text", text: piece };
    const words = piece.slice(1, -1).split(",");
    return { kind: "choice", words: words.map((word) => word.trim()).filter((word) => word !== "") };
  });
}

/** Reads one character that it accepts and goes on to `next`; a fork goes on to both without reading. */
interface State {
  readonly reads: string;
  next: State | undefined;
  readonly other: State | undefined;
  /** The step that reached the state last, so that it is followed once in each. */
  visit: number;
}

// What a state reads is one character, or one of these.
const anyCharacter = "any character";
const noSlash = "no slash";
const nothing = "nothing";

const state = (reads: string, next?: State, other?: State): State => ({ reads, next, other, visit: 0 });
const fork = (next: State | undefined, other: State): State => state(nothing, next, other);

function repeat(reads: string, then: State): State {
  const loop = fork(undefined, then);
  loop.next = state(reads, loop);
  return loop;
}

const word = (text: string, then: State): State =>
  text.split("").reduceRight((next, character) => state(character, next), then);

function stateBefore(next: State, token: Token): State {
  switch (token.kind) {
    case "text":
      return word(token.text, next);
    case "choice": {
      const [first = "", ...others] = token.words;
      return others.reduce((rest, other) => fork(word(other, next), rest), word(first, next));
    }
    case "character":
      return state(noSlash, next);
    case "name":
      return repeat(noSlash, next);
    case "anything":
      return repeat(anyCharacter, next);
    case "folders":
      return fork(repeat(anyCharacter, word("/", next)), next);
  }
}

let visits = 0;

function leadsToEnd(start: State, path: string, matchesBelow: boolean): boolean {
  let reached: State[] = [];
  let isAtEnd = follow(start, ++visits, reached);
  for (let at = 0; at < path.length; at++) {
    const character = path.charAt(at);
    if (isAtEnd && matchesBelow && character === "/") return true;
    isAtEnd = false;
    visits++;
    const next: State[] = [];
    for (const { reads, next: then } of reached) {
      if (then && accepts(reads, character) && follow(then, visits, next)) isAtEnd = true;
    }
    if (next.length === 0 && !isAtEnd) return false;
    reached = next;
  }
  return isAtEnd;
}

const accepts = (reads: string, character: string): boolean =>
  reads === character || reads === anyCharacter || (reads === noSlash && character !== "/");

/**
 * Adds the states that can be reached without reading, and returns whether the pattern's end is among them.
 */
function follow(from: State, visit: number, reached: State[]): boolean {
  if (from.visit === visit) return false;
  from.visit = visit;
  if (from.reads !== nothing) {
    reached.push(from);
    return false;
  }
  // Only the final state has no successor.
  if (!from.next) return true;
  const leadsOn = follow(from.next, visit, reached);
  return (from.other !== undefined && follow(from.other, visit, reached)) || leadsOn;
}
