import { realpath } from "node:fs/promises";
import { basename, dirname, join, relative, sep } from "node:path";
import { realPathAllowingMissing } from "../../../shared/node/paths.ts";
import { pathBelow, requireInside } from "../files/resolve-in-project.ts";

export interface ProjectEntry {
  /** Relative to the project's folder, separated by "/". */
  readonly path: string;
  readonly absolutePath: string;
}

/** Finds a file of the project, or throws for one outside. A link counts as itself, wherever it leads. */
export async function findProjectEntry(project: string, path: string): Promise<ProjectEntry> {
  const root = await realpath(project);
  const target = pathBelow(root, path);
  const folder = await realPathAllowingMissing(dirname(target));
  requireInside(root, folder);
  const absolutePath = join(folder, basename(target));
  return { absolutePath, path: relative(root, absolutePath).split(sep).join("/") };
}
