import { mkdir, rm } from "node:fs/promises";
import { dirname, join } from "node:path";
import { writeFileAtomic } from "../../shared/node/write-file.ts";
import type { Desktop } from "../desktop.ts";

/** Opens the application with the session: https://specifications.freedesktop.org/autostart-spec/latest/ */
export function openLoginItem(
  applicationData: string,
  name: string,
  /** The command that starts the application; undefined where there is none. */
  command: readonly string[] | undefined,
): Desktop["loginItem"] {
  const path = join(applicationData, "autostart", `${name}.desktop`);
  return {
    isAvailable: command !== undefined,
    async set(isOn) {
      if (!isOn) return rm(path, { force: true });
      if (command === undefined) throw new Error("This application can't be started by itself");
      await mkdir(dirname(path), { recursive: true });
      const lines = ["[Desktop Entry]", "Type=Application", `Name=${name}`, `Exec=${execValue(command)}`, ""];
      await writeFileAtomic(path, lines.join("\n"), 0o644);
    },
  };
}

/**
 * Two layers, as the standard has them: inside quotes some characters are escaped, "%" begins a field
 * code, and in the whole value backslashes and line breaks are escaped once more.
 */
export function execValue(command: readonly string[]): string {
  const quoted = command.map((argument) =>
    /^[\w@+,./:-]+$/.test(argument) ? argument : `"${argument.replace(/["`$\\]/g, "\\$&")}"`,
  );
  return quoted.join(" ").replaceAll("%", "%%").replaceAll("\\", "\\\\").replaceAll("\n", "\\n");
}
