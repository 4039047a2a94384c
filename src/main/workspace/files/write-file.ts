import { randomBytes } from "node:crypto";
import { access, chmod, chown, constants, lstat, mkdir, readFile, realpath, stat } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { errorCode } from "../../../shared/errors.ts";
import { writeFileAtomic } from "../../../shared/node/write-file.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { withFileErrors } from "./file-errors.ts";
import { inFormOf } from "./in-form-of.ts";
import { requireInside, resolveInProject } from "./resolve-in-project.ts";

const newFileMode = 0o644;
/** The editor opens nothing larger, so a larger file is written unchanged. */
const maxTextBytes = 20 * 1024 * 1024;

/**
 * Saves a text file of the project atomically, and returns its new modification time. An existing file keeps
 * its mode, owner, line endings and byte order mark.
 */
export function writeProjectFile(project: string, path: string, text: string): Promise<number> {
  return withFileErrors(path || project, async () => {
    const { root, path: target } = await resolveInProject(project, path);
    const old = await statusOf(target);
    if (old && !old.isFile()) throw new Error(translate("core.fsops.notAFile", { path: path || project }));
    // Otherwise replacing the file would overwrite a write-protected one.
    if (old) await access(target, constants.W_OK);
    const isKnownText = old !== undefined && old.size <= maxTextBytes;
    const data = isKnownText ? inFormOf(await readFile(target), text) : text;
    const mode = old ? old.mode & 0o7777 : newFileMode;

    const folder = dirname(target);
    await mkdir(folder, { recursive: true });
    await writeFileAtomic(target, data, 0o600, {
      temporary: join(folder, temporaryName(basename(target))),
      async beforeReplacing(temporary) {
        const written = await lstat(temporary);
        // An agent may have put a link in the folder's place meanwhile.
        requireInside(root, written.isFile() ? await realpath(folder) : "/");
        if (old && (old.uid !== written.uid || old.gid !== written.gid)) {
          // Only root can change a file's owner, and only root needs to.
          await chown(temporary, old.uid, old.gid).catch(() => {});
        }
        await chmod(temporary, mode);
      },
    });
    return (await stat(target)).mtimeMs;
  });
}

async function statusOf(path: string) {
  try {
    return await stat(path);
  } catch (error) {
    if (errorCode(error) === "ENOENT") return undefined;
    throw error;
  }
}

/** File systems allow a name 255 bytes. */
function temporaryName(name: string): string {
  const start = Buffer.from(name)
    .subarray(0, 200)
    .toString()
    .replace(/\ufffd$/, "");
  return `.${start}.${randomBytes(8).toString("hex")}.orvane-tmp`;
}
