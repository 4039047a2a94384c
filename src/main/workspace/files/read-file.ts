import { isUtf8 } from "node:buffer";
import { readFile, stat } from "node:fs/promises";
import { extname } from "node:path";
import type { FileContent } from "../../../shared/projects/files.ts";
import { withFileErrors } from "./file-errors.ts";
import { resolveInProject } from "./resolve-in-project.ts";
import type { FilePreferences } from "./shown-files.ts";

const megabyte = 1024 * 1024;
const maxImageBytes = 8 * megabyte;
/** A zero byte in this many leading bytes marks a file as binary. */
const lookedAtBytes = 8_000;

const imageTypes: Readonly<Record<string, string>> = {
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".jpeg": "image/jpeg",
  ".gif": "image/gif",
  ".webp": "image/webp",
  ".svg": "image/svg+xml",
  ".bmp": "image/bmp",
  ".avif": "image/avif",
};

/** A file of the project as the editor and previews show it. */
export function readProjectFile(
  project: string,
  path: string,
  { editorLargeFileMB }: Pick<FilePreferences, "editorLargeFileMB">,
): Promise<FileContent> {
  return withFileErrors(path || project, async () => {
    const place = await resolveInProject(project, path);
    const status = await stat(place.path);
    const { mtimeMs, size } = status;
    const file = { path, content: "", mtimeMs, binary: false, tooLarge: false };
    if (size > editorLargeFileMB * megabyte) return { ...file, tooLarge: true };
    // Reading from a pipe might never end. A folder gets its own error message.
    if (!status.isFile() && !status.isDirectory()) return { ...file, binary: true };

    const bytes = await readFile(place.path);
    const type = bytes.length <= maxImageBytes ? imageTypes[extname(path).toLowerCase()] : undefined;
    // A file that is not UTF-8 counts as binary, because saving it as text would corrupt it.
    const binary = bytes.subarray(0, lookedAtBytes).includes(0) || !isUtf8(bytes);
    return {
      ...file,
      binary,
      content: binary ? "" : new TextDecoder().decode(bytes),
      ...(type && { dataUrl: `data:${type};base64,${bytes.toString("base64")}` }),
    };
  });
}
