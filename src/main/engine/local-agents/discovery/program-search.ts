import { delimiter, dirname, isAbsolute, join } from "node:path";
import { canExecute, findInFolders, onlyInstalledPrograms } from "../../../../shared/node/find-program.ts";
import { runChild } from "../../../../shared/node/run-child.ts";
import type { Platform } from "../../../../shared/system/platform.ts";
import { windowsProgram } from "../../../../shared/system/shell-commands.ts";

export interface ProgramSearchOptions {
  readonly env: NodeJS.ProcessEnv;
  readonly platform: Platform;
  /** Searched in this order. */
  readonly folders: readonly string[];
  /** Asked for a program that is in none of the folders. */
  readonly loginShell?: string | undefined;
  readonly signal?: AbortSignal;
}

export interface ProgramOutput {
  readonly stdout: string;
  readonly stderr: string;
  readonly code: number;
}

const homeFolders = [
  ".local/bin",
  ".claude/local",
  ".npm-global/bin",
  ".bun/bin",
  ".volta/bin",
  ".yarn/bin",
  ".cargo/bin",
  "bin",
];
const systemFolders = ["/opt/homebrew/bin", "/usr/local/bin", "/usr/bin"];
const commandLimits = { timeoutMs: 8_000, maxBytes: 256 * 1024 };

/** Where people install programs. An application that the desktop starts has a shorter PATH than a terminal. */
export function usualPlaces(env: NodeJS.ProcessEnv, home: string, platform: Platform) {
  const path = (env.PATH ?? "").split(delimiter);
  if (platform === "win32") return { folders: path };
  const folders = [...path, ...homeFolders.map((folder) => join(home, folder)), ...systemFolders];
  return { folders, loginShell: env.SHELL || "/bin/zsh" };
}

/** Finds the agents' programs and runs their short commands. */
export class ProgramSearch {
  readonly platform: Platform;
  private readonly options: ProgramSearchOptions;
  private readonly found = new Map<string, Promise<string | null>>();

  constructor(options: ProgramSearchOptions) {
    this.options = options;
    this.platform = options.platform;
  }

  /** The result is cached, also when there is no such program. */
  find(name: string, isFresh = false): Promise<string | null> {
    const path = (!isFresh && this.found.get(name)) || this.search(name);
    this.found.set(name, path);
    return path;
  }

  /** The program's own folder is on PATH too: a version manager keeps the `node` that it needs beside it. */
  environmentFor(program: string): NodeJS.ProcessEnv {
    const { env, folders } = this.options;
    const own = isAbsolute(program) ? [dirname(program)] : [];
    const path = new Set([...folders, ...(env.PATH ?? "").split(delimiter), ...own].filter(Boolean));
    // Windows spells it "Path".
    const others = Object.entries(env).filter(([name]) => name.toUpperCase() !== "PATH");
    return {
      ...Object.fromEntries(others),
      ...onlyInstalledPrograms(this.platform),
      PATH: [...path].join(delimiter),
    };
  }

  /** Undefined when the program could not be started, or had to be ended. */
  async run(program: string, programArgs: readonly string[]): Promise<ProgramOutput | undefined> {
    const { file, args, windowsVerbatimArguments } = spawnArguments(program, programArgs, this.platform);
    const env = { ...this.environmentFor(program), NO_COLOR: "1" };
    const options = { ...commandLimits, env, windowsVerbatimArguments, signal: this.options.signal };
    const result = await runChild(file, args, options).catch(() => undefined);
    if (result?.ended !== "exit" || result.code === null) return undefined;
    return { stdout: String(result.stdout).trim(), stderr: String(result.stderr).trim(), code: result.code };
  }

  private async search(name: string): Promise<string | null> {
    const { folders, loginShell } = this.options;
    const names = this.platform === "win32" ? [`${name}.exe`, `${name}.cmd`] : [name];
    const installed = await findInFolders(folders, names);
    if (installed || !loginShell) return installed ?? null;
    // Only standard output counts: an interactive shell without a terminal complains on the other stream.
    const output = await this.run(loginShell, ["-ilc", `command -v ${name}`]);
    const path = output?.code === 0 ? output.stdout.split("\n").at(-1) : undefined;
    return path?.startsWith("/") && (await canExecute(path)) ? path : null;
  }
}

/** Windows starts the ".cmd" files that npm installs only through its shell. The arguments must need no quotes. */
export function spawnArguments(program: string, args: readonly string[], platform: Platform) {
  if (platform !== "win32" || !/\.cmd$/i.test(program)) return { file: program, args: [...args] };
  const line = `""${program}" ${args.join(" ")}"`;
  const file = windowsProgram("cmd.exe", process.env);
  return { file, args: ["/d", "/s", "/c", line], windowsVerbatimArguments: true };
}
