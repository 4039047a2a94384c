import { access, constants, stat } from "node:fs/promises";
import { delimiter, isAbsolute, join } from "node:path";
import type { Platform } from "../system/platform.ts";
import { isBareCommandName, variableOf } from "../system/shell-commands.ts";

interface SearchOptions {
  readonly platform?: Platform;
  /** Of programs that can be started. Windows itself starts no others, only its shell does. */
  readonly endings?: readonly string[];
}

/**
 * Returns the full path of a program on the search path. For a bare name Windows would first look in the
 * working folder, which may be a downloaded project. Other systems never do that and get the name as it is.
 */
export async function findProgram(
  name: string,
  env: NodeJS.ProcessEnv = process.env,
  { platform = process.platform, endings = [".com", ".exe"] }: SearchOptions = {},
): Promise<string> {
  if (platform !== "win32" || !isBareCommandName(name)) return name;
  const path = variableOf(env, "PATH") ?? process.env.PATH ?? "";
  const names = [...(name.includes(".") ? [name] : []), ...endings.map((ending) => name + ending)];
  const found = await findInFolders(path.replaceAll('"', "").split(delimiter), names);
  if (found === undefined) throw Object.assign(new Error(`${name} is not installed`), { code: "ENOENT" });
  return found;
}

/**
 * For what starts in a project's folder by itself: the ".cmd" files of npm look for "node" there first. Not for the
 * commands of our own agents, in which "gradlew" and "call setup.bat" mean the project's files.
 */
export const onlyInstalledPrograms = (platform: Platform): NodeJS.ProcessEnv =>
  platform === "win32" ? { NoDefaultCurrentDirectoryInExePath: "1" } : {};

/** The first of the files that can be run. Folders that are not absolute are skipped. */
export async function findInFolders(
  folders: readonly string[],
  names: readonly string[],
): Promise<string | undefined> {
  for (const folder of new Set(folders.filter(isAbsolute))) {
    for (const path of names.map((name) => join(folder, name))) if (await canExecute(path)) return path;
  }
  return undefined;
}

export const canExecute = (path: string): Promise<boolean> =>
  access(path, constants.X_OK)
    .then(() => stat(path))
    .then(
      (status) => status.isFile(),
      () => false,
    );
