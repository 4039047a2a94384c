import { resolve } from "node:path";
import { isRecord } from "../../../shared/is-record.ts";
import { createYielder } from "../../../shared/node/pause.ts";
import type { AgentMode } from "../../../shared/settings/preferences.ts";
import { commandsOfInput } from "../../../shared/threads/command-lines.ts";
import { editedPaths } from "../../../shared/threads/patch-text.ts";
import { pathsToRead } from "../../../shared/threads/tool-input.ts";
import { commandTools, editTools, readTools, searchTools } from "../../../shared/threads/tool-names.ts";
import { withLinkTargets } from "./paths/link-targets.ts";
import { type NamedPath, pathsInCommand } from "./paths/paths-in-command.ts";
import { textArgumentsOf } from "./paths/text-arguments.ts";
import type { PermissionDecision, PermissionOptions } from "./permission.ts";
import { fullPath, type Place } from "./place.ts";
import { type LocatedCommand, locatedCommands } from "./shell/located-commands.ts";
import { plainForms } from "./shell/plain-forms.ts";
import { shellCommands } from "./shell/shell-commands.ts";

/** A call with everything that the checks want to know of it. */
export interface GuardedCall {
  readonly mode: AgentMode;
  /** In this mode nothing may be changed. */
  readonly changesNothing: boolean;
  readonly tool: string;
  /** As it came: a patch may be a plain text. */
  readonly input: unknown;
  /** The input's fields; none when it is no record. */
  readonly fields: Readonly<Record<string, unknown>>;
  readonly options: PermissionOptions;
  readonly place: Place;
  readonly commands: readonly CommandLine[];
  /** What an editing tool writes. */
  readonly edited: readonly string[];
  /** The paths that a reading or search tool reads; undefined if they can't be determined. */
  readonly read: readonly string[] | undefined;
}

export interface CommandLine {
  readonly text: string;
  /** The text as written, and with quoting and expansions resolved. */
  readonly forms: readonly string[];
  readonly parts: readonly LocatedCommand[];
  /** The same without arguments that are only text, such as a pattern to look for. */
  readonly opening: readonly LocatedCommand[];
  /** What these name. */
  readonly paths: readonly NamedPath[];
}

/** Returns a decision, or undefined to leave the call to the next check. */
export type Check = (call: GuardedCall) => PermissionDecision | undefined;

export async function toolCall(
  mode: AgentMode,
  tool: string,
  input: unknown,
  options: PermissionOptions,
  place: Place,
  pause = createYielder(),
): Promise<GuardedCall> {
  const fields = isRecord(input) ? input : {};
  // The tools take ".." away before they follow links.
  const full = (path: string) => resolve(fullPath(path, place));
  const searched = [fields.path, fields.directory].find((path) => typeof path === "string" && path !== "");
  const read = readTools.has(tool) ? pathsToRead(input) : typeof searched === "string" ? [searched] : [];
  return {
    mode,
    changesNothing: mode === "plan" || mode === "question",
    tool,
    input,
    fields,
    options,
    place,
    commands: commandTools.has(tool) ? await commandLines(commandsOfInput(input), place, pause) : [],
    edited: editTools.has(tool) ? editedPaths(input).map(full) : [],
    read: readTools.has(tool) || searchTools.has(tool) ? read?.map(full) : undefined,
  };
}

/** A line may hold thousands of commands, so the event loop gets its turn between the steps. */
async function commandLines(
  texts: readonly string[],
  place: Place,
  pause: () => Promise<void>,
): Promise<readonly CommandLine[]> {
  const lines: CommandLine[] = [];
  for (const text of texts) {
    await pause();
    // Parsing takes longest. Its result is cached for the next step.
    shellCommands(text);
    await pause();
    const parts = locatedCommands(text, place);
    const isText = textArgumentsOf(parts);
    const opening: LocatedCommand[] = [];
    const paths: (readonly NamedPath[])[] = [];
    for (const part of parts) {
      await pause();
      const words = withLinkTargets({ ...part, words: part.words.filter((word) => !isText(word, part)) });
      opening.push({ ...part, words });
      paths.push(pathsInCommand({ ...part, words }));
    }
    await pause();
    lines.push({ text, forms: plainForms(text, parts), parts, opening, paths: paths.flat() });
  }
  return lines;
}
