import { access, realpath } from "node:fs/promises";
import { resolve } from "node:path";
import { isInside, realPathAllowingMissing } from "../../../shared/node/paths.ts";
import { isOnOtherShare } from "../../../shared/system/platform-paths.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { withFileErrors } from "./file-errors.ts";

export interface PlaceInProject {
  /** The project's folder with its links resolved. */
  readonly root: string;
  /** The file or folder itself, wherever links lead; it may not exist yet. */
  readonly path: string;
}

/** Throws a message for the person if the path leads out of the project, also through a link. */
export async function resolveInProject(project: string, path: string): Promise<PlaceInProject> {
  const root = await withFileErrors(project, () => realpath(project));
  if (path.includes("\0")) throw new Error(translate("core.main.errors.notFound", { path }));
  const place = { root, path: await realPathAllowingMissing(pathBelow(root, path)) };
  requireInside(root, place.path);
  await requireReadableName(path, place.path);
  return place;
}

/** Throws for a path on another computer, before anything looks there. */
export function pathBelow(root: string, path: string): string {
  if (isOnOtherShare(path, [root], process.platform)) throw new Error(translate("core.fsops.outsideProject"));
  return resolve(root, path);
}

/**
 * A name that is not UTF-8 is shown with replacement characters, and so no longer leads to its file. Saving
 * under it must not create a second file.
 */
async function requireReadableName(path: string, place: string): Promise<void> {
  if (!path.includes("\ufffd")) return;
  await access(place).catch(() => {
    throw new Error(translate("core.fsops.unreadableName", { path }));
  });
}

export function requireInside(root: string, path: string): void {
  if (!isInside(root, path)) throw new Error(translate("core.fsops.outsideProject"));
}
