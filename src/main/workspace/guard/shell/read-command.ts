/**
 * Reads a command line that may run without asking. It understands plain words, quotes, backslashes
 * and the operators "&&", "||", "|" and ";". Whatever else has a meaning to some shell makes the line
 * unreadable, and an unreadable line always asks.
 */

export interface Segment {
  readonly words: readonly Word[];
  /** As it was written, quotes included, with single blanks. */
  readonly text: string;
}

export interface Word {
  /** Without its quotes. */
  readonly text: string;
  /** Holds a wildcard, for which the shell puts file names. */
  readonly glob: boolean;
}

/** The names that come in place of a word like "*.md" could begin with a dash: they would be options. */
export const beginsWithWildcard = ({ text, glob }: Word): boolean => glob && /^[*?[]/.test(text);

const blanks = /[ \t]+/y;
const operator = /&&|\|\||;|\|(?!&)/y;
/** Beyond ASCII only blanks and invisible characters are doubtful. */
const plain = /(?:[\w\-.,/:@%+=!#^~\]]|[^\p{ASCII}\p{Z}\p{C}])+/uy;
/** Not every shell knows comments, so nothing in one may have a meaning. */
const comment = /^#[^'"\\`$%&|;<>(){}]*$/;
const escaped = /\\(.)/uy;
const singleQuoted = /'([^']*)'/y;
const doubleQuoted = /"((?:[^"\\$`]|\\[^$`])*)"/y;
const wildcard = /[*?[]/y;

/** Longer lines never count as harmless. */
const maxLength = 400;

/** The commands between the operators; undefined when the line is unreadable. */
export function readCommand(command: string): readonly Segment[] | undefined {
  const line = command.trim();
  if (line.length > maxLength || /[^\P{Cc}\t]/u.test(line)) return undefined;
  // To a shell only these are blanks: any other would be an argument.
  if (/[^ \t\n]/.test(command.replace(line, ""))) return undefined;
  const segments: Segment[] = [];
  let words: Word[] = [];
  let start = 0;
  let at = 0;
  const take = (pattern: RegExp) => {
    pattern.lastIndex = at;
    const match = pattern.exec(line);
    if (match) at = pattern.lastIndex;
    return match;
  };
  const endSegment = (end: number) => {
    segments.push({
      words,
      text: line
        .slice(start, end)
        .trim()
        .replace(/[ \t]+/g, " "),
    });
    words = [];
    start = at;
  };

  while (at < line.length) {
    if (take(blanks)) continue;
    const end = at;
    if (take(operator)) {
      if (words.length === 0) return undefined;
      endSegment(end);
      continue;
    }
    if (comment.test(line.slice(at))) break;
    const word = readWord(take);
    if (!word) return undefined;
    words.push(word);
  }
  if (words.length === 0) return undefined;
  endSegment(at);
  return segments;
}

function readWord(take: (pattern: RegExp) => RegExpExecArray | null): Word | undefined {
  let text = "";
  let glob = false;
  let isEmpty = true;
  for (;;) {
    const bare = take(plain)?.[0];
    const wild = bare === undefined && take(wildcard)?.[0];
    if (bare !== undefined) {
      if (isEmpty && bare.startsWith("#")) return undefined;
      // Some shells put a home folder for "~" also after "=" and ":".
      if (/[=:]~/.test(text.slice(-1) + bare)) return undefined;
      text += bare;
    } else if (wild) {
      text += wild;
      glob = true;
    } else {
      const quoted =
        take(escaped)?.[1] ?? take(singleQuoted)?.[1] ?? take(doubleQuoted)?.[1]?.replace(/\\(["\\])/g, "$1");
      if (quoted === undefined) return isEmpty ? undefined : { text, glob };
      text += quoted;
    }
    isEmpty = false;
  }
}
