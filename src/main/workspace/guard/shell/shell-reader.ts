import type { Redirect, ShellCommand, ShellWord } from "./command-words.ts";
import { expandBraces } from "./expand-braces.ts";
import { hiddenPattern } from "./hidden-names.ts";

interface OpenWord {
  text: string;
  glob: boolean;
  dynamic: boolean;
  splits: boolean;
  hasBraces: boolean;
  /** A wildcard in it also finds names with a dot at their start. */
  findsHidden: boolean;
}

/** A here-document or the like, which the command reads. */
export interface ShellInput {
  readonly text: string;
  readonly command: Pick<ShellCommand, "words">;
}

/** A nested text that a shell runs, starting in the folder to which the previous command led. */
export interface ShellCode {
  readonly text: string;
  readonly previous: ShellCommand | undefined;
}

/** Where a word or a harmless here-document stands in the text. */
export type SourceSpans = Map<ShellWord | ShellInput, { readonly start: number; readonly end: number }>;

interface HereDocument {
  readonly words: readonly ShellWord[];
  readonly delimiter: string;
  /** Quotes around its delimiter keep expansions in it from counting. */
  readonly isPlain: boolean;
  readonly stripsTabs: boolean;
}

const newWord = (text = ""): OpenWord => ({
  text,
  glob: false,
  dynamic: false,
  splits: false,
  hasBraces: false,
  findsHidden: false,
});

const wordEnds = " \t\r\n;|&<>()";
const isSpecial = new Uint8Array(128);
for (const char of `${wordEnds}'"\\$\`{*?[`) isSpecial[char.charCodeAt(0)] = 1;

/** Beyond this nesting depth the text is read as plain words. */
const maxDepth = 20;

/** Words after which a command begins. */
const keyword = /^(?:if|then|else|elif|do|while|until|!|\{)$/;

interface Opening {
  readonly kind: "subshell" | "case";
  /** The last command before it. */
  readonly previous: ShellCommand | undefined;
}

/** One pass through a shell text. */
export class ShellReader {
  private readonly text: string;
  private depth: number;
  private at = 0;
  private readonly commands: ShellCommand[] = [];
  /** Nested texts that the shell also runs. */
  private readonly codes: ShellCode[] = [];
  private readonly inputs: ShellInput[] = [];
  private previous: ShellCommand | undefined;
  private readonly spans: SourceSpans | undefined;

  constructor(
    text: string,
    options: { readonly previous?: ShellCommand | undefined; depth?: number; spans?: SourceSpans } = {},
  ) {
    this.text = text;
    this.previous = options.previous;
    this.depth = options.depth ?? 0;
    this.spans = options.spans;
  }

  readAll() {
    while (this.at < this.text.length) this.readList(false);
    return { commands: this.commands, codes: this.codes, inputs: this.inputs };
  }

  /** Reads past the parenthesis that closes the list, or to the end of the text. */
  private readList(isArithmetic: boolean): void {
    let words: ShellWord[] = [];
    let redirects: Redirect[] = [];
    let awaited: HereDocument[] = [];
    const openings: Opening[] = [];
    /** The words up to the next parenthesis are patterns of a "case". */
    let isPattern = false;
    let program: string | undefined;
    let isPiped = false;
    let needsSuccess = false;
    const arithmeticWords: OpenWord[] = [];
    const endCommand = (operator = "") => {
      const isEmpty = words.length + redirects.length === 0;
      if (!isEmpty) {
        const command = { words, redirects, previous: this.previous, needsSuccess };
        this.commands.push(command);
        // The parts of a pipe and what runs in the background change no other command's folder.
        if (!isPiped && !/^(?:\||&)$/.test(operator)) this.previous = command;
        words = [];
        redirects = [];
        program = undefined;
      }
      // A line may break, and a subshell begin, behind an operator.
      if (isEmpty && /^\n?$/.test(operator)) return;
      isPiped = operator === "|";
      needsSuccess = operator === "&&";
    };

    while (this.at < this.text.length) {
      const char = this.text.charAt(this.at);
      if (char === " " || char === "\t" || char === "\r") {
        this.at++;
      } else if (char === "\\" && this.take(/\\\r?\n/y)) {
        // Between words a joined line is a blank: what follows may be a comment.
      } else if (char === "\n") {
        this.at++;
        endCommand("\n");
        for (const document of awaited) this.readHereDocument(document);
        awaited = [];
      } else if (char === "#" && !isArithmetic) {
        this.at = this.positionOf("\n", this.at);
      } else if (char === "<" || char === ">" || this.text.startsWith("&>", this.at)) {
        const operator = this.take(/&>>?|<<<|<<-?|<>|<&|<|>>|>&|>\||>/y);
        if (operator.length === 1 && this.text.charAt(this.at) === "(") {
          this.readSubstitution(false);
          words.push({ text: "$()", glob: false, dynamic: true, splits: false });
          continue;
        }
        // In arithmetic these are comparisons and shifts.
        if (isArithmetic) continue;
        this.take(/[ \t]+/y);
        const start = this.at;
        const target = this.readWord();
        if (/^<<-?$/.test(operator)) {
          const isPlain = /['"\\]/.test(this.text.slice(start, this.at));
          awaited.push({ words, delimiter: target.text, isPlain, stripsTabs: operator === "<<-" });
        } else if (operator === "<<<") {
          this.inputs.push({ text: target.text, command: { words } });
        } else if (!(operator.endsWith("&") && /^(?:\d+|-)$/.test(target.text))) {
          const writes = operator.includes(">");
          // Some shells open several files at once.
          const targets = target.hasBraces ? expandBraces(target) : [target];
          redirects.push(...targets.map((each) => ({ writes, target: each })));
        }
      } else if (char === "(") {
        endCommand();
        openings.push({ kind: "subshell", previous: this.previous });
        if (this.text.startsWith("((", this.at)) {
          this.at++;
          this.readSubstitution(true);
        } else {
          this.at++;
        }
      } else if (char === ")") {
        this.at++;
        endCommand();
        isPattern = false;
        const opening = openings.at(-1);
        if (!opening) {
          // Without the second parenthesis it was a subshell in a subshell.
          if (this.text.charAt(this.at) === ")") for (const word of arithmeticWords) word.glob = false;
          return;
        }
        // In "case" a parenthesis ends a pattern.
        if (opening.kind === "subshell") {
          openings.pop();
          this.previous = opening.previous;
        }
      } else if (char === ";" || char === "|" || char === "&") {
        const operator = this.take(/&&|\|\||;;&?|;&|\|&|[;|&]/y);
        endCommand(operator.replace("|&", "|"));
        if (operator !== "|")
          isPattern = operator.length > 1 && operator.startsWith(";") && openings.at(-1)?.kind === "case";
      } else {
        const start = this.at;
        const word = this.readWord();
        const isDescriptor = /[<>]/.test(this.text.charAt(this.at)) && /^\d+$/.test(word.text);
        if (isDescriptor) continue;
        // Quotes would make an ordinary word of it.
        const isWritten = (text: string) => word.text === text && this.at - start === text.length;
        // "function f { a" names a function and then begins its first command.
        if (word.text === "{" && words.at(-2)?.text === "function") endCommand();
        if (program === undefined && isWritten("case")) {
          openings.push({ kind: "case", previous: undefined });
        } else if (isWritten("in") && words.at(-2)?.text === "case" && openings.at(-1)?.kind === "case") {
          isPattern = true;
        } else if (isWritten("esac") && openings.at(-1)?.kind === "case") {
          openings.pop();
          isPattern = false;
        } else if (isPattern) {
          word.glob = false;
          if (words.length === 0) words.push(newWord("case"));
        }
        if (isArithmetic && word.glob) arithmeticWords.push(word);
        if (program === undefined && !keyword.test(word.text)) program = word.text;
        // It compares with patterns, and looks for no files.
        if (program === "[[") word.glob = false;
        this.spans?.set(word, { start, end: this.at });
        if (word.hasBraces) words.push(...expandBraces(word));
        else words.push(word);
        if (word.findsHidden) words.push({ ...word, text: hiddenPattern(word.text) });
      }
    }
    endCommand();
  }

  /** From the opening parenthesis past the closing one. */
  private readSubstitution(isArithmetic: boolean): void {
    this.at++;
    if (this.depth >= maxDepth) {
      this.addCode(this.text.slice(this.at).replace(/[^\w./~*-]+/g, " "));
      this.at = this.text.length;
      return;
    }
    const { previous } = this;
    this.depth++;
    this.readList(isArithmetic);
    this.depth--;
    this.previous = previous;
  }

  private addCode(text: string): void {
    this.codes.push({ text, previous: this.previous });
  }

  private readHereDocument({ words, delimiter, isPlain, stripsTabs }: HereDocument): void {
    const start = this.at;
    let end = this.text.length;
    let line = "";
    while (this.at < this.text.length) {
      // Most lines can't be the end, which is looked for from one candidate to the next.
      if (isPlain) this.at = this.text.lastIndexOf("\n", this.positionOf(delimiter, this.at) - 1) + 1;
      const next = this.positionOf("\n", this.at);
      line += this.text.slice(this.at, next);
      const isEnd = line.endsWith(delimiter) || line.endsWith("\r");
      if (isEnd && line.replace(stripsTabs ? /^\t+|\r$/g : /\r$/, "") === delimiter) end = this.at;
      this.at = next + 1;
      if (end < this.at) break;
      // In a document that isn't plain, a joined line can be its end.
      line = !isPlain && line.endsWith("\\") ? line.slice(0, -1) : "";
    }
    const document = this.text.slice(start, end);
    const input = { text: document, command: { words } };
    this.inputs.push(input);
    if (isPlain || !/[$`]/.test(document)) {
      this.spans?.set(input, { start, end });
      return;
    }
    const inner = new ShellReader(document, { previous: this.previous, depth: this.depth + 1 });
    inner.readQuoted(newWord(), "");
    for (const command of inner.commands) this.commands.push(command);
    for (const code of inner.codes) this.codes.push(code);
  }

  private readWord(): OpenWord {
    const word = newWord();
    for (;;) {
      const start = this.at;
      while (this.at < this.text.length && !isSpecial[this.text.charCodeAt(this.at)]) this.at++;
      word.text += this.text.slice(start, this.at);
      const char = this.text.charAt(this.at);
      if (char === "(" && /[^=]$/.test(word.text) && this.text.charAt(this.at + 1) !== ")") {
        // To some shells this is a choice between names.
        const start = this.at;
        this.readSubstitution(false);
        word.text = `${word.text.replace(/[*?+@]$/, "")}*`;
        word.glob = true;
        const choice = this.text.slice(start, this.at);
        const isEnd = wordEnds.includes(this.text.charAt(this.at));
        // For zsh, `*(D)` includes hidden names. For bash, those of `?(.)a` may begin with the dot.
        if (/^\([\w.]*D[\w.]*\)$/.test(choice) || (!isEnd && /[(|]\./.test(choice))) word.findsHidden = true;
      } else if (char === "" || wordEnds.includes(char)) {
        return word;
      } else if (char === "\\") {
        if (!this.take(/\\\r?\n/y)) word.text += this.take(/\\.?/sy).slice(1);
      } else if (char === "'") {
        const end = this.positionOf("'", this.at + 1);
        word.text += this.text.slice(this.at + 1, end);
        this.at = end + 1;
      } else if (char === '"') {
        this.at++;
        this.readQuoted(word, '"');
      } else if (char === "$" || char === "`") {
        this.readExpansion(word, false);
      } else {
        this.at++;
        word.text += char;
        if (char === "{") word.hasBraces = true;
        else word.glob = true;
      }
    }
  }

  /** Reads past the closing quote; without one, to the end of the text. */
  private readQuoted(word: OpenWord, quote: '"' | ""): void {
    while (this.at < this.text.length) {
      word.text += this.take(/[^"\\$`]*/y);
      const char = this.text.charAt(this.at);
      if (char === "$" || char === "`") {
        this.readExpansion(word, true);
      } else if (char === "\\") {
        const escaped = this.take(/\\.?/sy).slice(1);
        if (escaped !== "\n") word.text += /["\\$`]/.test(escaped) ? escaped : `\\${escaped}`;
      } else {
        this.at++;
        if (char === quote) return;
        word.text += char;
      }
    }
  }

  private readExpansion(word: OpenWord, isQuoted: boolean): void {
    word.dynamic = true;
    if (!isQuoted) word.splits = true;
    if (this.text.startsWith("$(", this.at)) {
      this.at++;
      const isArithmetic = this.text.startsWith("((", this.at);
      if (isArithmetic) this.at++;
      this.readSubstitution(isArithmetic);
      if (isArithmetic) this.take(/\)/y);
      word.text += "$()";
    } else if (this.text.startsWith("${", this.at)) {
      this.at += 2;
      this.readParameter(word, isQuoted);
    } else if (this.take(/`/y)) {
      const code = this.take(/[^`\\]*(?:\\.[^`\\]*)*/sy);
      this.at++;
      this.addCode(code.replace(/\\([`\\$])/g, "$1"));
      word.text += "$()";
    } else if (!isQuoted && this.take(/\$'/y)) {
      word.text += unescaped(this.take(/[^'\\]*(?:\\.[^'\\]*)*/sy));
      this.at++;
    } else {
      this.at++;
      const name = this.take(/[a-z_](?:\w|\\\r?\n)*/iy).replace(/\W+/g, "");
      const next = this.text.charAt(this.at);
      // Quotes that end a name are gone from the word: `$a"b"` is no `$ab`.
      if (name) word.text += /["'\\]/.test(next) ? `\${${name}}` : `$${name}`;
      // `$"a"` is a quoted text; "$?" and "$*" hold no wildcard.
      else if (isQuoted || next !== '"') word.text += `$${this.take(/[?*]/y)}`;
    }
  }

  /** From behind "${" past its end. */
  private readParameter(word: OpenWord, isQuoted: boolean): void {
    const inner = newWord();
    this.depth++;
    while (this.at < this.text.length && !this.take(/\}/y)) {
      const char = this.text.charAt(this.at);
      if (char === "$" || char === "`") {
        if (this.depth < maxDepth) this.readExpansion(inner, isQuoted);
        else this.at++;
      } else if (char === '"') {
        this.at++;
        if (!isQuoted) this.readQuoted(inner, '"');
      } else if (char === "'" && !isQuoted) {
        const end = this.positionOf("'", this.at + 1);
        inner.text += this.text.slice(this.at + 1, end);
        this.at = end + 1;
      } else {
        inner.text += this.take(/\\\r?\n|\\.?|[^\\"'$`}]+|'/sy).replace(/^\\(?:\r?\n)?/, "");
      }
    }
    this.depth--;
    word.text += `\${${inner.text}}`;
    // A default value can be the path that matters.
    const standIn = /^[^-+=?]*[-+=?](.+)$/s.exec(inner.text)?.[1];
    if (standIn) this.commands.push({ words: [newWord(standIn)], redirects: [] });
  }

  private take(pattern: RegExp): string {
    pattern.lastIndex = this.at;
    const found = pattern.exec(this.text)?.[0] ?? "";
    this.at += found.length;
    return found;
  }

  private positionOf(char: string, from: number): number {
    const position = this.text.indexOf(char, from);
    return position < 0 ? this.text.length : position;
  }
}

/** The text that stands between the quotes of $'…'. */
function unescaped(text: string): string {
  return text.replace(
    /\\(?:x([\da-f]{1,2})|u([\da-f]{1,4})|U([\da-f]{1,6})|([0-7]{1,3})|(.))/gis,
    (...match) => {
      const [, hex = "", short = "", long = "", octal = "", char = ""] = match;
      const code = octal ? Number.parseInt(octal, 8) : Number.parseInt(hex || short || long, 16);
      return char || String.fromCodePoint(Math.min(code, 0x10ffff));
    },
  );
}
