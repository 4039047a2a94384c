import { realpath } from "node:fs/promises";
import { basename, dirname, join, relative, resolve, sep } from "node:path";
import { isInside, realPathAllowingMissing } from "../../../shared/node/paths.ts";
import { translate } from "../../../shared/texts/translate.ts";

export interface ProjectEntry {
  /** Relative to the project's folder, separated by "/". */
  readonly path: string;
  readonly absolutePath: string;
}

/** Finds a file of the project, or throws for one outside. A link counts as itself, wherever it leads. */
export async function findProjectEntry(project: string, path: string): Promise<ProjectEntry> {
  const root = await realpath(project);
  const target = resolve(root, path);
  const folder = await realPathAllowingMissing(dirname(target));
  if (!isInside(root, folder)) throw new Error(translate("core.fsops.outsideProject"));
  const absolutePath = join(folder, basename(target));
  return { absolutePath, path: relative(root, absolutePath).split(sep).join("/") };
}
