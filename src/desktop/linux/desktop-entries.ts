/**
 * The applications that the desktop's launcher lists. A name is never looked up on the search path, where
 * "reboot" and "sh" would pass for applications.
 * https://specifications.freedesktop.org/desktop-entry-spec/latest/
 */
import { readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { errorCode } from "../../shared/errors.ts";
import { listBelow } from "../../shared/node/list-below.ts";
import { startDetached } from "./open.ts";

export interface DesktopEntry {
  /** The file's name without ".desktop". */
  readonly id: string;
  /** The plain name first, then its translations. */
  readonly names: readonly string[];
  /** Program and arguments, with field codes such as "%f". */
  readonly command: readonly string[];
}

/** Starts the application with this name, translated name or file name. `target` is a path or an address. */
export async function openApplication(
  name: string,
  target: string | undefined,
  env: NodeJS.ProcessEnv,
): Promise<void> {
  const entry = findEntry(await listDesktopEntries(env), name);
  if (!entry) throw new Error(`No installed application is named "${name}".`);
  const [program = "", ...args] = commandLine(entry, target);
  const failure = await startDetached(program, args, env);
  if (failure !== undefined) throw new Error(`${name} could not be started (${failure}).`);
}

function findEntry(entries: readonly DesktopEntry[], name: string): DesktopEntry | undefined {
  const wanted = name.trim().toLowerCase();
  const isWanted = (text = "") => text.toLowerCase() === wanted;
  return (
    entries.find(({ id, names }) => isWanted(id) || isWanted(`${id}.desktop`) || isWanted(names[0])) ??
    entries.find(({ names }) => names.some((translated) => isWanted(translated)))
  );
}

/** An entry in an earlier folder replaces, or hides, one with the same id in a later folder. */
async function listDesktopEntries(env: NodeJS.ProcessEnv): Promise<readonly DesktopEntry[]> {
  const own = env.XDG_DATA_HOME || join(env.HOME || homedir(), ".local/share");
  const shared = (env.XDG_DATA_DIRS || "/usr/local/share:/usr/share").split(":").filter(Boolean);
  const entries = new Map<string, DesktopEntry | undefined>();
  for (const folder of [own, ...shared].map((data) => join(data, "applications"))) {
    const files = await listBelow(folder).catch(ignoreUnreadable);
    for (const file of files?.filter((name) => name.endsWith(".desktop")).sort() ?? []) {
      const id = file.slice(0, -".desktop".length).replaceAll("/", "-");
      const text = entries.has(id) ? undefined : await readFile(join(folder, file)).catch(ignoreUnreadable);
      if (text) entries.set(id, parseEntry(id, text.toString()));
    }
  }
  return [...entries.values()].filter((entry) => entry !== undefined);
}

function ignoreUnreadable(error: unknown): undefined {
  if (errorCode(error) === undefined) throw error;
}

/** Returns undefined unless the entry is an application with a window of its own. */
export function parseEntry(id: string, text: string): DesktopEntry | undefined {
  const group = text.split(/^\[/m).find((part) => part.startsWith("Desktop Entry]")) ?? "";
  const pairs = [...group.matchAll(/^([\w-]+(?:\[[^\]\n]*\])?) *= *(.*)$/gm)];
  const fields = new Map(pairs.map(([, key = "", value = ""]) => [key, unescapeValue(value.trim())]));
  const isOff = fields.get("Hidden") === "true" || fields.get("Terminal") === "true";
  const command = splitCommand(fields.get("Exec") ?? "");
  if (fields.get("Type") !== "Application" || isOff || command.length === 0) return undefined;
  const translations = [...fields].filter(([key]) => key.startsWith("Name[")).map(([, name]) => name);
  return { id, names: [fields.get("Name") ?? id, ...translations], command };
}

const escapes: Readonly<Record<string, string>> = { s: " ", n: "\n", t: "\t", r: "\r", "\\": "\\" };
const unescapeValue = (value: string) => value.replace(/\\(.)/g, (all, sign: string) => escapes[sign] ?? all);

const splitCommand = (line: string): string[] =>
  [...line.matchAll(/(?:"(?:\\.|[^"\\])*"|'[^']*'|[^\s"'])+/g)].map(([word]) =>
    word.replace(/"((?:\\.|[^"\\])*)"|'([^']*)'/g, (_all, double?: string, single?: string) =>
      double === undefined ? (single ?? "") : double.replace(/\\(.)/g, "$1"),
    ),
  );

/** The target only ever becomes a whole argument: inside one, such as a line for "sh -c", it would be code. */
export function commandLine({ command, names }: DesktopEntry, target: string | undefined): readonly string[] {
  const isSlot = (word: string) => /^(?:--?[\w-]+=)?%[fFuU]$/.test(word);
  if (target !== undefined && !command.some(isSlot)) {
    throw new Error(`${names[0]} can't be given a file or an address to open.`);
  }
  return command.flatMap((word) => {
    if (isSlot(word)) {
      if (target === undefined) return [];
      const wantsPath = /f$/i.test(word) && /^file:/i.test(target);
      return [word.slice(0, -2) + (wantsPath ? fileURLToPath(target) : target)];
    }
    if (word === "%c") return names.slice(0, 1);
    const filled = word.replace(/%(.)/g, (_all, code: string) => (code === "%" ? "%" : ""));
    return filled === "" && word !== "" ? [] : [filled];
  });
}
