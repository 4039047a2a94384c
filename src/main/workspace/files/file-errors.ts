import { access, constants } from "node:fs/promises";
import { errorCode } from "../../../shared/errors.ts";
import { translate } from "../../../shared/texts/translate.ts";

/** Runs an operation on a file of the project. What the file system refuses is told in the person's words. */
export async function withFileErrors<T>(path: string, operation: () => Promise<T>): Promise<T> {
  try {
    return await operation();
  } catch (error) {
    const text = describe(errorCode(error), path);
    throw text === undefined ? error : new Error(text, { cause: error });
  }
}

/** Throws the text for the person when the folder is gone, or closed to them. */
export const requireFolder = (path: string): Promise<void> =>
  // With the dot, a file in the folder's place won't do.
  withFileErrors(path, () => access(`${path}/.`, constants.R_OK | constants.X_OK));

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
