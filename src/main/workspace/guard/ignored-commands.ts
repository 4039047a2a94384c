/** Keeps commands from the files that the person keeps from the agent. */
import { compileGlob } from "../../../shared/projects/glob.ts";
import type { IgnoreRule } from "../../../shared/projects/ignore-patterns.ts";
import { gitSubcommand } from "./git-subcommand.ts";
import { isIgnored, isIgnoredAsWritten } from "./ignored-paths.ts";
import type { LocatedCommand } from "./located-commands.ts";
import { hasWildcard } from "./path-pattern.ts";
import { pathTexts } from "./paths-in-command.ts";
import { fullPath, type Place } from "./place.ts";
import { programName, programWords } from "./shell-commands.ts";

export interface IgnoreVerdict {
  /** "deny": it names such a file. "ask": it could reach one without naming it. */
  readonly level: "deny" | "ask";
  /** The word of the command that says so. */
  readonly token: string;
}

/** They show what other files and older versions hold. */
const gitContentSubcommands: ReadonlySet<string> = new Set(
  `show grep log diff blame annotate cat-file stash archive format-patch whatchanged difftool reflog
  show-branch bundle diff-tree diff-index diff-files range-diff`.split(/\s+/),
);
const treeSearchPrograms: ReadonlySet<string> = new Set("rg ripgrep ag ack fd fdfind find tree".split(" "));

export function checkIgnored(
  commands: readonly LocatedCommand[],
  rules: readonly IgnoreRule[],
  root: Place,
): IgnoreVerdict | undefined {
  if (rules.length === 0) return undefined;
  let ask: IgnoreVerdict | undefined;
  for (const command of commands) {
    for (const { text } of [...command.words, ...command.redirects.map(({ target }) => target)]) {
      for (const token of pathTexts(text)) {
        const verdict = checkToken(token, rules, command.places, root);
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
  rules: readonly IgnoreRule[],
  places: readonly Place[],
  root: Place,
): IgnoreVerdict | undefined {
  for (const place of places) {
    if (namesIgnored(token, rules, place, root)) return { level: "deny", token };
    // A blank inside is more likely a text than a pattern.
    if (!hasWildcard(token) || /\s/.test(token)) continue;
    const names = token.includes("**") ? undefined : expandGlob(token, place);
    if (!names) return { level: "ask", token };
    const ignored = names.find((name) => namesIgnored(name, rules, place, root));
    if (ignored !== undefined) return { level: "deny", token: ignored };
  }
  return undefined;
}

function namesIgnored(name: string, rules: readonly IgnoreRule[], place: Place, root: Place): boolean {
  if (place !== root) return isIgnored(fullPath(name, place), rules, root);
  // Most words are names without a folder. When they are no links, nothing has to be looked up.
  const isPlain = !name.includes("/") && !root.disk.links(root.cwd).includes(name);
  return isPlain ? isIgnoredAsWritten(name, rules, root) : isIgnored(name, rules, root);
}

/** The files that a wildcard in the last part of the path finds; undefined when there are wildcards before it. */
export function expandGlob(pattern: string, place: Place): readonly string[] | undefined {
  const nameAt = pattern.lastIndexOf("/") + 1;
  const folder = pattern.slice(0, nameAt);
  if (hasWildcard(folder)) return undefined;
  const matches = compileGlob(
    pattern
      .slice(nameAt)
      .replace(/\[[^\]]*\]/g, "?")
      .toLowerCase(),
  );
  const names = place.disk.names(fullPath(folder || ".", place));
  return names.filter((name) => matches(name.toLowerCase())).map((name) => folder + name);
}

/** What lets the command reach files that it doesn't name. */
function reachOf(command: LocatedCommand): string | undefined {
  const [program, ...args] = programWords(command).words;
  const name = programName(program ?? "");
  if (name === "git") {
    const subcommand = gitSubcommand([name, ...args]) ?? "";
    return gitContentSubcommands.has(subcommand) ? `git ${subcommand}` : undefined;
  }
  if (treeSearchPrograms.has(name)) return name;
  const isRecursive = (arg: string) =>
    /^-[a-zA-Z]*[rR][a-zA-Z]*$/.test(arg) || /^--(?:r|deref|directories=recurse)/.test(arg);
  return /^(?:grep|egrep|fgrep|zgrep)$/.test(name) && args.some(isRecursive) ? `${name} -r` : undefined;
}
