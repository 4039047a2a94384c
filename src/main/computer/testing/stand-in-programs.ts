import { mkdtemp, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { pathToFileURL } from "node:url";

/** What the stand-ins of stand-in-program.mjs do. */
export interface StandInState {
  /** By program: it writes this to its error output, and ends with the code 1. */
  readonly failures?: Readonly<Record<string, string>>;
  /** The PNG that screencapture saves, in base64. Without it the person cancels. */
  readonly picture?: string;
  readonly screenSize?: { readonly width: number; readonly height: number };
  readonly isTrusted?: boolean;
  readonly hasScreenAccess?: boolean;
  readonly microphoneStatus?: number;
  /** Items with their types and data. */
  readonly pasteboard?: readonly Readonly<Record<string, string>>[];
  /** The event of this type can't be made, and the keystroke of this text fails. */
  readonly refused?: number | string;
}

/** The programs of macOS and Windows, as the only ones on a search path. */
export async function standInPrograms(initial: StandInState = {}) {
  const folder = await mkdtemp(join(tmpdir(), "programs-"));
  const source = pathToFileURL(join(import.meta.dirname, "stand-in-program.mjs"));
  for (const name of ["osascript", "screencapture", "open", "cmd.exe"]) {
    const script = `#!/bin/sh\nexec '${process.execPath}' '${source.pathname}' '${folder}' ${name} "$@"\n`;
    await writeFile(join(folder, name), script, { mode: 0o755 });
  }
  const set = (state: StandInState) =>
    writeFile(join(folder, "state.json"), JSON.stringify({ ...initial, ...state }));
  const log = join(folder, "log");
  await Promise.all([set({}), writeFile(log, "")]);
  return {
    env: { PATH: folder },
    set,
    /** What the programs have done since the last time. */
    async takeLog(): Promise<readonly string[]> {
      const lines = (await readFile(log, "utf8")).split("\n").filter(Boolean);
      await writeFile(log, "");
      return lines;
    },
  };
}
