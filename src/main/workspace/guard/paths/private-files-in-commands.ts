/** Keeps commands away from the files that the person hides from the agent. */
import { compileGlob } from "../../../../shared/projects/glob.ts";
import { gitSubcommand } from "../commands/git-subcommand.ts";
import { fullPath, type Place } from "../place.ts";
import { findProgram, programName, type ShellWord } from "../shell/command-words.ts";
import type { LocatedCommand } from "../shell/located-commands.ts";
import { hasWildcard, unknown } from "./path-pattern.ts";
import { pathTexts, plainNames } from "./paths-in-command.ts";
import { isPrivate, isPrivateAsWritten, type PrivateFiles } from "./private-files.ts";
import { textArgumentsOf } from "./text-arguments.ts";

export interface PrivacyVerdict {
  /** "deny": it names such a file. "ask": it could reach one without naming it. */
  readonly level: "deny" | "ask";
  /** The word of the command that caused this. */
  readonly token: string;
}

/** They show what other files and older versions hold. */
const gitContentSubcommands: ReadonlySet<string> = new Set(
  `show grep log diff blame annotate cat-file stash archive format-patch whatchanged difftool reflog
  show-branch bundle diff-tree diff-index diff-files range-diff`.split(/\s+/),
);
/** All of them look through folders, but "grep" and "diff" only when they are told to. */
const searchPrograms: ReadonlySet<string> = new Set(
  "git rg ripgrep ag ack fd fdfind find tree grep egrep fgrep zgrep rgrep diff".split(" "),
);

export function checkPrivateFiles(
  commands: readonly LocatedCommand[],
  files: PrivateFiles,
  root: Place,
): PrivacyVerdict | undefined {
  if (files.rules.length === 0) return undefined;
  const isText = textArgumentsOf(commands);
  let ask: PrivacyVerdict | undefined;
  for (const command of commands) {
    const staysHere = plainNames(command);
    for (const word of [...command.words, ...command.redirects.map(({ target }) => target)]) {
      const { text, glob, splits } = word;
      if (staysHere(text) && !files.quickFilter.test(text.toLowerCase())) continue;
      for (const token of pathTexts(text)) {
        const verdict = checkToken(token, glob || splits, files, command.places, root);
        if (verdict && isText(word, command)) break;
        if (verdict?.level === "deny") return verdict;
        ask ??= verdict;
      }
    }
    const token = reachOf(command);
    if (token) ask ??= { level: "ask", token };
  }
  return ask;
}

function checkToken(
  token: string,
  isGlob: boolean,
  files: PrivateFiles,
  places: readonly Place[],
  root: Place,
): PrivacyVerdict | undefined {
  for (const place of places) {
    if (namesPrivate(token, files, place, root)) {
      return { level: "deny", token: token.replaceAll(unknown, "…") };
    }
    // A blank inside is more likely a text than a pattern.
    if (!isGlob || !/^[^\s*?[]*[*?[]\S*$/.test(token)) continue;
    const names = token.includes("**") ? undefined : expandGlob(token, place);
    if (!names) return { level: "ask", token };
    const found = names.find((name) => namesPrivate(name, files, place, root));
    if (found !== undefined) return { level: "deny", token: found };
  }
  return undefined;
}

function namesPrivate(written: string, files: PrivateFiles, place: Place, root: Place): boolean {
  // Only Windows separates folders with a backslash. Elsewhere it mostly stands in a pattern: 'process\.env'.
  const name = place.platform === "win32" ? written : written.replaceAll("\\", "_");
  if (place !== root) return isPrivate(fullPath(name, place), files, root);
  // Most words are names without a folder. When they are no links, nothing has to be looked up.
  const isPlain = !name.includes("/") && !root.disk.links(root.cwd).includes(name);
  return isPlain ? isPrivateAsWritten(name, files, root) : isPrivate(name, files, root);
}

/** The files that a wildcard in the last part of the path finds; undefined when there are wildcards before it. */
function expandGlob(pattern: string, place: Place): readonly string[] | undefined {
  if (/[^/]\/$/.test(pattern)) {
    const isFolder = (name: string) => place.disk.entry(fullPath(name, place))?.kind === "folder";
    return expandGlob(pattern.slice(0, -1), place)?.filter(isFolder);
  }
  const nameAt = pattern.lastIndexOf("/") + 1;
  const folder = pattern.slice(0, nameAt);
  if (hasWildcard(folder)) return undefined;
  const matches = compileGlob(
    pattern
      .slice(nameAt)
      .replace(/\[[!^]?\]?(?:\[:\w+:\]|[^\]])*\]/g, "?")
      .toLowerCase(),
  );
  const findsHidden = !/^[*?[]/.test(pattern.slice(nameAt));
  return place.disk
    .names(fullPath(folder || ".", place))
    .filter((name) => (findsHidden || !name.startsWith(".")) && matches(name.toLowerCase()))
    .map((name) => folder + name);
}

/** Returns the word that lets the command reach files that it doesn't name. */
function reachOf(command: LocatedCommand): string | undefined {
  const at = findProgram(command, (name) => searchPrograms.has(name));
  if (at < 0) return undefined;
  const [program, ...args] = command.words.slice(at);
  const name = programName(program?.text ?? "");
  if (name === "git") {
    const subcommand = gitSubcommand(command.words) ?? "";
    return gitContentSubcommands.has(subcommand) ? `git ${subcommand}` : undefined;
  }
  if (name === "diff") {
    const isFolder = ({ text, glob }: ShellWord) =>
      glob ||
      command.places.some(
        (place) => place.disk.entry(fullPath(text.replace(/^--\S+?=/, ""), place))?.kind === "folder",
      );
    return args.some(isFolder) ? "diff" : undefined;
  }
  if (!name.endsWith("grep") || name === "rgrep") return name;
  const texts = args.map(({ text }) => text);
  return texts.some((text, index) => makesGrepRecursive(text, texts[index + 1])) ? `${name} -r` : undefined;
}

/** "-rnA2", "--recursive", "-d recurse". Grep takes the beginning of a name or value for the whole. */
function makesGrepRecursive(option: string, next = ""): boolean {
  if (/^-[a-zA-Z\d]*[rR]/.test(option.replace(/[efABCmD].*/s, "")) || /^--(?:rec|der)/.test(option))
    return true;
  const directories = /^(?:-[a-zA-Z\d]*?d|--dir?[a-z]*=?)(.*)$/s.exec(option);
  return directories !== null && (directories[1] || next).startsWith("rec");
}
