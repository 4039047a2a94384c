/** The person's global preferences: language and appearance. */
import { watch } from "node:fs";
import { join } from "node:path";
import { Emitter } from "../../shared/emitter.ts";
import { errorCode } from "../../shared/errors.ts";
import { createQueue } from "../../shared/queue.ts";
import type { Desktop } from "../desktop.ts";
import type { Releases } from "../releases.ts";
import { ProgramError, runProgram } from "./run-program.ts";

/** Node knows only the terminal's language, and none when the application opens at login. */
export async function readLocale(env: NodeJS.ProcessEnv): Promise<string> {
  const languages = await readPreference("AppleLanguages", env);
  return /[a-z]{2,3}(?:-[A-Za-z\d]+)*/.exec(languages)?.[0] ?? Intl.DateTimeFormat().resolvedOptions().locale;
}

/** A change is noticed when macOS writes it to the preferences file, which can take some seconds. */
export async function openColourScheme(
  home: string,
  env: NodeJS.ProcessEnv,
  releases: Releases,
): Promise<Desktop["colourScheme"]> {
  const changed = new Emitter();
  const enqueue = createQueue();
  let isDark = false;
  const update = () =>
    enqueue(async () => {
      const wasDark = isDark;
      isDark = (await readPreference("AppleInterfaceStyle", env)) === "Dark";
      if (isDark !== wasDark) changed.emit();
    });
  const report = (error: unknown) => console.error("Changes of the appearance can't be followed.", error);
  try {
    const watcher = watch(join(home, "Library/Preferences"), { persistent: false }, (_event, file) => {
      if (file === ".GlobalPreferences.plist") update().catch(report);
    });
    watcher.on("error", report);
    releases.add(() => watcher.close());
  } catch (error) {
    report(error);
  }
  await update();
  return {
    get isDark() {
      return isDark;
    },
    onChange: changed.subscribe,
  };
}

/** Returns an empty string for a preference that is not set or can't be read. */
function readPreference(key: string, env: NodeJS.ProcessEnv): Promise<string> {
  return runProgram("defaults", ["read", "-g", key], { env, timeoutMs: 10_000 }).catch((error: unknown) => {
    if (error instanceof ProgramError || errorCode(error) === "ENOENT") return "";
    throw error;
  });
}
