/** Deletions that are hard to undo. They are confirmed one by one, also in full access. */
import { resolve, sep } from "node:path";
import { isInside } from "../../../../shared/node/paths.ts";
import { fullPath, type Place } from "../place.ts";
import { findProgram } from "../shell/command-words.ts";
import type { LocatedCommand } from "../shell/located-commands.ts";
import { gitSubcommand } from "./git-subcommand.ts";
import { isInOnePart } from "./in-order.ts";

/**
 * Only "many", "personalFolder" and "large" carry a detail. "forGood" isn't returned by
 * criticalDelete; it is the result of criticalComputerStep.
 */
export type CriticalOperation =
  | {
      readonly code:
        | "gitClean"
        | "findDelete"
        | "emptyTrash"
        | "recursive"
        | "fromList"
        | "wildcard"
        | "unknownTarget"
        | "systemFolder"
        | "folder"
        | "forGood";
    }
  | { readonly code: "many"; readonly count: number }
  | { readonly code: "personalFolder"; readonly folder: string }
  | { readonly code: "large"; readonly mb: number };

/**
 * The limit itself still passes: five targets are fine, six are "many".
 */
export const maxDeletedFiles = 5;
const largeBytes = 100 * 1024 * 1024;

/**
 * These are compared with the whole path, so deleting "/etc" is critical and deleting "/etc/hosts"
 * isn't.
 */
const systemFolders = "/ /System /Library /Applications /Users /usr /bin /private /etc /var".split(" ");
const personalFolders = "Documents Desktop Pictures Movies Music Library".split(" ");

/**
 * `forms` are the command line with and without quoting and expansions; `commands` are the commands in it.
 */
export function criticalDelete(
  forms: readonly string[],
  commands: readonly LocatedCommand[],
): CriticalOperation | undefined {
  // The words get past options, as in "git -C src clean -fd", which the pattern misses. The
  // pattern in turn sees the text of every form.
  if (commands.some(cleansRepository) || forms.some((form) => /\bgit\s+clean\b/.test(form))) {
    return { code: "gitClean" };
  }
  if (forms.some((form) => isInOnePart(form, /\bfind\b/, /\s-delete\b/))) return { code: "findDelete" };
  if (forms.some((form) => isInOnePart(form, /\bosascript\b/i, /\bempty\b/i, /\btrash\b/i))) {
    return { code: "emptyTrash" };
  }
  for (const command of commands) {
    const operation = criticalRemoval(command);
    if (operation) return operation;
  }
  return undefined;
}

function cleansRepository({ words }: LocatedCommand): boolean {
  return gitSubcommand(words) === "clean";
}

/** `rd /s /q a` and `Remove-Item -Recurse a` do on Windows what `rm -r a` does elsewhere. */
const removesTreeOnWindows = ({ words }: LocatedCommand): boolean => {
  // The name may stand in any case, since Windows ignores it. A name alone isn't enough: "rmdir x"
  // has no switch for the whole tree and passes.
  const at = findProgram({ words }, (name) => /^(?:rd|rmdir|del|erase|remove-item)$/i.test(name));
  // "/s" may be joined to other switches, as in "/S/Q", and "-Recurse" may be shortened down to
  // "-r".
  return at >= 0 && words.slice(at + 1).some(({ text }) => /^(?:(?:\/\w)*\/s(?:\/\w)*|-r\w*)$/i.test(text));
};

function criticalRemoval(command: LocatedCommand): CriticalOperation | undefined {
  if (removesTreeOnWindows(command)) return { code: "recursive" };
  const { words, places } = command;
  // Any word may be the remover, so it is also found behind "sudo", "xargs" or "git". A quoted
  // message such as 'rm -rf is gone' is one word and doesn't match.
  const remover = words.findIndex(({ text }) => /^(?:\/(?:.*\/)?s?bin\/)?(?:rm|srm|shred|trash)$/.test(text));
  if (remover < 0) return undefined;
  const args = words.slice(remover + 1);
  const options = args.filter(({ text }) => text.startsWith("-"));
  const targets = args.filter(({ text }) => !text.startsWith("-"));
  // Git then only forgets the files.
  const isForGit = gitSubcommand(words.slice(0, remover + 1)) === "rm";
  if (isForGit && options.some(({ text }) => text === "--cached")) return undefined;
  // This comes before the checks of targets, so "ls | xargs rm -r" is "recursive" and not
  // "fromList".
  if (options.some(({ text }) => /^-[a-z]*r[a-z]*$|^--r/i.test(text))) return { code: "recursive" };
  // Behind xargs, or with the "{}" of "find -exec", the names come from another program and can't
  // be counted or looked up here.
  const isListed = words.slice(0, remover).some(({ text }) => /(?:^|\/)xargs$/.test(text));
  if (isListed || targets.some(({ text }) => text.includes("{}"))) return { code: "fromList" };
  if (targets.some(({ text }) => /[*?[]/.test(text))) return { code: "wildcard" };
  if (targets.length > maxDeletedFiles) return { code: "many", count: targets.length };
  for (const { text, dynamic } of targets) {
    if (dynamic || /[$`]/.test(text)) return { code: "unknownTarget" };
    for (const place of places) {
      // The path depends on each possible place, but the project is that of the first one. In "cd
      // ~/Documents && rm a.txt", taking Documents as the working folder would exempt the file
      // from the personal folder rule.
      const operation = criticalTarget(fullPath(text, place), places[0] ?? place);
      if (operation) return operation;
    }
  }
  return undefined;
}

function criticalTarget(target: string, { cwd, home, disk }: Place): CriticalOperation | undefined {
  // Resolving drops a final slash and "..", so "/etc/" and "/x/../usr" are found in the list.
  const path = resolve(target);
  if (path === home || systemFolders.includes(path)) return { code: "systemFolder" };
  const folder = isInside(home, path) ? path.slice(home.length + 1).split(sep)[0] : undefined;
  if (folder && personalFolders.includes(folder) && !isInside(cwd, path)) {
    return { code: "personalFolder", folder };
  }
  const entry = disk.entry(target);
  if (entry?.kind === "folder") return { code: "folder" };
  // The size in the result is rounded: 104,857,601 bytes give 100.
  if (entry && entry.size > largeBytes) return { code: "large", mb: Math.round(entry.size / 1024 / 1024) };
  return undefined;
}
