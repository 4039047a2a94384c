/**
 * Arguments that a program takes as text and never opens: "event.key" in `grep event.key a.ts` is no file,
 * although it looks like one that is hidden from agents.
 */
import { memoize, memoizeLatest } from "../../../../shared/memoize.ts";
import { gitSubcommand } from "../commands/git-subcommand.ts";
import { readOnlyPrograms } from "../commands/read-only-programs.ts";
import type { ShellCommand, ShellWord } from "../shell/command-words.ts";
import { unknown } from "./path-pattern.ts";

/** Returns a test for the words of these commands, which are all that one command line has. */
export function textArgumentsOf(
  line: readonly ShellCommand[],
): (word: ShellWord, command: ShellCommand) => boolean {
  const redefined = memoize(() => redefinedPrograms(line));
  const reusesOutput = memoize(() => line.some(takesNamesFromOutput));
  const textsOf = memoizeLatest(({ words, redirects }: ShellCommand): ReadonlySet<ShellWord> => {
    const start = programAt(words);
    const program = words[start]?.text ?? "";
    const args = words.slice(start + 1);
    const texts = [
      ...textsIn(program, args, redirects),
      ...leftOut(program, args),
      ...notFound(words),
      ...(program === "git" && !reusesOutput(undefined) ? onlyNamedForGit(args) : []),
    ];
    return new Set(texts.length > 0 && redefined(undefined)?.has(program) === false ? texts : []);
  });
  // A wildcard in "--exclude=*.key" finds no files, as none is called like the whole word.
  return (word, command) =>
    (!word.glob || word.text.startsWith("--")) && !word.splits && textsOf(command).has(word);
}

/** Commit messages, and the titles and texts of pull requests. "-" stands for what the command reads. */
export function messagesIn(line: readonly ShellCommand[]): readonly ShellWord[] {
  const redefined = memoize(() => redefinedPrograms(line));
  return line.flatMap(({ words }) => {
    const start = programAt(words);
    const program = words[start]?.text ?? "";
    const messages = messagesOf(program, words.slice(start + 1));
    return messages.length > 0 && redefined(undefined)?.has(program) === false ? messages : [];
  });
}

const beforeProgram = /^(?:\w+=.*|if|then|else|elif|do|while|until|!|\{|time)$/s;

/** In `find -exec grep` and `xargs -n 1 sed` the words belong to the second program. */
function programAt(words: readonly ShellWord[]): number {
  const textAt = (index: number) => words[index]?.text ?? "";
  let at = words.findIndex(({ text }) => !beforeProgram.test(text));
  if (textAt(at) === "find") return words.findIndex(({ text }) => /^-exec(?:dir)?$/.test(text)) + 1 || at;
  if (textAt(at) !== "xargs") return at;
  for (at++; textAt(at).startsWith("-"); at++) if (/^-[nPILds]$/.test(textAt(at))) at++;
  // The words that "xargs" adds could give "grep" another pattern, and make a file of this one.
  return /^(?:sed|perl)$/.test(textAt(at)) ? at : -1;
}

/** `grep() { cat "$1"; }` gives the name of a program another meaning. Undefined if that could be any name. */
function redefinedPrograms(line: readonly ShellCommand[]): ReadonlySet<string> | undefined {
  const changesAny = ({ text }: ShellWord) => /^(?:alias|hash|enable|PATH=.*)$/s.test(text);
  if (line.some(({ words }) => words.some(changesAny))) return undefined;
  const names = line.map(({ words }) => words.filter(({ text }) => text !== "function"));
  return new Set(names.flatMap(([name, argument]) => (name && !argument ? name.text : [])));
}

/** `s/event.key/event.code/g` and `/event.key/d`, without the flags that run or write something. */
const editingScript =
  /^(?:s([/|,#@])(?:(?!\1)[^\\\n]|\\.)*\1(?:(?!\1)[^\\\n]|\\.)*\1[gIip\d]*|\/(?:[^/\\\n]|\\.)*\/[dp])$/;

function textsIn(
  program: string,
  args: readonly ShellWord[],
  redirects: ShellCommand["redirects"],
): readonly ShellWord[] {
  const has = (option: RegExp) => args.some(({ text }) => option.test(text));
  switch (program) {
    case "grep":
    case "egrep":
    case "fgrep":
    case "rg":
    case "ag":
      return patternIn(args, program);
    case "git":
      return textsForGit(args);
    case "gh":
      return messagesOf(program, args);
    case "sed":
    case "perl":
      return args.filter(({ text }) => editingScript.test(text));
    case "case":
    case "test":
    case "[":
    case "[[":
      return args;
    case "awk":
      return has(/^-[^Fv]/) ? [] : firstOperand(args, "Fv");
    case "jq":
      return has(/^-\w*f|^--from/) ? [] : firstOperand(args);
    case "echo":
    case "printf":
      // Such as a new line of .gitignore.
      return redirects.some(({ writes, target }) => writes && /(?:^|\/)\.\w+ignore$/.test(target.text))
        ? args
        : [];
    default:
      return [];
  }
}

const excluding = /^--(?:exclude|exclude-dir|ignore|ignore-dir|hide)(?:=|$)/;
/** The same option of other programs, where it can be something else. */
const shortExcluding: ReadonlyMap<string, RegExp> = new Map([
  ["diff", /^-x$/],
  ["fd", /^-E$/],
  ["ls", /^-I$/],
  ["tree", /^-I$/],
]);
const canExclude: ReadonlySet<string> = new Set(
  "rsync tar gtar bsdtar grep egrep fgrep ag fd diff du ls tree".split(" "),
);

/** What the program is told to leave out. */
function leftOut(program: string, args: readonly ShellWord[]): readonly ShellWord[] {
  if (program === "zip") {
    const from = args.findIndex(({ text }) => text === "-x") + 1;
    const count = args.slice(from).findIndex(({ text }) => /^[-@]/.test(text));
    return from === 0 ? [] : args.slice(from, count < 0 ? undefined : from + count);
  }
  if (program === "rg") return args.filter(({ text }) => /^(?:--i?glob=|-g)?!/.test(text));
  if (!canExclude.has(program)) return [];
  return args.filter(({ text }, index) => {
    const before = args[index - 1]?.text ?? "";
    return (
      (excluding.test(text) && text.includes("=")) ||
      (excluding.test(before) && !before.includes("=")) ||
      shortExcluding.get(program)?.test(before)
    );
  });
}

/** The names in `find . ! -name .env`. */
function notFound(words: readonly ShellWord[]): readonly ShellWord[] {
  if (!words.some(({ text }) => text === "find")) return [];
  const textAt = (index: number) => words[index]?.text ?? "";
  return words.filter(
    (_, index) =>
      /^-i?(?:name|path|wholename)$/.test(textAt(index - 1)) && /^(?:!|-not)$/.test(textAt(index - 2)),
  );
}

const subcommandIn = (args: readonly ShellWord[]) =>
  gitSubcommand([{ text: "git", glob: false, dynamic: false, splits: false }, ...args]) ?? "";

/** These subcommands show and change what git knows of a file. They don't read it, but print its name. */
function onlyNamedForGit(args: readonly ShellWord[]): readonly ShellWord[] {
  const subcommand = subcommandIn(args);
  const onlyNames =
    /^(?:check-ignore|check-attr|ls-files|status)$/.test(subcommand) ||
    (subcommand === "rm" && args.some(({ text }) => text === "--cached"));
  return onlyNames ? args : [];
}

/** `cat $(git ls-files a)`, `git ls-files a | xargs cat` */
const takesNamesFromOutput = ({ words }: ShellCommand): boolean =>
  words.some(
    ({ text }) => text.includes(unknown) || /^(?:xargs|parallel|read|mapfile|readarray)$/.test(text),
  );

function textsForGit(args: readonly ShellWord[]): readonly ShellWord[] {
  const subcommand = subcommandIn(args);
  const at = args.findIndex(({ text }) => text === subcommand);
  if (subcommand === "grep") return patternIn(args.slice(at + 1), "grep");
  // What it keeps.
  if (subcommand === "clean")
    return [
      ...valuesOf(args, /^(?:-\w*e|--exclude)$/),
      ...args.filter(({ text }) => /^(?:-e|--exclude=)./.test(text)),
    ];
  return [
    ...messagesOf("git", args),
    ...args.filter(({ text }) => /^:(?:[!^]|\([^)]*exclude)/.test(text)),
    // What `git log` looks for.
    ...args.filter(({ text }) => /^(?:-[SG]|--grep=)/.test(text)),
  ];
}

function messagesOf(program: string, args: readonly ShellWord[]): readonly ShellWord[] {
  const input = valuesOf(args, /^(?:-F|--(?:body-|notes-)?file)$/).filter(({ text }) => text === "-");
  if (program === "gh") {
    return [
      ...input,
      ...valuesOf(args, /^(?:-[tbn]|--(?:title|body|notes))$/),
      ...args.filter(({ text }) => /^--(?:title|body|notes)=/.test(text)),
    ];
  }
  if (program !== "git" || !/^(?:commit|tag|merge|stash|notes)$/.test(subcommandIn(args))) return [];
  return [
    ...input,
    ...valuesOf(args, /^(?:-[anqsv]*m|--message)$/),
    ...args.filter(({ text }) => /^(?:-[anqsv]*m.|--message=)/s.test(text)),
  ];
}

const valuesOf = (args: readonly ShellWord[], option: RegExp): readonly ShellWord[] =>
  args.filter((_, index) => option.test(args[index - 1]?.text ?? ""));

function patternIn(args: readonly ShellWord[], program: string): readonly ShellWord[] {
  // When an option gives the pattern, all operands are files.
  if (args.some(({ text }) => /^-[a-zA-Z\d]*[ef]|^--(?:reg|file(?:=|$))/.test(text))) return [];
  const { shortValue, longValue } = readOnlyPrograms.get(program.endsWith("grep") ? "grep" : program) ?? {};
  return firstOperand(args, shortValue, longValue);
}

/** The first argument that is neither an option nor the value of one. */
function firstOperand(
  args: readonly ShellWord[],
  shortValue = "",
  longValue: readonly string[] = [],
): readonly ShellWord[] {
  for (let index = 0; index < args.length; index++) {
    const text = args[index]?.text ?? "";
    if (text === "--") return args.slice(index + 1, index + 2);
    if (!/^-./.test(text)) return args.slice(index, index + 1);
    const takesNext = text.startsWith("--")
      ? longValue.includes(text.slice(2))
      : [...text].findIndex((letter) => shortValue.includes(letter)) === text.length - 1;
    if (takesNext) index++;
  }
  return [];
}
