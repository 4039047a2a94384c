import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { errorCode } from "../../shared/errors.ts";
import { writeFileAtomic } from "../../shared/node/write-file.ts";
import { execValue } from "./login-item.ts";

/**
 * The script "add-to-menu" of a package has written the entry, if there is one. It is corrected after the
 * application's folder or Node has moved.
 */
export async function correctMenuEntry(
  dataFolder: string,
  name: string,
  command: readonly string[],
): Promise<void> {
  const path = join(dataFolder, "applications", `${name.toLowerCase()}.desktop`);
  const entry = await readFile(path, "utf8").catch((error: unknown) => {
    if (errorCode(error) === "ENOENT") return "";
    throw error;
  });
  const corrected = entry.replace(/^Exec=.*$/m, () => `Exec=${execValue(command)}`);
  if (corrected !== entry) await writeFileAtomic(path, corrected, 0o644);
}
