import { readFile, rename, rm, writeFile } from "node:fs/promises";
import { delimiter, join } from "node:path";

/* Support for tests: a small `gh` that stands first on the search path and answers as it is told. */

interface GhAnswer {
  readonly output?: string;
  readonly error?: string;
}

export interface StandInGh {
  /**
   * Keyed by the start of the command line, such as "pr view". An answer with an error makes the call fail.
   */
  answer(answers: Readonly<Record<string, GhAnswer>>): Promise<void>;
  /** The command lines since the last time. */
  takeCalls(): Promise<readonly string[]>;
}

export function installStandInGh(folder: string): StandInGh {
  process.env.PATH = `${folder}${delimiter}${process.env.PATH}`;
  return standInGhAt(folder);
}

/** For a folder that is on the search path already. The program appears there with its first answers. */
export function standInGhAt(folder: string): StandInGh {
  const calls = join(folder, "calls");
  return {
    async answer(answers) {
      const cases = Object.entries(answers).map(
        ([start, { output = "", error = "" }]) =>
          `${quote(start)}*) printf %s ${quote(output)}; printf %s ${quote(error)} >&2; exit ${error ? 1 : 0};;`,
      );
      const script = [`echo "$*" >> ${quote(calls)}`, 'case "$*" in', ...cases, "esac"].join("\n");
      // A call may be under way, and must not read half a script.
      await writeFile(join(folder, "gh.new"), `#!/bin/sh\n${script}\n`, { mode: 0o755 });
      await rename(join(folder, "gh.new"), join(folder, "gh"));
    },
    async takeCalls() {
      const text = await readFile(calls, "utf8").catch(() => "");
      await rm(calls, { force: true });
      return text.split("\n").filter(Boolean);
    },
  };
}

const quote = (text: string) => `'${text.replaceAll("'", "'\\''")}'`;
