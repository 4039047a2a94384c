import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { findBrowser } from "../../src/desktop/chromium/find-browser.ts";

/** Writes a program for TAVRINO_BROWSER that starts the installed browser with further flags. */
export async function browserWithFlags(folder: string, flags: readonly string[]): Promise<string> {
  const path = join(folder, "browser-with-flags");
  const command = [findBrowser(), ...flags].map((word) => `'${word}'`).join(" ");
  await writeFile(path, `#!/bin/sh\nexec ${command} "$@"\n`, { mode: 0o755 });
  return path;
}
