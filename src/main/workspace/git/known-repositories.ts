import { stat } from "node:fs/promises";
import { dirname } from "node:path";
import { areUnchanged } from "./file-states.ts";
import {
  type GitPlace,
  GitUnavailable,
  type Inspection,
  inspectRepository,
  placeArguments,
} from "./inspect-repository.ts";

/**
 * How long the person's own settings, which aren't watched, are cached where they replace the repository's.
 */
const personsMs = 2_000;

const latest = new Map<string, { readonly inspection: Promise<Inspection>; readonly since: number }>();

/** Inspects the repository, unless the cached result is still valid. */
export async function inspectOnce(place: GitPlace): Promise<Inspection> {
  const key = placeArguments(place).join("\0");
  const known = latest.get(key);
  if (known) {
    const inspection = await known.inspection;
    const isCurrent = inspection.settings.length === 0 || Date.now() - known.since < personsMs;
    if (isCurrent && !inspection.isUncertain && (await areUnchanged(inspection.files))) return inspection;
  }
  const inspection = inspectRepository(place);
  latest.set(key, { inspection, since: Date.now() });
  inspection.catch(() => latest.delete(key));
  return inspection;
}

/** Whether plain git, started in this folder, could run a program that the repository names. */
export async function hasDangerousGitConfig(folder: string): Promise<boolean> {
  try {
    const { isDangerous, isUncertain } = await inspectOnce({ folder: await nearestFolder(folder) });
    return isDangerous || isUncertain;
  } catch (error) {
    if (error instanceof GitUnavailable) return true;
    throw error;
  }
}

/** A folder that a command is about to make belongs to the repository around it, if there is one. */
async function nearestFolder(path: string): Promise<string> {
  const isFolder = (await stat(path).catch(() => undefined))?.isDirectory();
  return isFolder || dirname(path) === path ? path : nearestFolder(dirname(path));
}
