/*
 * Judges shell commands, and offers its single tests to the code that decides what an approved
 * plan covers. The main check goes from strict questions to permissions: sensitive files and git
 * with a risky configuration come first, so neither the read-only rule nor the allow list can let
 * them through. Only then does the mode matter, and outside auto mode the person is asked.
 */
import { isInside } from "../../../../shared/node/paths.ts";
import { commandTools } from "../../../../shared/threads/tool-names.ts";
import { matchesAllowList } from "../commands/command-lists.ts";
import { isReadOnlyCommand, isReadOnlySegment } from "../commands/read-only.ts";
import { isRiskyCommand } from "../commands/risky-commands.ts";
import { holdsSensitivePath, mentionsSensitiveFolder, sensitivePaths } from "../paths/guarded-paths.ts";
import { unknown } from "../paths/path-pattern.ts";
import { wholeFolders } from "../paths/whole-folders.ts";
import { writtenPaths } from "../paths/written-paths.ts";
import { allow, allowFor, ask, askFor } from "../permission.ts";
import { fullPath, type Place } from "../place.ts";
import type { LocatedCommand } from "../shell/located-commands.ts";
import { readCommand } from "../shell/read-command.ts";
import { withoutMessages } from "../shell/without-messages.ts";
import type { Check, CommandLine } from "../tool-call.ts";

/** Judges the command tools, in the modes that allow changes. */
export const commands: Check = ({ mode, tool, commands, options, place }) => {
  if (!commandTools.has(tool)) return undefined;
  if (commands.some((command) => readsSensitiveFile(command, place))) {
    return { ...askFor("core.permissions.ask.sensitiveFileRead"), strict: true };
  }
  if (commands.some((command) => couldRunRepositoryProgram(command, place))) {
    return { ...askFor("core.permissions.ask.riskyCommand"), strict: true };
  }
  // `every` is true for an empty list, so without the length test a call with no commands would be
  // allowed.
  const areAll = (test: (command: CommandLine) => boolean) => commands.length > 0 && commands.every(test);
  if (options.safeCommands && areAll(({ text }) => isReadOnlyCommand(text, place))) {
    return allowFor("core.permissions.allow.readOnlyCommand");
  }
  if (areAll(({ text }) => matchesAllowList(text, options.allowList ?? [], place))) {
    return allowFor("core.permissions.allow.allowedCommand");
  }
  if (mode !== "auto") return ask;
  return areAll((command) => !isRiskyIn(command, place))
    ? allow
    : askFor("core.permissions.ask.riskyCommand");
};

/**
 * Messages are taken out first, so that text which only mentions a folder isn't matched. The last
 * test covers commands that take in a whole folder with a sensitive path somewhere below it.
 */
export const readsSensitiveFile = ({ text, paths, parts }: CommandLine, place: Place): boolean =>
  mentionsSensitiveFolder(withoutMessages(text), place) ||
  (paths.length > 0 && paths.some(sensitivePaths(place))) ||
  parts.some((part) => wholeFolders(part).some((folder) => holdsSensitivePath(folder, place)));

/** It runs git, and the repository's configuration can make git run something else. */
export const couldRunRepositoryProgram = ({ forms, parts }: CommandLine, { disk }: Place): boolean =>
  forms.some((form) => /(?:^|[\s;&|(/])git(?:\s|$)/.test(form)) &&
  parts.some(({ places }) => places.some(({ cwd }) => disk.hasRiskyGitConfig(cwd)));

/** Risky by its words, or because it writes outside the working folder. */
export function isRiskyIn({ text, forms, parts }: CommandLine, place: Place): boolean {
  // The two halves are independent: a command with harmless words is still risky when one of its
  // parts writes outside.
  return (
    (isRiskyCommand(text, forms) && isRiskyBesidesReading(text, place)) ||
    parts.some((part) => writesOutside(part, place))
  );
}

/** In `ps aux | grep node` the second part runs no node. */
function isRiskyBesidesReading(text: string, place: Place): boolean {
  const segments = readCommand(withoutMessages(text));
  const others = segments?.filter((segment) => !isReadOnlySegment(segment, place));
  // Only the segments that do more than read are joined and judged again. If the command can't be
  // split, `others` is undefined and the first verdict of risky stands.
  return others === undefined || isRiskyCommand(others.map((segment) => segment.text).join(" | "));
}

/**
 * Paths with an unknown piece can't be placed and are left out, as are the standard devices such
 * as /dev/null. Real paths are compared on both sides, so a link inside the working folder that
 * leads elsewhere counts as outside. A part may run from several places, and one of them outside
 * is enough.
 */
function writesOutside(command: LocatedCommand, { cwd, disk }: Place): boolean {
  const written = writtenPaths(command).filter(
    (path) => !path.includes(unknown) && !/^\/dev\/(?:null|stdout|stderr|tty)$/.test(path),
  );
  const isOutside = (path: string) => !isInside(disk.realPath(cwd), disk.realPath(path));
  return written.some((path) => command.shellPlaces.some((place) => isOutside(fullPath(path, place))));
}
