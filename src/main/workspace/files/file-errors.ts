import { access, constants } from "node:fs/promises";
import { errorCode } from "../../../shared/errors.ts";
import { requireAnswer } from "../../../shared/node/ask-folder.ts";
import { translate } from "../../../shared/texts/translate.ts";

/** Runs an operation on a project file, and turns file system errors into messages for the person. */
export async function withFileErrors<T>(path: string, operation: () => Promise<T>): Promise<T> {
  try {
    return await operation();
  } catch (error) {
    const text = describe(errorCode(error), path);
    throw text === undefined ? error : new Error(text, { cause: error });
  }
}

/** Throws a message for the person if the folder is missing or inaccessible, or if its drive doesn't answer. */
export async function requireFolder(path: string): Promise<void> {
  await requireAnswer(path);
  // The trailing dot makes the check fail if the path is a file.
  await withFileErrors(path, () => access(`${path}/.`, constants.R_OK | constants.X_OK));
}

function describe(code: string | undefined, path: string): string | undefined {
  switch (code) {
    case "ENOENT":
    case "ENOTDIR":
      return translate("core.main.errors.notFound", { path });
    case "EACCES":
    case "EPERM":
    case "EROFS":
      return translate("core.fsops.accessDenied", { path });
    case "ENOSPC":
    case "EDQUOT":
      return translate("core.fsops.diskFull", { path });
    case "EISDIR":
    case "EEXIST":
      return translate("core.fsops.notAFile", { path });
    default:
      return undefined;
  }
}
