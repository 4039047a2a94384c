import { lstat, realpath } from "node:fs/promises";
import { translate } from "../../../shared/texts/translate.ts";

/** macOS runs these folders instead of showing what is in them. */
const bundleFolder = /\.(?:app|bundle|pkg|mpkg|prefPane|workflow)\/?$/i;

/** Throws the text for a folder that the file manager would not simply show. */
export async function requireOpenableFolder(path: string): Promise<void> {
  // A link counts as a link here, not as the folder to which it leads.
  if (!(await lstat(path)).isDirectory() || bundleFolder.test(await realpath(path))) {
    throw new Error(translate("core.main.errors.notAFolder"));
  }
}
