import { realpath } from "node:fs/promises";
import { resolve } from "node:path";
import { isInside, realPathAllowingMissing } from "../../../shared/node/paths.ts";
import { translate } from "../../../shared/texts/translate.ts";

export interface PlaceInProject {
  /** The project's folder with its links resolved. */
  readonly root: string;
  /** The file or folder itself, wherever links lead; it may not exist yet. */
  readonly path: string;
}

/** Throws the text for the person when the path leads out of the project, be it through a link. */
export async function resolveInProject(project: string, path: string): Promise<PlaceInProject> {
  const root = await realpath(project);
  const place = { root, path: await realPathAllowingMissing(resolve(root, path)) };
  requireInside(root, place.path);
  return place;
}

export function requireInside(root: string, path: string): void {
  if (!isInside(root, path)) throw new Error(translate("core.fsops.outsideProject"));
}
