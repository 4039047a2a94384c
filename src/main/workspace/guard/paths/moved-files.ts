import { isInside } from "../../../../shared/node/paths.ts";
import { translate } from "../../../../shared/texts/translate.ts";
import type { PermissionOptions } from "../permission.ts";
import type { Place } from "../place.ts";
import { holdsSensitivePath, isProtected, sensitivePaths } from "./guarded-paths.ts";
import { isPrivate, privateFilesOf } from "./private-files.ts";
import { isIgnoreFile } from "./special-files.ts";

/**
 * Returns why an agent may not move this file or folder to that path, worded for the agent; undefined if it
 * may.
 */
export function moveRefusal(
  from: string,
  to: string,
  { protectedPaths = [], orvaneIgnorePatterns = [] }: PermissionOptions,
  place: Place,
): string | undefined {
  const { disk } = place;
  const ends = [from, to].map((path) => ({ path, isPattern: false }));
  const realFrom = disk.realPath(from);
  if (
    ends.some((path) => isProtected(path, protectedPaths, place)) ||
    protectedPaths.some((folder) => isInside(realFrom, disk.realPath(folder)))
  ) {
    return "Tavrino's own data folder is protected";
  }
  if (ends.some(sensitivePaths(place)) || holdsSensitivePath(realFrom, place)) {
    return "a protected folder (keys, passwords, system)";
  }
  if (isIgnoreFile(from, place) || isIgnoreFile(to, place))
    return "it lists what the person keeps from agents";

  // Under another name a private file could be read.
  const files = privateFilesOf(orvaneIgnorePatterns);
  const target = disk.entry(from)?.kind === "folder" ? `${to}/` : to;
  return isPrivate(from, files, place) && !isPrivate(target, files, place)
    ? translate("core.orvaneignore.denyReason")
    : undefined;
}
