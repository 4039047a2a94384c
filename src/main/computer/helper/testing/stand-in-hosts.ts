/*
 * Puts scripts named like PowerShell and macOS's "open" on the search path, so that the Windows
 * and macOS ways of starting the helper can run on Linux. A setup file tells the program behind
 * them which C# to cut out and which Linux layer to add. It is written before the scripts, and
 * callers get back the changed environment and a way to read the log.
 */
import { mkdtemp, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { compact, helperSource, joinSources } from "../native-sources.ts";
import { nativeFiles } from "./open-helper.ts";

/** What is taken out of the C# that PowerShell is given, and what takes its place. */
interface Replacement {
  readonly windowsParts: readonly string[];
  readonly layer: string;
}

export interface HostSetup {
  readonly host: string;
  readonly linuxSource: string;
  readonly helper: Replacement;
  readonly inputHelper: Replacement;
  readonly refusesToken: boolean;
}

/**
 * Takes over the start of the input helper, and deletes the folder named by its first argument
 * before it serves.
 */
const inputMain = `static class Program {
  static void Main(string[] arguments) { System.IO.Directory.Delete(arguments[0], true); Tavrino.TavrinoInput.Serve(); }
}`;

/** Puts "powershell.exe" and "open" first on the search path. */
export async function standInHosts(env: NodeJS.ProcessEnv, { refusesToken = false } = {}) {
  const folder = await mkdtemp(join(tmpdir(), "hosts-"));
  const sources = (beginning: string) => joinSources(nativeFiles, [beginning]);
  const setup: HostSetup = {
    host: nativeFiles["linux/host.sh"] ?? "",
    linuxSource: helperSource(nativeFiles, "linux"),
    helper: { windowsParts: [sources("windows/")], layer: sources("linux/") },
    inputHelper: {
      windowsParts: [compact(sources("windows/win32-input.cs"))],
      layer: sources("linux/x11/") + inputMain,
    },
    refusesToken,
  };
  await writeFile(join(folder, "setup.json"), JSON.stringify(setup));
  const program = join(import.meta.dirname, "stand-in-hosts.mjs");
  for (const name of ["powershell.exe", "open"]) {
    // The script's own name is passed on as the role, followed by the caller's arguments
    // unchanged.
    const script = `#!/bin/sh\nexec '${process.execPath}' '${program}' '${folder}' ${name} "$@"\n`;
    await writeFile(join(folder, name), script, { mode: 0o755 });
  }
  return {
    env: { ...env, PATH: `${folder}:${env.PATH}` },
    /** Their arguments, and the lines that PowerShell has read. */
    log: async () => (await readFile(join(folder, "log"), "utf8")).trim().split("\n"),
  };
}
